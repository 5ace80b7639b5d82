/*
 * Works out what one click means for each selected unit and which cursor shows it. planClick
 * builds one Planner, whose constructor classifies the hovered unit and gathers facts about the
 * whole selection, then asks choose about the units in selection order. The actions become plan
 * entries, while the cursors are merged by rank. A plain click leaves the plan's cursor normal,
 * and plainClickCursor derives one from the finished entries.
 */
#include "client/orders/click_plan.h"

#include "client/orders/water_reach.h"
#include "client/view/moment.h"
#include "sim/missions/suppress.h"

#include <algorithm>
#include <array>

namespace vh::client {
namespace {

using sim::UnitType;
using Action = ClickAction;

struct Choice {
    Action action = Action::None;
    CursorId cursor = CursorId::Normal;
};

// When units want different cursors, the one that stands first here is shown.
int rankOf(CursorId cursor) {
    using enum CursorId;
    constexpr std::array order{Attack, AirStrike, TooFar, Capture, Defend, Repair,
                               Patrol, Reclaim,   Load,   Unload,  Move};
    // A cursor missing from the list, such as Normal, gets rank 11, one past the last entry, so
    // each listed cursor beats it.
    return static_cast<int>(std::ranges::find(order, cursor) - order.begin());
}

// Its products will carry the order out.
bool passesOrdersOn(const UnitR& unit) {
    // A building that builds counts even while idle; other units count only while they are
    // producing.
    return (!isMobile(*unit.type) && unit.type->builder) || unit.producing;
}

CursorId attackCursor(const UnitType& type) {
    return type.isBomber() ? CursorId::AirStrike : CursorId::Attack;
}

// Decides for one unit after the other. What holds for the whole selection is worked out once.
class Planner {
  public:
    Planner(const Moment& moment, const std::vector<const UnitR*>& units, const Click& how,
            const ClickTarget& at)
        : m(moment), click(how), target(at), hovered(at.hovered) {
        const HoverKind kind = cursorHoverKind(m, hovered);
        enemy = kind == HoverKind::Enemy;
        friendly = kind == HoverKind::Own || kind == HoverKind::Friendly;
        // What follows reads the hovered unit and matters only over a friend. Otherwise the values
        // stay false and 0, which rules out guarding and loading.
        if (!friendly) return;
        damaged =
            !hovered->underConstruction && static_cast<float>(hovered->type->maxDamage) > hovered->health;
        for (const UnitR* const unit : units) {
            // planClick gives the hovered unit no order, so it must not count as a transport or a
            // guard either.
            if (unit == hovered) continue;
            transports += unit->type->canLoad;
            // One unit that can follow is enough. With a plane and a tank selected over a friendly
            // plane, the plane makes this true, and an armed guard order then goes to the tank too
            // if its type can guard.
            guardable |= unit->type->canGuard && (unit->type->canFly || !hovered->type->canFly);
        }
    }

    Choice choose(const UnitR& unit) {
        const UnitType& type = *unit.type;
        switch (click.armed) {
            case ArmedOrder::None:
                // Only the action is kept. The cursor falls back to Normal, so a plain click
                // leaves the plan's cursor alone.
                return {(friendly ? onFriend(unit, Action::Move)
                         : enemy  ? onEnemy(unit)
                                  : onGround(unit))
                            .action};
            case ArmedOrder::Attack:
                return attack(unit);
            case ArmedOrder::Move:
                return friendly ? onFriend(unit, Action::Move) : go(unit, Action::Move);
            case ArmedOrder::FightMove:
                return friendly ? onFriend(unit, Action::Fight) : go(unit, Action::Fight);
            case ArmedOrder::Reclaim:
                return reclaim(unit);
            case ArmedOrder::Repair:
                // mend dereferences hovered, so it may run only over a friend.
                return friendly ? mend(unit) : Choice{};
            case ArmedOrder::Dgun:
                return type.canDgun ? dgun(unit) : Choice{};
            case ArmedOrder::Guard:
                return when(guardable && type.canGuard, Action::Guard, CursorId::Defend);
            case ArmedOrder::Capture:
                return when(canCapture(unit), Action::Capture, CursorId::Capture);
            case ArmedOrder::Load:
                return when(canLoad(unit), Action::Load, CursorId::Load);
            case ArmedOrder::Patrol:
                return when(type.canPatrol || passesOrdersOn(unit), Action::Patrol, CursorId::Patrol);
            case ArmedOrder::Unload:
                return when(canUnload(unit), Action::Unload, CursorId::Unload);
        }
        return {};
    }

