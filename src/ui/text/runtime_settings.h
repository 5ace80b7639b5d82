#pragma once

namespace vh {

class Gpu;
struct Settings;

// Puts into force what must hold before anything is drawn: art options, the cap on textures and the font
// style.
void applyRuntimeSettings(Gpu& gpu, const Settings& settings);

// Switches the window to the fullscreen mode and the vertical sync of the settings, where it has others.
void applyWindowSettings(Gpu& gpu, const Settings& settings);

}  // namespace vh
