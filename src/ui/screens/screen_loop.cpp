#include "ui/screens/screen_loop.h"

#include "platform/wall_clock.h"
#include "ui/gfx/events.h"
#include "ui/gfx/screen_overlay.h"
#include "ui/settings/fullscreen.h"
#include "ui/settings/settings_store.h"
#include "ui/text/text.h"

namespace vh {

bool headlessVideo() {
    const char* const driver = SDL_GetCurrentVideoDriver();
    return driver && std::string_view(driver) == "dummy";
}

ScreenLoop::ScreenLoop(const ScreenContext& lent, OnAir streamed) : context(lent), onAir(streamed) {
    loadCursors();
    SDL_PumpEvents();
    SDL_FlushEvents(SDL_MOUSEBUTTONDOWN, SDL_MOUSEBUTTONUP);
}

void ScreenLoop::loadCursors() { cursors.load(context.gpu, context.data); }

bool ScreenLoop::poll(SDL_Event& event) {
    Settings& settings = context.settings.value;
    while (pollEvent(context.gpu, event)) {
        if (event.type == SDL_RENDER_DEVICE_RESET) releaseUiTextGlyphs(context.gpu);
        if (toggleFullscreenKey(event, settings.hotkeys, settings.fullscreen)) context.settings.save();
        else if (!context.overlay || !context.overlay->input(event)) return true;
    }
    return false;
}

PixelSize ScreenLoop::beginFrame() {
    context.gpu.resetState();
    context.gpu.clear({0, 0, 0, 255});
    return context.gpu.outputSize();
}

void ScreenLoop::showPointer() {
    cursors.show(context.gpu, CursorId::Normal, readPointer(context.gpu),
                 context.settings.value.hardwareCursor, context.clock.ms());
}

void ScreenLoop::endFrame(std::chrono::milliseconds pause) {
    ScreenOverlay* const overlay = context.overlay;
    const bool covered = overlay && overlay->shown();
    if (!covered) showPointer();
    if (overlay && onAir == OnAir::WholeFrames) overlay->capture();
    if (overlay) overlay->draw();
    if (covered) showPointer();
    SDL_RenderPresent(context.gpu.renderer());
    context.clock.sleep(pause);
}

}  // namespace vh