  private:
    static Choice when(bool possible, Action action, CursorId cursor) {
        return possible ? Choice{action, cursor} : Choice{};
    }
    static Choice go(const UnitR& unit, Action how) {
        return when(isMobile(*unit.type) || passesOrdersOn(unit), how, CursorId::Move);
    }

    Choice onGround(const UnitR& unit) const {
        if (click.alt && unit.type->canLoad && !unit.passengers.empty()) return {Action::Unload};
        const Choice work = reclaim(unit);
        return work.action != Action::None ? work : go(unit, Action::Move);
    }

    // The order of the tests is the priority: a flying builder repairs a damaged air base before
    // it would land on it. `otherwise` is Fight for an armed fight move and Move in the other
    // cases.
    Choice onFriend(const UnitR& unit, Action otherwise) const {
        const UnitType& type = *unit.type;
        if (const Choice work = mend(unit); work.action != Action::None) return work;
        if (click.armed == ArmedOrder::None && type.canFly && hovered->type->isAirBase)
            return {Action::AirBase};
        if (canLoad(unit) && !isCursorAttacker(unit)) return {Action::Load, CursorId::Load};
        if (type.canGuard && !producesOnTheMove(unit)) return {Action::Guard, CursorId::Defend};
        return go(unit, otherwise);
    }

    Choice onEnemy(const UnitR& unit) {
        if (passesOrdersOn(unit)) return {Action::Attack};
        // A mobile attacker gets no order when canAttack fails; it is not sent closer. One that
        // cannot move takes the order either way.
        if (isCursorAttacker(unit))
            return {!isMobile(*unit.type) || canAttack(unit) ? Action::Attack : Action::None};
        return isReclaimer(*unit.type) ? Choice{Action::ReclaimUnit} : go(unit, Action::Move);
    }

    Choice attack(const UnitR& unit) {
        const UnitType& type = *unit.type;
        if (passesOrdersOn(unit)) return {enemy ? Action::Attack : Action::Fight, CursorId::Attack};
        if (!isCursorAttacker(unit)) return {};
        // Over an enemy canAttack decides, elsewhere the type needs a suppress rule. canAttack
        // dereferences hovered, so it must stay behind the enemy test.
        if (enemy ? canAttack(unit) : sim::missions::suppressRule(type))
            return {enemy ? Action::Attack : Action::Suppress, attackCursor(type)};
        // A tower keeps the order until the target comes into its range.
        return {enemy && !isMobile(type) ? Action::Attack : Action::None, CursorId::TooFar};
    }

    Choice reclaim(const UnitR& unit) const {
        // Reviving goes before reclaiming for a unit that can do both.
        if (target.reviveTarget != 0 && isResurrector(*unit.type)) return {Action::Revive, CursorId::Reclaim};
        if (!isReclaimer(*unit.type)) return {};
        if (target.reclaimTarget) return {Action::Reclaim, CursorId::Reclaim};
        // hovered may be null here, because onGround also runs with no unit under the pointer.
        return when(hovered && hovered->alive(), Action::ReclaimUnit, CursorId::Reclaim);
    }

    Choice mend(const UnitR& unit) const {
        if (canAssistSite(unit, *hovered)) return {Action::Assist, CursorId::Repair};
        return when(damaged && unit.type->builder && isMobile(*unit.type) && !unit.producing, Action::Repair,
                    CursorId::Repair);
    }

    Choice dgun(const UnitR& unit) const {
        const FramePlayer& owner = m.frame.player(unit.owner);
        // A lack of energy or metal changes only the cursor. With 400 energy in store and a shot
        // that costs 500, the unit shows TooFar but still gets its order.
        bool poor = false;
        for (std::size_t slot = 0; slot < unit.type->weapons.size(); ++slot) {
            const sim::Weapon& weapon = unit.type->weapons[slot];
            poor |= isDgunSlot(*unit.type, static_cast<int>(slot)) &&
                    (weapon.energyPerShot > owner.energy || weapon.metalPerShot > owner.metal);
        }
        return {enemy ? Action::DgunUnit : Action::DgunPoint, poor ? CursorId::TooFar : CursorId::Attack};
    }

