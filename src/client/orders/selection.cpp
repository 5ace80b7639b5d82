/*
 * Changes the selection by box, click, test or squad number, and issues the squad and gift orders
 * that belong to it. The mouse paths gather candidate units, derive an edit from the held keys and
 * let `apply` merge the two. State kept in `Control` links one input to the next: the click anchor
 * recognises a repeated click, and `lastRecalledSquad` a repeated recall. A watcher's squads are
 * lists edited on the spot, while a player's are read from the units of the frame and changed by
 * orders.
 */
#include "client/orders/selection.h"

#include "client/view/camera_moves.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vh::client {
namespace {

using Ids = std::vector<std::int32_t>;
using Units = std::vector<const UnitR*>;

// Tells in constant time whether an id is in a list: selections have thousands of units.
class IdSet {
  public:
    explicit IdSet(UnitIds ids) {
        // Negative ids are skipped because they cannot be an index. The marks grow to the largest
        // id: 3 and 7 need eight of them.
        for (const std::int32_t id : ids) {
            if (id < 0) continue;
            marks.resize(std::max(marks.size(), static_cast<std::size_t>(id) + 1));
            marks[static_cast<std::size_t>(id)] = true;
        }
    }
    bool operator()(std::int32_t id) const {
        // A negative id turns into a huge index here, fails the size test and so counts as absent.
        return static_cast<std::size_t>(id) < marks.size() && marks[static_cast<std::size_t>(id)];
    }

  private:
    std::vector<bool> marks;
};

enum class Edit { None, Replace, Add, Remove };

// A watcher's selection never mixes owners.
Edit editFor(const Control& control, const Moment& m, const Held& held, const UnitR* first) {
    // Ctrl wins over shift. For a watcher, shift on another owner's unit replaces the selection,
    // since adding would mix owners.
    if (held.ctrl) return Edit::Remove;
    const bool otherOwner =
        m.viewer.watches() && first && first->owner != hudPlayer(control, m.frame, m.viewer);
    return held.shift && !otherOwner ? Edit::Add : Edit::Replace;
}

void apply(Ids& selection, Edit edit, const Units& units) {
    Ids ids(units.size());
    std::ranges::transform(units, ids.begin(), &UnitR::id);
    switch (edit) {
        case Edit::None:
            break;
        case Edit::Replace:
            selection = std::move(ids);
            break;
        case Edit::Remove:
            std::erase_if(selection, IdSet(ids));
            break;
        case Edit::Add:
            // Ids already selected are dropped first, so none appears twice and the old order
            // stays: 4, 9 plus 9, 12 gives 4, 9, 12. The front matters, as it is the unit that
            // answers and the one from which cycling goes on.
            std::erase_if(ids, IdSet(selection));
            selection.insert(selection.end(), ids.begin(), ids.end());
            break;
    }
}

bool isSelectable(const Moment& m, const UnitR& unit) {
    if (unit.underConstruction) return false;
    return m.viewer.watches() ? isShown(m, unit) : unit.owner == m.viewer.localPlayer && unit.commandable;
}

// On a tie the lowest owner number wins, because `max_element` returns the first maximum. An empty
// list stays empty.
void keepCommonestOwner(Units& units) {
    std::array<int, 16> counts{};
    for (const UnitR* const unit : units) ++counts[static_cast<std::size_t>(unit->owner) % counts.size()];
    const auto owner = std::ranges::max_element(counts) - counts.begin();
    std::erase_if(units, [&](const UnitR* unit) { return unit->owner != owner; });
}

// Who drags a box over his base wants the army in it, not the builders and buildings.
void preferFighters(Units& units) {
    // A fighter needs a first weapon with positive damage, but the removal below is milder: once
    // there is a fighter, unarmed mobile units that do not build stay too. Without one, the whole
    // list stays.
    const bool anyFighter = std::ranges::any_of(units, [](const UnitR* unit) {
        const sim::UnitType& type = *unit->type;
        return type.canMove && !type.builder && !type.weapons.empty() &&
               type.weapons.front().defaultDamage > 0;
    });
    if (anyFighter)
        std::erase_if(units, [](const UnitR* unit) { return !isMobile(*unit->type) || unit->type->builder; });
}

Reply firstAnswers(const Control& control) {
    return control.selection.empty() ? Reply{} : Reply{control.selection.front(), "select"};
}

void leaveWatchSquads(Control& control) {
    const IdSet selected(control.selection);
    for (Ids& squad : control.watchSquads) std::erase_if(squad, selected);
}

void assignWatchSquad(Control& control, const Moment& m, const SquadChange& change) {
    Ids& members = control.watchSquads[static_cast<std::size_t>(change.squad - 1)];
    const UnitR* const first = members.empty() ? nullptr : m.frame.unit(members.front());
    // Joining a squad whose first member has another owner empties it first, even when members
    // were to be kept, so that the squad has one owner.
    if (!change.keepsMembers || (first && first->owner != hudPlayer(control, m.frame, m.viewer)))
        members.clear();
    // This also takes the selection out of the target squad, so it must come before the insertion.
    // Otherwise a unit that was already a member would be listed twice.
    leaveWatchSquads(control);
    members.insert(members.end(), control.selection.begin(), control.selection.end());
}

// The sign of a unit's squad number only marks a formation, so 3 and -3 are the same squad.
bool isInOwnSquad(const Moment& m, const UnitR& unit, int squad) {
    return unit.alive() && unit.owner == m.viewer.localPlayer && std::abs(unit.squad) == squad;
}

}  // namespace

