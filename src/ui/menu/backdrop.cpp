#include "ui/menu/backdrop.h"

#include "base/report.h"
#include "base/version.h"
#include "data/archives/vfs.h"
#include "data/art/palette.h"
#include "ui/gfx/render_driver.h"
#include "ui/text/text.h"

#include <exception>
#include <string>
#include <utility>

namespace vh::menu {

namespace {

Sprite loadPicture(const ScreenContext& context) {
    const std::string path = "bitmaps/frontendx.pcx";
    try {
        return Sprite(context.gpu, gaf::loadPcx(context.data.read(path), path));
    } catch (const std::exception& error) {
        logLine("menu: %s", error.what());
        return {};
    }
}

void drawLine(Gpu& gpu, const GuiLayout& layout, const std::string& text, const Rect& band, float largest,
              SDL_Color colour) {
    const float size = uiTextFitPx(text, largest, band.w, 1);
    const Rect place = layout.toWindow({band.x + (band.w - uiTextWidth(text, size)) / 2, band.y, 0, 0});
    uiTextShadow(gpu, text, place.x, place.y, size * layout.scale, colour);
}

}  // namespace

void Backdrop::draw(const ScreenContext& context, PixelSize window) {
    Gpu& gpu = context.gpu;
    if (std::exchange(smooth, gpu.art.smoothArt) != gpu.art.smoothArt) picture = loadPicture(context);
    const GuiLayout layout = GuiLayout::fitted(window);
    if (picture) picture.stretch(gpu, layout, {0, 0, guiWidth, guiHeight});
    drawLine(gpu, layout, std::string("VERSION ") + version, {174, 409, 295, 0}, 2, {185, 180, 160, 220});
    drawLine(gpu, layout, renderdriver::pendingNotice(), {0, 6, guiWidth, 0}, 1.8F, {245, 195, 95, 240});
}

}  // namespace vh::menu
