#include "client/hud/unit_icons.h"

#include "client/hud/paint.h"
#include "client/sound/game_sound.h"
#include "client/view/camera_moves.h"
#include "client/view/printed.h"

#include <algorithm>

namespace vh::client {

void Portraits::draw(const Moment& m) {
    constexpr float side = 48, step = 50, border = 2, gaugeHeight = 3;
    drawnIcons.clear();
    links.control.hudRects.portraits = {};
    if (census.all.count < 2) return;
    const int types = static_cast<int>(census.groups.size()),
              places = std::min(types, m.layout.portraitsThatFit());
    const Paint row(links, m.layout.portraits(places));
    row.fill(links.control.hudRects.portraits = row.rect, hud_colour::panel);
    for (int i = 0; i < places; ++i) {
        const float x = border + step * static_cast<float>(i);
        const Rect area = row.box(x, border, side, side);
        if (i == places - 1 && types > places) {
            row.textCentred(printed("+%d", types - i), area, hud_text::title, hud_colour::dim);
            break;
        }
        const Census::Group& group = census.groups[static_cast<std::size_t>(i)];
        row.picture(m, area, *group.type, census.owner);
        row.badge(area, Corner::TopLeft, printed("%d", group.count), hud_text::plain, hud_colour::text);
        row.healthGauge(row.box(x, border + side - gaugeHeight, side, gaugeHeight), group.health,
                        group.mostHealth);
        if (links.pointsAt(area)) row.outline(area, hud_colour::text);
        drawnIcons.push_back({area, group.type});
    }
}

void Portraits::click(const Moment& m, WindowPoint at, const Held& held) const {
    const TypeIcon* const icon = iconAt(drawnIcons, at);
    if (!icon) return;
    std::vector<std::int32_t>& selection = links.control.selection;
    std::erase_if(selection, [&](std::int32_t id) {
        const UnitR* const unit = m.frame.unit(id);
        return !unit || (unit->type == icon->type) == (held.shift || held.ctrl);
    });
    if (!selection.empty()) links.sound.voice(m, selection.front(), "select");
}

void IdleBuilders::draw(const Moment& m) {
    enum Place { Nowhere, Top, Middle, Bottom };
    HudRects& rects = links.control.hudRects;
    drawnIcons.clear();
    rects.idleBuilders.clear();
    if (m.prefs.idleBuilders == Nowhere || m.camera.fullScreenMap) return;

    const Layout& layout = m.layout;
    const bool onTheLeft = m.prefs.hudSide == 0;
    const float side = std::round(64 * layout.s * m.prefs.idleBuildersScale),
                step = side + std::round(2 * layout.s);
    const float margin = std::round(4 * layout.s);
    const float top = onTheLeft ? rects.statusTop : rects.replayBar.bottom() + layout.overscrollTop();
    const float room = static_cast<float>(layout.view.h) - layout.overscrollBottom() - top;
    const int count = static_cast<int>(census.idleBuilders.size());
    // The column begins where a single icon stands, and grows by whole steps. So no icon slips from under the
    // pointer when another type comes behind it or goes.
    const bool upwards = m.prefs.idleBuilders == Bottom;
    const int rows = std::clamp(count, 1, std::max(1, static_cast<int>(room / step)));
    float firstY = top + std::max(0.0f, room - step) * static_cast<float>(m.prefs.idleBuilders - Top) / 2;
    const int below = std::max(1, static_cast<int>((top + room - firstY) / step));
    if (!upwards) firstY -= step * static_cast<float>(std::max(0, rows - below));
    const int player = hudPlayer(links.control, m.frame, m.viewer);

    for (int i = 0; i < count; ++i) {
        const Census::IdleType& idle = census.idleBuilders[static_cast<std::size_t>(i)];
        const float inwards = margin + step * static_cast<float>(i / rows);
        const float along = step * static_cast<float>(upwards ? -(i % rows) : i % rows);
        const Rect area{onTheLeft ? layout.column.right() + inwards : layout.column.x - inwards - side,
                        std::round(firstY) + along, side, side};
        const Paint paint(links, {area, layout.s});
        paint.picture(m, area, *idle.type, player);
        paint.badge(area, Corner::BottomRight, printed("%d", idle.count), hud_text::small, hud_colour::text);
        paint.outline(area, links.pointsAt(area) ? hud_colour::text : hud_colour::gold);
        drawnIcons.push_back({area, idle.type});
        rects.idleBuilders.push_back(
            area.inset(area.w - step));  // With the gaps, which are no place to click.
    }
}

void IdleBuilders::click(const Moment& m, const sim::UnitType& type, const Held& held) {
    const int player = hudPlayer(links.control, m.frame, m.viewer);
    std::vector<std::int32_t> idle;
    for (const UnitR* const unit : m.frame.liveUnits)
        if (unit->type == &type && isIdleBuilder(*unit, player)) idle.push_back(unit->id);
    if (idle.empty()) return;
    if (!held.shift) {
        std::int32_t& last = lastVisited[&type];
        const auto next = std::ranges::upper_bound(idle, last);
        last = next == idle.end() ? idle.front() : *next;
        idle.assign(1, last);
        centerOn(links.camera, m, last);
    }
    links.camera.cameraFollow = false;
    links.sound.voice(m, idle.front(), "select");
    links.control.selection = std::move(idle);
}

}  // namespace vh::client