bool isSelectionBox(const Moment& m, const Control& control) {
    // At a scale of 1 the pointer must move 6 along either axis. Scales under 0.25 count as 0.25,
    // which keeps the threshold at 1.5 or more.
    const float least = 6 * std::max(0.25f, m.prefs.uiScale);
    const auto isFarFrom = [&](ViewPoint start) {
        return std::abs(control.dragPoint.x - start.x) >= least ||
               std::abs(control.dragPoint.y - start.y) >= least;
    };
    // The pointer must be far both from where the press was on the screen and from where the
    // pressed ground is drawn now. A camera that moves under a resting pointer therefore makes no
    // box.
    return control.pressPending && isFarFrom(control.press.screen) &&
           isFarFrom(m.camera.project(control.press.anchor));
}

void selectByBox(Control& control, const Moment& m, const Held& held, std::span<const UnitR* const> inBox) {
    // A box breaks a series of clicks, so the next click cannot count as a repeat.
    control.clickAnchor = -1;
    Units taken;
    for (const UnitR* const unit : inBox)
        if (isSelectable(m, *unit)) taken.push_back(unit);
    // The owner is settled before fighters are preferred. The other way round, one player's tanks
    // could throw out the builders of the player who has the most units in the box.
    if (m.viewer.watches()) keepCommonestOwner(taken);
    preferFighters(taken);
    apply(control.selection, editFor(control, m, held, taken.empty() ? nullptr : taken.front()), taken);
}

Reply selectByClick(Control& control, const Moment& m, const Held& held, const UnitR* clicked,
                    std::span<const UnitR* const> inView) {
    const bool watching = m.viewer.watches(), plain = !held.shift && !held.ctrl;
    // An unfinished unit is treated like bare ground, so a plain click on it clears the selection.
    if (clicked && clicked->underConstruction && (watching || clicked->owner == m.viewer.localPlayer))
        clicked = nullptr;
    // The anchor must be the same unit and the click count exactly one higher. It is compared
    // before the lines below overwrite it.
    const bool again =
        clicked && control.clickAnchor == clicked->id && control.clickAnchorClicks == control.pressClicks - 1;
    control.clickAnchor = clicked ? clicked->id : -1;
    control.clickAnchorClicks = control.pressClicks;

    Units picked;
    // A click that picks nothing clears the selection when plain and leaves it alone when shift or
    // ctrl is held.
    Edit edit = plain ? Edit::Replace : Edit::None;
    if (clicked && (watching || cursorHoverKind(m, clicked) == HoverKind::Own)) {
        picked.push_back(clicked);
        edit = editFor(control, m, held, clicked);
        if (again) {
            for (const UnitR* const unit : inView)
                if (unit != clicked && unit->type == clicked->type && unit->owner == clicked->owner &&
                    isSelectable(m, *unit))
                    picked.push_back(unit);
        } else if (!watching && edit == Edit::Add && IdSet(control.selection)(clicked->id)) {
            // Shift on a selected unit takes it out. A repeated click does not come here, so it
            // can add the whole type.
            edit = Edit::Remove;
        }
    } else if (clicked && std::ranges::none_of(control.selection,
                                               [&](std::int32_t id) { return ownLivingUnit(m, id); })) {
        picked.push_back(clicked);  // Somebody else's unit, to look at.
    }
    apply(control.selection, edit, picked);
    return edit == Edit::Replace && picked.size() == 1 ? firstAnswers(control) : Reply{};
}

