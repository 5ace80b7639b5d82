#include "client/view/layout.h"

#include "client/view/view_prefs.h"
#include "ui/gfx/panel_scale.h"

#include <algorithm>
#include <cmath>

namespace vh::client {

namespace {

// The panels' own measures, before their factor.
constexpr float columnPanelW = 190, ordersH = 242, statsRowH = 14, statsBorder = 10;
constexpr float resourceBarW = 432, resourceBarH = 32;
constexpr float selectionBarW = 640, groupBarW = 344, selectionBarH = 40;
constexpr float iconStep = 66, portraitStep = 50, gap = 2;

constexpr int centred = 1;  // Alignments are 0 left, 1 centred, 2 right.

Rect whole(float x, float y, float w, float h) {
    return Rect{std::round(x), std::round(y), std::round(w), std::round(h)};
}

float innerColumnWidth(const ViewPrefs& prefs) {
    const float s = prefs.uiScale;
    return std::max({std::round(126 * s * prefs.minimapScale), 128 * s * prefs.ordersScale,
                     (prefs.statsPanel ? columnPanelW : 128) * s * prefs.statsScale});
}

}  // namespace

Layout::Layout(const ViewPrefs& prefs, PixelSize windowSize)
    : window(windowSize),
      s(prefs.uiScale),
      pad(std::round(6 * s)),
      overlayScale(std::max(s, unitScale(windowSize))),
      buildAlign(prefs.buildBarAlign) {
    const float inner = innerColumnWidth(prefs), height = static_cast<float>(window.h);
    cmdPanelW = static_cast<int>(std::lround(inner + 2 * pad));
    view = {std::max(64, window.w - cmdPanelW), std::max(64, window.h)};
    viewX0 = prefs.hudSide == 0 ? cmdPanelW : 0;
    column = whole(static_cast<float>(prefs.hudSide == 0 ? 0 : window.w - cmdPanelW), 0,
                   static_cast<float>(cmdPanelW), height);

    // In a low window the minimap and the orders shrink together.
    float side = std::min(inner, std::round(columnPanelW * s * prefs.minimapScale));
    orders.k = s * prefs.ordersScale;
    const float shrink = std::clamp((height - 3 * pad) / (side + ordersH * orders.k), 0.1f, 1.0f);
    side *= shrink;
    orders.k *= shrink;
    const float middle = column.x + column.w / 2, ordersW = std::min(inner, columnPanelW * orders.k);
    minimapBox = whole(middle - side / 2, pad, side, side);
    orders.rect = whole(middle - ordersW / 2, minimapBox.h + 2 * pad, ordersW, ordersH * orders.k);

    const auto width = static_cast<float>(view.w);
    resourceBar.k = std::min(s * prefs.resourceBarScale, width / resourceBarW);
    resourceBar.rect =
        alignedInView(prefs.resourceBarAlign, 0, resourceBarW * resourceBar.k, resourceBarH * resourceBar.k);
    statsScale = s * prefs.statsScale;
    selectionScale = std::min(s, width / selectionBarW);
    buildScale = std::min(s * prefs.buildBarScale, width / 112);
}

Layout Layout::withoutHud(PixelSize size) {
    Layout layout;
    layout.window = size;
    layout.view = {std::max(64, size.w), std::max(64, size.h)};
    layout.selectionScale = layout.buildScale = 0;
    return layout;
}

Rect Layout::alignedInView(int align, float y, float width, float height) const {
    const float slack = static_cast<float>(view.w) - width;
    return whole(static_cast<float>(viewX0) + slack * static_cast<float>(align) / 2, y, width, height);
}

int Layout::statsRowsThatFit(float ordersBottom) const {
    const float room = static_cast<float>(window.h) - ordersBottom - 2 * pad;
    return std::max(0, static_cast<int>((room / statsScale - statsBorder) / statsRowH));
}

PanelPlace Layout::stats(int rows) const {
    const float w = columnPanelW * statsScale,
                h = (statsRowH * static_cast<float>(rows) + statsBorder) * statsScale;
    return {whole(column.x + (column.w - w) / 2, static_cast<float>(window.h) - pad - h, w, h), statsScale};
}

PanelPlace Layout::selectionBar(bool severalUnits) const {
    const float h = std::round(selectionBarH * selectionScale);
    const float w = (severalUnits ? groupBarW : selectionBarW) * selectionScale;
    return {alignedInView(centred, static_cast<float>(window.h) - h, w, h), selectionScale};
}

PanelPlace Layout::aboveSelectionBar(float width, float height) const {
    const float y = selectionBar(false).rect.y - (gap + height) * buildScale;
    return {alignedInView(buildAlign, y, width * buildScale, height * buildScale), buildScale};
}

int Layout::buildIconsThatFit() const {
    return std::max(1, static_cast<int>((static_cast<float>(view.w) / buildScale - gap) / iconStep));
}

PanelPlace Layout::buildMenu(int icons) const {
    return aboveSelectionBar(iconStep * static_cast<float>(icons) + gap, iconStep + gap);
}

int Layout::portraitsThatFit() const {
    return std::max(1, static_cast<int>((static_cast<float>(view.w) / buildScale - gap) / portraitStep));
}

PanelPlace Layout::portraits(int count) const {
    return aboveSelectionBar(portraitStep * static_cast<float>(count) + gap, portraitStep + gap);
}

float Layout::overscrollTop() const { return resourceBar.rect.h; }

float Layout::overscrollBottom() const {
    return std::round(selectionBarH * selectionScale + (iconStep + 2 * gap) * buildScale);
}

Rect Layout::minimapRect(const Camera& camera) const {
    Rect box = minimapBox;
    if (camera.fullScreenMap) {
        box = Rect{static_cast<float>(viewX0) + pad, overscrollTop() + pad,
                   static_cast<float>(view.w) - 2 * pad,
                   static_cast<float>(view.h) - overscrollTop() - overscrollBottom() - 2 * pad};
    }
    if (camera.visW <= 0 || camera.visH <= 0 || box.w <= 0 || box.h <= 0) return {};
    const float fit = std::min(box.w / camera.visW, box.h / camera.visH);
    const float w = std::max(camera.visW * fit, 1.0f), h = std::max(camera.visH * fit, 1.0f);
    return whole(box.x + (box.w - w) / 2, box.y + (box.h - h) / 2, w, h);
}

bool Layout::inView(WindowPoint point, const Camera& camera) const {
    const ViewPoint at = toView(point);
    return at.x >= 0 && at.y >= 0 && at.x < static_cast<float>(view.w) && at.y < static_cast<float>(view.h) &&
           !camera.overOffMap(at);
}

}  // namespace vh::client
