#include "client/hud/hud.h"

#include "base/report.h"
#include "client/hud/bars.h"
#include "client/hud/paint.h"
#include "client/picking/picker.h"
#include "client/sound/game_sound.h"
#include "client/view/game_data.h"

#include <algorithm>

namespace vh::client {
namespace {

using Paging = BuildMenu::Paging;

struct PageButton {
    std::string_view name;
    Paging paging;
    std::string_view sound;
};
constexpr PageButton pageButtons[] = {{"PREV", Paging::Previous, "NEXTBUILDMENU"},
                                      {"NEXT", Paging::Next, "NEXTBUILDMENU"},
                                      {"ORDERS", Paging::Hide, "ORDERSBUTTON"},
                                      {"BUILD", Paging::Show, "BUILDBUTTON"}};

WindowPoint pointOf(const SDL_MouseButtonEvent& event) {
    return {static_cast<float>(event.x), static_cast<float>(event.y)};
}

}  // namespace

void Hud::refresh(const Moment& m) {
    census.refresh(m, links.control);
    ordersPanel.update(m);
}

void Hud::loadArt(const std::string& prefix) {
    artOfSide = prefix;
    page = prefix.empty() ? nullptr : ClassicPage::find(links.gpu, links.data.vfs, prefix);
    frameArt.load(links, prefix, page.get());
    reportOnce("hud: order page " + (page ? "guis/" + page->name() + ".gui" : "built-in"));
}

void Hud::drawOffMap(const Moment& m) const {
    constexpr SDL_Color nothing{8, 9, 13, 255};
    const auto w = static_cast<float>(m.layout.view.w), h = static_cast<float>(m.layout.view.h);
    const ViewPoint first = m.camera.project({0, 0}), last = m.camera.project({m.camera.visW, m.camera.visH});
    const float top = m.camera.fullScreenMap ? h : std::ceil(first.y), right = std::floor(last.x),
                bottom = std::floor(last.y);
    for (const Rect& area : {Rect{0, 0, w, top}, Rect{0, bottom, w, h - bottom},
                             Rect{0, 0, std::ceil(first.x), h}, Rect{right, 0, w - right, h}})
        if (!area.empty()) fill(links.gpu, area, nothing);
}

void Hud::draw(const Moment& m) {
    if (artOfSide != m.viewer.hudSidePrefix) loadArt(m.viewer.hudSidePrefix);
    minimap.buildMinimap(m.nowMs);
    refresh(m);

    drawColumn(m);
    drawResourceBar(links, m, frameArt);
    drawSelectionBar(links, m, frameArt, census);
    buildMenu.draw(m);
    portraits.draw(m);
    if (links.control.scoreTableOpen) drawUnitCounts(links, m);
    idleBuilders.draw(m);
}

void Hud::drawColumn(const Moment& m) {
    const Paint column(links, {m.layout.column, m.layout.s});
    if (!frameArt.draw(links.gpu, FrameArt::Part::SideBar, column.rect, column.k))
        column.fill(column.rect, withAlpha(hud_colour::panel, 255));
    column.fill(column.box(m.prefs.hudSide == 0 ? column.width() - 1 : 0, 0, 1, column.rect.h / column.k),
                hud_colour::edge);

    minimap.draw(m);
    for (const PageButton& button : page ? std::span(pageButtons) : std::span<const PageButton>())
        page->show(button.name, {.lit = selectedBuilder(m, links.control.selection) != nullptr,
                                 .pressed = heldButton == Button(button.paging)});
    const OrderButton* const heldOrder = std::get_if<OrderButton>(&heldButton);
    ordersPanel.draw(m, page.get(), heldOrder ? std::optional(*heldOrder) : std::nullopt);
    if (m.prefs.statsPanel) stats.draw(m, ordersPanel.rect().bottom());
}

void Hud::drawTop(const Moment& m) {
    chat.draw(m);
    CardSubject subject;
    if (!covered && !links.control.diplomacyOpen && !unitInfo.isOpen() && !held.left && !held.middle &&
        !held.right) {
        subject = iconUnderPointer(m);
        if (!subject.type && !links.control.armedBuild) subject = hoverCard.subjectInWorld(m);
    }
    hoverCard.draw(m, subject);
    unitInfo.draw(m);
    if (links.control.diplomacyOpen) diplomacy.draw(m);
}

CursorId Hud::cursorKind(const Moment& m) {
    if (covered) return CursorId::Normal;
    refresh(m);
    return cursor.choose(m, held);
}

void Hud::drawCursorOverlay(const Moment& m, CursorSet& cursors) { cursor.show(m, cursors, cursorKind(m)); }

CardSubject Hud::iconUnderPointer(const Moment& m) const {
    if (!links.pointer.pointerInWindow) return {};
    const WindowPoint at = links.pointer.pointerRaw;
    const UnitR* const builder = selectedBuilder(m, links.control.selection);
    if (const TypeIcon* const icon = iconAt(buildMenu.icons(), at))
        return {icon->type, builder ? builder->type : nullptr, icon->rect};
    for (const std::span<const TypeIcon> icons : {portraits.icons(), idleBuilders.icons()})
        if (const TypeIcon* const icon = iconAt(icons, at)) return {icon->type, nullptr, icon->rect};
    return {};
}

void Hud::toggleUnitInfo(const Moment& m) {
    if (unitInfo.isOpen()) return unitInfo.close();
    if (const sim::UnitType* const type = iconUnderPointer(m).type) return unitInfo.open(m, *type, 0);
    const UnitR* const unit = links.picker.pointerUnit(m);
    if (unit && isShown(m, *unit) && (!unit->cloaked || unit->sharedView || m.viewer.watches()))
        unitInfo.open(m, *unit->type, sim::Fixed::fromRaw(unit->fixY).floorInt());
}

Hud::Button Hud::buttonAt(const Moment& m, WindowPoint at) const {
    if (const std::optional<OrderButton> button = ordersPanel.buttonAt(m, at)) return *button;
    if (const std::optional<Paging> arrow = buildMenu.arrowAt(at)) return *arrow;
    if (page && selectedBuilder(m, links.control.selection))
        for (const PageButton& button : pageButtons)
            if (page->rectOf(button.name).holds(at)) return button.paging;
    return {};
}

bool Hud::press(const Moment& m, const SDL_MouseButtonEvent& event) {
    const WindowPoint at = pointOf(event);
    const HudRects& rects = links.control.hudRects;
    const bool left = event.button == SDL_BUTTON_LEFT;
    const Uint32 bit = 1u << event.button % 32;
    pressedButtons &= ~bit;  // The release of the press before may have gone to a menu.
    if (const TypeIcon* const idle = iconAt(idleBuilders.icons(), at)) {
        if (left) idleBuilders.click(m, *idle->type, held);
        return true;
    }
    if (std::ranges::any_of(rects.idleBuilders, [at](const Rect& place) { return place.holds(at); }))
        return true;
    if (rects.portraits.holds(at)) {
        if (left) portraits.click(m, at, held);
        return true;
    }
    if (buildMenu.buildIconClick(m, event, held) || rects.overBuildMenu(at)) return true;
    if (rects.resourceBar.holds(at) || rects.selectionBar.holds(at)) return true;
    if (!ordersPanel.rect().holds(at) && !rects.buildArrows.holds(at)) return false;

    refresh(m);
    pressedButtons |= bit;
    if (left) heldButton = buttonAt(m, at);
    return true;
}

bool Hud::release(const Moment& m, const SDL_MouseButtonEvent& event) {
    const Uint32 bit = 1u << event.button % 32;
    if ((std::exchange(pressedButtons, pressedButtons & ~bit) & bit) == 0) return false;
    if (event.button != SDL_BUTTON_LEFT) return true;

    refresh(m);
    const Button button = std::exchange(heldButton, {});
    if (button != buttonAt(m, pointOf(event))) return true;
    if (const OrderButton* const order = std::get_if<OrderButton>(&button)) ordersPanel.press(m, *order);
    if (const Paging* const paging = std::get_if<Paging>(&button)) {
        const PageButton& pressed = *std::ranges::find(pageButtons, *paging, &PageButton::paging);
        links.sound.playGuiSound(pressed.sound, "sidebar", pressed.name);
        buildMenu.page(m, *paging);
    }
    return true;
}

bool Hud::pressButtonOf(const Moment& m, Act act) {
    const auto kinds = buttonKinds();
    const auto kind = std::ranges::find(kinds, act, &ButtonKind::act);
    if (kind == kinds.end()) return false;
    refresh(m);
    ordersPanel.press(m, static_cast<OrderButton>(kind - kinds.begin()));
    return true;
}

}  // namespace vh::client
