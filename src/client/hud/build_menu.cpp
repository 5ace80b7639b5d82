#include "client/hud/build_menu.h"

#include "base/ascii.h"
#include "base/numbers.h"
#include "base/report.h"
#include "client/hud/paint.h"
#include "client/orders/order_issuer.h"
#include "client/sound/game_sound.h"
#include "client/view/game_data.h"
#include "client/view/printed.h"
#include "ui/classic/gui_file.h"

#include <algorithm>

namespace vh::client {
namespace {

using namespace hud_colour;
using sim::UnitType;

constexpr float iconSide = 64, iconStep = 66, border = 2, stripHeight = 12, arrowWidth = 20;
constexpr std::string_view makeMissile = "MAKENUKE", makeInterceptor = "MAKEANTI";

// The World knows only the bare word, so the prefix of the gadget's name is dropped.
std::string_view findStockButton(const hpi::Vfs& vfs, const UnitType& type) {
    try {
        if (vhgui::exists(vfs, type.name + "1"))
            for (const vhgui::Gadget& gadget : vhgui::load(vfs, type.name + "1").gadgets)
                for (const std::string_view word : {makeMissile, makeInterceptor})
                    if (lowered(gadget.name).ends_with(lowered(word))) return word;
    } catch (const std::exception& fault) {
        reportOnce(std::string("hud: build page left out -- ") + fault.what());  // the weapon tells as much
    }
    if (!hasStockpile(type)) return {};
    return type.weapons.front().has(sim::WeaponFlag::Interceptor) ? makeInterceptor : makeMissile;
}

int orderedCount(const Moment& m, const UnitR& builder, const UnitType& type) {
    if (type.bmCode != 0) return m.frame.queuedCount(builder.id, &type);
    return static_cast<int>(std::ranges::count_if(
        builder.orders, [&](const RenderOrder& order) { return order.shown && order.buildType == &type; }));
}

}  // namespace

BuildMenu::Menu& BuildMenu::menuOf(const UnitType& type) {
    const auto [entry, isNew] = menus.try_emplace(&type);
    Menu& menu = entry->second;
    if (!isNew) return menu;
    menu.stockButton = findStockButton(links.data.vfs, type);
    if (!menu.stockButton.empty()) menu.entries.push_back(nullptr);
    for (const std::string& name : type.buildOptions)
        if (const UnitType* const option = links.data.registry.find(name)) menu.entries.push_back(option);
    return menu;
}

const UnitR* BuildMenu::builder(const Moment& m) const {
    const UnitR* const unit = selectedBuilder(m, links.control.selection);
    return unit && !unit->underConstruction ? unit : nullptr;
}

void BuildMenu::draw(const Moment& m) {
    HudRects& rects = links.control.hudRects;
    drawnIcons.clear();
    rects.buildMenu = rects.buildArrows = stockRect = previousRect = nextRect = {};
    const UnitR* const owner = builder(m);
    if (owner && owner->id == hiddenFor) return;
    hiddenFor = 0;
    Menu* const menu = owner ? &menuOf(*owner->type) : nullptr;
    // A building that was armed for another builder would be ordered in vain.
    const UnitType* const armed = links.control.armedBuild;
    if (armed && (!menu || std::ranges::find(menu->entries, armed) == menu->entries.end()))
        links.control.disarmBuild();
    if (!menu || menu->entries.empty()) return;

    const int count = static_cast<int>(menu->entries.size());
    const bool paged = count > m.layout.buildIconsThatFit();
    const float room =
        static_cast<float>(m.layout.view.w) / m.layout.buildMenu(1).k - 2 * (arrowWidth + border) - border;
    const int onPage = paged ? std::max(1, static_cast<int>(room / iconStep)) : count;
    const int pages = (count + onPage - 1) / onPage;
    menu->page = (menu->page % pages + pages) % pages;

    PanelPlace place = m.layout.buildMenu(onPage);
    if (paged)  // An arrow must not leave the view when the menu stands at its edge.
        place.rect.x +=
            std::round((arrowWidth + border) * place.k) * static_cast<float>(1 - m.prefs.buildBarAlign);
    const Paint row(links, place);
    row.fill(rects.buildMenu = row.rect, panel);
    if (paged) drawArrows(row);
    for (int i = 0; i < onPage && menu->page * onPage + i < count; ++i) {
        const Paint icon(
            links, {row.box(border + iconStep * static_cast<float>(i), border, iconSide, iconSide), row.k});
        if (const UnitType* const type = menu->entries[static_cast<std::size_t>(menu->page * onPage + i)]) {
            drawIcon(m, icon, *owner, *type);
            drawnIcons.push_back({icon.rect, type});
        } else {
            drawStockButton(icon, *owner, menu->stockButton);
            stockRect = icon.rect;
        }
    }
}

void BuildMenu::drawArrows(const Paint& row) {
    previousRect = row.box(-arrowWidth - border, 0, arrowWidth, iconStep + border);
    nextRect = row.box(row.width() + border, 0, arrowWidth, iconStep + border);
    row.button(previousRect, "<", 2);
    row.button(nextRect, ">", 2);
    links.control.hudRects.buildArrows = {previousRect.x, row.rect.y, nextRect.right() - previousRect.x,
                                          row.rect.h};
}

void BuildMenu::drawStockButton(const Paint& paint, const UnitR& silo, std::string_view name) const {
    paint.button(paint.rect, printed("%d", silo.stock), 3);
    const Rect strip = paint.box(1, iconSide - stripHeight - 1, iconSide - 2, stripHeight);
    paint.gauge(strip, silo.stockProgress, withAlpha(gold, 150));
    paint.textCentred(name == makeMissile ? "MISSILE" : "INTERCEPTOR", strip, hud_text::small);
    if (silo.stockQueued > 0)
        paint.badge(paint.rect, Corner::TopLeft, printed("+%d", silo.stockQueued), hud_text::title, gold);
}

void BuildMenu::drawIcon(const Moment& m, const Paint& paint, const UnitR& owner,
                         const UnitType& type) const {
    paint.picture(m, paint.rect, type, owner.owner);
    const UnitR* const growing = m.frame.unit(owner.buildTarget != 0 ? owner.buildTarget : owner.helpTarget);
    if (growing && growing->type == &type && growing->underConstruction)
        paint.fill(paint.box(0, 0, iconSide, iconSide * growing->buildLeft), withAlpha(shade, 130));
    paint.fill(paint.box(0, iconSide - stripHeight, iconSide, stripHeight), shade);
    paint.textEndingAt(printed("%d", toInt32(type.buildCostMetal)), iconSide - 3, iconSide - 10,
                       hud_text::small, metal);

    if (owner.producing == &type) paint.badge(paint.rect, Corner::TopLeft, "REPEAT", hud_text::small, gold);
    else if (const int ordered = orderedCount(m, owner, type); ordered > 0)
        paint.badge(paint.rect, Corner::TopLeft, printed("%d", ordered), hud_text::title, gold);

    if (!buildAllowed(m, type)) paint.fill(paint.rect, shade);
    else if (links.control.armedBuild == &type) paint.outline(paint.rect, gold, 2);
    else if (links.pointsAt(paint.rect)) paint.outline(paint.rect, text, 2);
}

void BuildMenu::send(const Moment& m, net::Cmd kind, std::string_view name, int count) const {
    net::Command command{.type = kind, .unit = links.control.selection.front(), .param = count};
    command.setTypeName(name);
    links.orders.issue(m, std::move(command));
}

bool BuildMenu::buildIconClick(const Moment& m, const SDL_MouseButtonEvent& press, const Held& held) {
    const bool adds = press.button == SDL_BUTTON_LEFT;
    const UnitR* const owner = builder(m);
    if (!owner || (!adds && press.button != SDL_BUTTON_RIGHT)) return false;
    const WindowPoint at{static_cast<float>(press.x), static_cast<float>(press.y)};
    const auto click = [&](std::string_view name) {
        links.sound.playGuiSound(adds ? "ADDBUILD" : "SUBBUILD", "sidebar", name);
    };
    const auto queue = [&](std::string_view name) {
        click(name);
        send(m, adds ? net::Cmd::Train : net::Cmd::Dequeue, name, !held.shift ? 1 : held.ctrl ? 10 : 5);
    };

    if (stockRect.holds(at)) {
        queue(stockButtonOf(*owner->type));
        return true;
    }
    const TypeIcon* const icon = iconAt(drawnIcons, at);
    if (!icon || !buildAllowed(m, *icon->type)) return icon != nullptr;
    const UnitType& type = *icon->type;
    if (type.bmCode == 0) {
        if (!adds) return true;
        click(type.name);
        links.control.disarmOrder();
        links.control.disarmBuild();
        links.control.armedBuild = &type;
    } else if (adds && held.ctrl && !held.shift) {
        click(type.name);
        send(m, net::Cmd::Repeat, type.name, 0);
    } else {
        queue(type.name);
    }
    return true;
}

std::optional<BuildMenu::Paging> BuildMenu::arrowAt(WindowPoint at) const {
    if (previousRect.holds(at)) return Paging::Previous;
    return nextRect.holds(at) ? std::optional(Paging::Next) : std::nullopt;
}

void BuildMenu::page(const Moment& m, Paging paging) {
    const UnitR* const owner = builder(m);
    if (!owner) return;
    hiddenFor = paging == Paging::Hide ? owner->id : 0;
    menuOf(*owner->type).page += (paging == Paging::Next) - (paging == Paging::Previous);
}

}  // namespace vh::client