Reply selectWhere(Control& control, const Moment& m, const std::function<bool(const UnitR&)>& test) {
    const int player = hudPlayer(control, m.frame, m.viewer);
    // Without a player to select for, the old selection stays as it was.
    if (player < 0) return {};
    control.selection.clear();
    for (const UnitR* const unit : m.frame.liveUnits)
        if (unit->owner == player && isReady(*unit) && test(*unit)) control.selection.push_back(unit->id);
    return firstAnswers(control);
}

std::int32_t cycleNextUnit(Control& control, const Moment& m) {
    const int player = hudPlayer(control, m.frame, m.viewer);
    Ids candidates;
    for (const UnitR* const unit : m.frame.liveUnits)
        if (unit->owner == player && isReady(*unit) && unit->type->canMove && isMobile(*unit->type))
            candidates.push_back(unit->id);
    if (candidates.empty()) return 0;
    auto next = std::ranges::find(candidates, control.selection.empty() ? -1 : control.selection.front());
    // Of candidates 3, 5, 8, a selected 5 leads to 8, and 8 leads back to 3. If the first selected
    // unit is no candidate, the round starts at the beginning.
    if (next == candidates.end() || ++next == candidates.end()) next = candidates.begin();
    control.selection.assign(1, *next);
    return *next;
}

Reply recallSquad(Control& control, Camera& camera, const Moment& m, int squad) {
    control.selection.clear();
    if (m.viewer.watches()) {
        for (const std::int32_t id : control.watchSquads[static_cast<std::size_t>(squad - 1)])
            if (const UnitR* const unit = m.frame.unit(id); unit && isShown(m, *unit))
                control.selection.push_back(id);
        keepOneWatchOwner(control, m.frame, m.viewer);
    } else {
        // A factory's squad is the one that its products join.
        for (const UnitR* const unit : m.frame.liveUnits)
            if (isInOwnSquad(m, *unit, squad) && (isMobile(*unit->type) || !unit->type->builder))
                control.selection.push_back(unit->id);
    }
    // This must be read before the next line stores the new number. An empty squad stores 0, so
    // recalling it again is not a repeat.
    const bool again = control.lastRecalledSquad == squad;
    control.lastRecalledSquad = control.selection.empty() ? 0 : squad;
    // Only a repeated recall centres the camera and may start following. Any other recall ends it.
    camera.cameraFollow = again && centerOnSelection(camera, m, control);
    return firstAnswers(control);
}

void assignSquad(Control& control, OrderIssuer& orders, const Moment& m, const SquadChange& change) {
    if (control.selection.empty()) return;
    if (m.viewer.watches()) return assignWatchSquad(control, m, change);
    const int value = change.formation ? -change.squad : change.squad;
    const IdSet selected(control.selection);
    // Members outside the selection either leave with a 0 or, if kept, get the new value as well,
    // so that the whole squad agrees on the formation sign.
    for (const UnitR* const unit : m.frame.liveUnits)
        if (isInOwnSquad(m, *unit, change.squad) && !selected(unit->id))
            orders.issue(
                m, {.type = net::Cmd::Squad, .unit = unit->id, .param = change.keepsMembers ? value : 0});
    orders.issuePerUnit(m, net::Cmd::Squad, value);
}

void clearSquad(Control& control, OrderIssuer& orders, const Moment& m) {
    if (m.viewer.watches()) return leaveWatchSquads(control);
    for (const std::int32_t id : control.selection)
        if (const UnitR* const unit = ownLivingUnit(m, id); unit && unit->squad != 0)
            orders.issue(m, {.type = net::Cmd::Squad, .unit = id});
}

void giveSelectedUnits(Control& control, OrderIssuer& orders, const Moment& m, int recipient) {
    const Ids gifts = orders.placement.givableUnits(m, recipient);
    for (const std::int32_t id : gifts)
        orders.issue(m, {.type = net::Cmd::Give, .unit = id, .param = recipient});
    // The gifts leave the selection at once, without waiting for a frame that shows their new
    // owner.
    std::erase_if(control.selection, IdSet(gifts));
    control.lastRecalledSquad = 0;
}

}  // namespace vh::client
