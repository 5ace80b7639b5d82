/*
 * Carries the player's settings over to the graphics objects and the window. The first function
 * overwrites its values on each call; the second asks SDL for the present state and changes only
 * what differs.
 */
#include "ui/text/runtime_settings.h"

#include "base/report.h"
#include "ui/gfx/gpu.h"
#include "ui/settings/fullscreen.h"
#include "ui/settings/settings.h"
#include "ui/text/text.h"

#include <algorithm>

namespace vh {

void applyRuntimeSettings(Gpu& gpu, const Settings& settings) {
    // The factor is a power of two no smaller than the scale, up to 8: scale 3 gets 4, and 5 gets
    // 8. A CursorSet copies these options when it loads, so a loaded set keeps its old ones.
    gpu.art = {.smoothArt = settings.smoothArt,
               .cursorScale = std::max(1, settings.cursorScale),
               .cursorFactor = settings.cursorScale <= 2   ? 2
                               : settings.cursorScale <= 4 ? 4
                                                           : 8,
               .videoDeblock = settings.videoDeblock};
    const int limit = snapGpuMemoryLimit(settings.gpuMemoryLimit);
    if (limit == Settings::unlimitedGpuMemory) {
        if (gpu.budget.configure(TextureBudget::noLimit)) logLine("gpu: texture memory limit unlimited");
    } else if (gpu.budget.configure(limit * TextureBudget::mib)) {
        logLine("gpu: texture memory limit %d MiB", limit);
    }
    setUiFontStyle(settings.uiFont == Settings::classicFont ? UiFontStyle::Blocks : UiFontStyle::TrueType);
}

void applyWindowSettings(Gpu& gpu, const Settings& settings) {
    SDL_Window* const window = gpu.window();
    if (!window) return;
    // SDL's desktop fullscreen flag contains this bit too, so both fullscreen modes count.
    const bool fullscreen = SDL_GetWindowFlags(window) & SDL_WINDOW_FULLSCREEN;
    if (fullscreen != settings.fullscreen) applyFullscreen(window, settings.fullscreen);
    // Zeroed, so that a failed query reads as no vertical sync.
    SDL_RendererInfo renderer{};
    SDL_GetRendererInfo(gpu.renderer(), &renderer);
    const bool vsync = renderer.flags & SDL_RENDERER_PRESENTVSYNC;
    if (vsync != settings.vsync) SDL_RenderSetVSync(gpu.renderer(), settings.vsync);
}

}  // namespace vh
