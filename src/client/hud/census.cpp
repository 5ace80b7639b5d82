#include "client/hud/census.h"

#include "client/orders/unit_roles.h"

#include <algorithm>

namespace vh::client {
namespace {

template <class Entry>
Entry& entryOf(std::vector<Entry>& entries, const sim::UnitType* type) {
    const auto found = std::ranges::find(entries, type, &Entry::type);
    return found != entries.end() ? *found : entries.emplace_back(Entry{type});
}

}  // namespace

void Economy::add(const UnitR& unit) {
    metalMade += unit.metalMade;
    metalUsed += unit.metalUsed;
    energyMade += unit.energyMade;
    energyUsed += unit.energyUsed;
}

void Census::Group::add(const UnitR& unit) {
    ++count;
    health += unit.health;
    mostHealth += static_cast<float>(unit.type->maxDamage);
}

void Census::refresh(const Moment& m, const Control& control) {
    if (selection != control.selection) {
        selection = control.selection;
        ++selectionGeneration;
    } else if (stamp == m.frame.stamp) {
        return;
    }
    stamp = m.frame.stamp;
    ++generation;
    countSelection(m);
    countIdleBuilders(m, hudPlayer(control, m.frame, m.viewer));
}

void Census::countSelection(const Moment& m) {
    all = {};
    economy = {};
    groups.clear();
    buttonValues = {};
    for (const std::int32_t id : selection) {
        const UnitR* const unit = m.frame.unit(id);
        if (!unit || !unit->alive() || !(isShown(m, *unit) || isKnown(m, *unit))) continue;
        if (all.count == 0) {
            firstId = id;
            owner = unit->owner;
        }
        all.add(*unit);
        entryOf(groups, unit->type).add(*unit);
        economy.add(*unit);

        const bool counts =
            m.viewer.watches() ? id == firstId : unit->owner == m.viewer.localPlayer && isReady(*unit);
        for (std::size_t i = 0; counts && i < orderButtonCount; ++i)
            if (const ButtonKind& kind = buttonKinds()[i]; !buttonValues[i] && kind.isFor(*unit))
                buttonValues[i] = kind.valueOf ? kind.valueOf(*unit) : 0;
    }
    std::ranges::sort(groups, {}, [](const Group& group) {
        return std::pair{-group.count, group.type->index};
    });
}

void Census::countIdleBuilders(const Moment& m, int player) {
    idleBuilders.clear();
    if (player < 0) return;
    for (const UnitR* const unit : m.frame.liveUnits)
        if (isIdleBuilder(*unit, player)) ++entryOf(idleBuilders, unit->type).count;
    std::ranges::sort(idleBuilders, {}, [](const IdleType& idle) { return idle.type->index; });
}

bool isIdleBuilder(const UnitR& unit, int player) {
    if (unit.owner != player || !unit.type->builder || !isReady(unit) || !unit.commandable) return false;
    if (unit.carrierId != 0) return false;  // It hangs from a transport, or is mended on a pad.
    if (!isMobile(*unit.type)) return isFactory(*unit.type) && unit.buildQueue.empty() && !unit.producing;
    const bool works =
        unit.helpTarget != 0 || unit.repairTarget != 0 || unit.reclaimTarget != 0 || unit.nanoTarget != 0;
    return !works && std::ranges::all_of(unit.orders, [](const RenderOrder& order) {
        return order.autoAttack || order.scripted;
    });
}

}  // namespace vh::client
