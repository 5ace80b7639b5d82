#pragma once

namespace vh::hpi {
class Vfs;
}

namespace vh {

class Gpu;
class ScreenOverlay;
class SettingsStore;
class WallClock;

// What the shell lends to every screen. All of it must outlive the screen.
struct ScreenContext {
    Gpu& gpu;
    const hpi::Vfs& data;
    SettingsStore& settings;
    WallClock& clock;
    ScreenOverlay* overlay = nullptr;
};

// True on SDL's dummy video driver, where nobody can see a screen or answer it.
bool headlessVideo();

}  // namespace vh
