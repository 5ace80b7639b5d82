#include "client/hud/unit_words.h"

#include "base/numbers.h"
#include "client/orders/unit_roles.h"
#include "client/view/printed.h"

#include <cmath>

namespace vh::client {

std::string healthText(const UnitR& unit) {
    // Who dies has lost more than he had.
    return printed("%d / %d", std::max(toInt32(std::ceil(unit.health)), 0), unit.type->maxDamage);
}

std::string killsText(const UnitR& unit) {
    constexpr int killsOfAVeteran = 5;
    if (unit.kills <= 0) return {};
    if (unit.kills == 1) return "1 KILL";
    return printed("%d KILLS%s", unit.kills, unit.kills >= killsOfAVeteran ? " - Veteran" : "");
}

std::string metalRate(char sign, float perSecond) { return printed("%c%.1f", sign, std::abs(perSecond)); }
std::string energyRate(char sign, float perSecond) { return printed("%c%.0f", sign, std::abs(perSecond)); }

// A capture and a resurrection have the same target as a reclaim. Only the order tells them apart.
static const char* workOnTarget(const UnitR& unit) {
    const auto order = std::ranges::find(unit.orders, unit.reclaimTarget, &RenderOrder::reclaimTarget);
    if (order == unit.orders.end()) return "RECLAIMING";
    return order->capture ? "CAPTURING" : order->resurrect ? "RESURRECTING" : "RECLAIMING";
}

Activity activityOf(const Frame& frame, const UnitR& unit) {
    const auto other = [&](std::int32_t id) { return id > 0 ? frame.unit(id) : nullptr; };
    if (unit.underConstruction) return {"UNDER CONSTRUCTION", 1 - unit.buildLeft};
    if (unit.waitSeconds > 0) return {"STUNNED", {}};
    if (const UnitR* const site = other(unit.buildTarget != 0 ? unit.buildTarget : unit.helpTarget))
        return {"BUILDING " + nameOf(*site), 1 - site->buildLeft};
    if (const UnitR* const patient = other(unit.repairTarget))
        return {"REPAIRING " + nameOf(*patient),
                patient->health / static_cast<float>(patient->type->maxDamage)};
    if (unit.reclaimTarget != 0) return {workOnTarget(unit), {}};
    if (hasStockpile(*unit.type)) return {printed("MISSILES %d", unit.stock), unit.stockProgress};
    if (!unit.passengers.empty()) return {printed("CARRYING %zu", unit.passengers.size()), {}};
    return {};
}

}  // namespace vh::client