    static bool producesOnTheMove(const UnitR& unit) {
        return unit.type->builder && isMobile(*unit.type) && unit.producing;
    }
    bool canLoad(const UnitR& unit) const {
        // With two transports selected this is false for both, so onFriend lets them guard or move
        // instead.
        return transports == 1 && unit.type->canLoad && canLoadPassenger(m, *hovered, unit);
    }
    // An empty transport may be about to load, so it takes the order behind its others.
    bool canUnload(const UnitR& unit) const {
        return unit.type->canLoad &&
               ((click.queue & net::queueModeMask) == net::queueAppend || !unit.passengers.empty());
    }
    bool canCapture(const UnitR& unit) const {
        const UnitType& type = *unit.type;
        // Owners are compared, not sides, so an ally's unit passes as well.
        return hovered && hovered->alive() && hovered->owner != unit.owner && isMobile(type) &&
               type.canCapture != 0 && !type.canFly;
    }
    // Whether a type can hurt the hovered unit is worked out once per type; range and water are
    // tested anew for each unit. Fifty units of one type cost one canHurt call.
    bool canAttack(const UnitR& unit) {
        // Type index 7 needs eight slots. The reference below must be taken after this, because
        // resizing can move the slots.
        if (hurtsByType.size() <= unit.type->index) hurtsByType.resize(unit.type->index + 1u);
        std::optional<bool>& hurts = hurtsByType[unit.type->index];
        if (!hurts) hurts = canHurt(*unit.type, *hovered->type, isFlying(*hovered));
        return *hurts && reachesFromHere(unit, *hovered) && reachesThroughWater(m, *unit.type, *hovered);
    }

    const Moment& m;
    const Click& click;
    const ClickTarget& target;
    const UnitR* hovered;
    bool enemy = false, friendly = false, damaged = false, guardable = false;
    int transports = 0;  // Counted only over a friend.
    // By type index. An empty slot means that the type has not been asked about yet.
    std::vector<std::optional<bool>> hurtsByType;
};

}  // namespace

ClickPlan planClick(const Moment& m, UnitIds selection, const Click& click, const ClickTarget& target) {
    ClickPlan plan{click, target, {}};
    const std::vector<const UnitR*> units = ownClickUnits(m, selection);
    plan.entries.reserve(units.size());
    Planner planner(m, units, click, target);
    for (const UnitR* const unit : units) {
        if (unit == target.hovered) continue;
        const auto [action, cursor] = planner.choose(*unit);
        // Done before the action is looked at, so a unit without an action can still show TooFar.
        // TooFar has rank 2 and Attack 0, so one unit that can attack is enough to show Attack.
        if (cursor != plan.cursor && rankOf(cursor) < rankOf(plan.cursor)) plan.cursor = cursor;
        if (action != Action::None) plan.entries.push_back({unit, action});
    }
    return plan;
}

std::optional<CursorId> plainClickCursor(const ClickPlan& plan) {
    // The first row whose action occurs in the plan wins: a builder that repairs beside a tank
    // that guards shows Repair. Guard and Move have no row, so a plan of nothing else gives no
    // cursor.
    constexpr std::pair<Action, CursorId> telling[] = {
        {Action::Assist, CursorId::Repair},       {Action::Repair, CursorId::Repair},
        {Action::Revive, CursorId::Revive},       {Action::Reclaim, CursorId::Reclaim},
        {Action::ReclaimUnit, CursorId::Reclaim}, {Action::Load, CursorId::Load},
        {Action::Unload, CursorId::Unload},       {Action::AirBase, CursorId::Unload}};
    const auto bit = [](Action action) { return 1u << static_cast<unsigned>(action); };
    unsigned actions = 0;
    // Still true when nobody attacks, so it may be read only behind the test for Attack.
    bool onlyBombs = true;
    for (const auto& [unit, action] : plan.entries) {
        actions |= bit(action);
        onlyBombs &= action != Action::Attack || unit->type->isBomber();
    }
    if (actions & bit(Action::Attack)) return onlyBombs ? CursorId::AirStrike : CursorId::Attack;
    for (const auto& [action, cursor] : telling)
        if (actions & bit(action)) return cursor;
    return std::nullopt;
}

}  // namespace vh::client
