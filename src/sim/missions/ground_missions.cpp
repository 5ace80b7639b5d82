#include "sim/missions/ground_missions.h"

#include "sim/combat/own_attacks.h"
#include "sim/combat/targets.h"
#include "sim/membership/membership.h"
#include "sim/missions/cargo_orders.h"
#include "sim/missions/look_outs.h"
#include "sim/missions/parking.h"
#include "sim/missions/standby.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/planes/footprint.h"
#include "sim/search/path_goal.h"
#include "sim/types/unit_type.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <tuple>

namespace vh::sim::missions {
namespace {

using namespace mission_event;

constexpr std::uint32_t wayEvents = wayOver | goalUnreachable;

enum MoveStage : std::uint8_t { AskForRoute, Sleep, CheckWay, ComeBack };
enum PatrolStage : std::uint8_t { OpenPatrol, AimAtPoint, AskForPatrolRoute, Watch };

// One unit's mission while it runs: a stage may hand over to the next within the tick.
class GroundMission {
  public:
    GroundMission(World& w, Unit& u) : world(w), unit(u) {}

    void run() {
        // Whatever a script or a mod makes of its orders, a unit takes so many steps a tick and no more.
        for (int budget = 100; unit.alive() && !unit.underConstruction && unit.carrierId == 0; --budget) {
            Order* const mission = groundMissionOrder(unit, true);
            if (!mission || mission->groundDrop) break;  // a transport drives for its boom
            const auto [runs, events] = takeEvents(unit, mission->missionA, world.clock.tick);
            if (!runs) break;
            if (budget == 0) {
                giveUpAll();
                break;
            }
            if (mission->goalArea) {
                parkStage(events);
            } else if (mission->areaLeg || mission->suppressApproach) {
                legStage();
            } else if (mission->patrol) {
                looksForWork() ? workingPatrolStage(heard(events)) : patrolStage(heard(events));
            } else {
                moveStage(heard(events));
            }
        }
        if (resumeAt)
            orders::patrolTo(world, unit.id, resumeAt->x.toFloat(), resumeAt->z.toFloat(), true,
                             resumeIdentity);
        // The legs of the old route lead to where the new one does not begin.
        if (restartedSerial != 0 && !unit.orders.empty() && current().pathSerial == restartedSerial)
            unit.orders.erase(unit.orders.begin(),
                              unit.orders.begin() + static_cast<std::ptrdiff_t>(currentIndex(unit)));
    }

  private:
    Order& current() { return currentOf(unit); }

    // The navigator ends every move with an arrival. What a search may have said before does not count.
    std::uint32_t heard(std::uint32_t events) const {
        constexpr std::uint32_t ofSearches = pathFailed | flightGoalReached | goalUnreachable;
        return (events & ofSearches) != 0 && nav::supports(world, unit) ? events & ~ofSearches : events;
    }

    void giveUpAll() {
        orders::clearOrders(world, unit);
        unit.missions.standbyActive = false;
        unit.lastSearchTick = -1;
        unit.flight.idleLanding.reset();
    }

    void wait(std::uint32_t events, std::int32_t ticks) {
        RetailMissionState& mission = current().missionA;
        mission.waitMask |= events | timer;
        mission.wakeTick = world.clock.tick + static_cast<std::uint32_t>(ticks);
    }

    // A leg to a place of work ends with its way.
    void legStage() {
        RetailMissionState& mission = current().missionA;
        if (mission.stage != firstStage) return dropLeg(world, unit);
        mission.stage = begunStage;
        mission.waitMask = wayOver;
        askForRoute(current());
    }

    // Without a way the move is over, too: the unit stands in the nearest place that it can reach.
    void moveStage(std::uint32_t events) {
        pauseSometimes();
        std::uint8_t& stage = current().missionA.stage;
        switch (MoveStage{stage}) {
            case AskForRoute:
                askForRoute(current());
                stage = Sleep;
                return;
            case Sleep:
                wait(wayEvents, 5 + world.gameRand(5));
                stage = CheckWay;
                return;
            case CheckWay:
                if (isOver(current(), events)) return dropLeg(world, unit);
                stage = Sleep;
                return leaveForFight(current());
            case ComeBack:
                stage = AskForRoute;
                return comeBack(current());
        }
        giveUpAll();  // no stage of this mission
    }

    // Whoever was called away from his orders waits for the transport, and goes back to them as soon as it
    // gives up, is sent elsewhere or is lost.
    bool isOver(Order& order, std::uint32_t events) const {
        const bool wayIsOver = (events & (arrived | pathFailed)) != 0;
        if (order.carrierId == 0) return wayIsOver;
        if (wayIsOver) {
            order.pathSerial = 0;
            order.halted = true;
        }
        return !transports::isFetching(world, order.carrierId, unit);
    }

    void patrolStage(std::uint32_t events) {
        pauseSometimes();
        Order& order = current();
        std::uint8_t& stage = order.missionA.stage;
        switch (PatrolStage{stage}) {
            case OpenPatrol:
                openQueuedPatrol(order);
                wait(0, 1);
                stage = AimAtPoint;
                return;
            case AimAtPoint:
                order.arrivalRadius = 0;
                stage = AskForPatrolRoute;
                return;
            case AskForPatrolRoute:
                askForRoute(order);
                stage = Watch;
                return;
            case Watch:
                if (events & wayOver) {
                    stage = AimAtPoint;
                    moveToBack(world, unit);
                } else if (events & goalUnreachable) {
                    order.arrivalRadius += 32 * unit.type->footprintX;
                    stage = AskForPatrolRoute;
                    wait(0, 1);
                } else {
                    lookAround();
                }
                return;
        }
        giveUpAll();  // no stage of this mission
    }

    // Whoever patrols attacks what it sees, and afterwards asks for its way anew.
    void lookAround() {
        const std::int32_t target = combat::retailHostScan(world, unit);
        if (target == 0 || !combat::retailIssueAutoAttackAllowed(world, unit, target, false))
            return wait(wayEvents, 5 + world.gameRand(10));
        current().missionA.stage = AimAtPoint;
        wait(0, 30 + world.gameRand(15));
        combat::retailMissionAttack(world, unit, target, MissionAttack::Patrol);
    }

    // An attack-move fights whomever it meets, within its leash of where it has met them. On the way back
    // from a fight only those near the post count.
    void leaveForFight(Order& order) {
        const bool roams = order.leashMode == leash_mode::roams;
        if (order.leashMode == leash_mode::none || (!roams && unit.standing.moveOrder == move_order::holds))
            return;
        std::int32_t id = combat::retailHostScan(world, unit);
        if (id == 0) id = retailMoveFallback(world, unit);
        const Unit* const target = world.unit(id);
        if (!target) return;

        const RetailGroundPoint here = wholePoint(unit.x, unit.z), post{order.postX, order.postZ};
        const std::uint16_t leash = combat::leashOf(*unit.type);
        if (!roams && unit.standing.moveOrder == move_order::manoeuvres &&
            distance(wholePoint(target->x, target->z), post) >= leash)
            return;
        std::optional<Order> attack =
            combat::retailBuiltAttack(world, unit, id, true, leash, roams ? here : post);
        if (!attack) return;
        if (roams) order.leashSaved = here;
        order.missionA.stage = roams ? ComeBack : AskForRoute;
        order.missionA.pending &= ~(wayEvents | goalReachable);
        order.pathSerial = 0;
        putFirst(std::move(*attack));
    }

    // After a fight that has led it far from its way, a unit first goes back to where it left it.
    void comeBack(const Order& order) {
        const RetailGroundPoint post{order.postX, order.postZ}, left = order.leashSaved;
        const std::int32_t leash = combat::leashOf(*unit.type);
        if (leash / 3 + distance(left, post) >= distance(wholePoint(unit.x, unit.z), post)) return;
        Order way = combat::wayBack(world, unit, left);
        way.arrivalRadius = leash / 4;
        putFirst(std::move(way));
    }

    void putFirst(Order order) {
        cancelPath(world, unit);
        unit.lastSearchTick = -1;
        unit.orders.insert(unit.orders.begin(), std::move(order));
    }

    bool looksForWork() const {
        const UnitType& type = *unit.type;
        return world.rules.patrolReclaim && type.builder && type.canReclamate != 0 && type.workerTime > 0;
    }

    void workingPatrolStage(std::uint32_t events) {
        if (std::uint8_t& stage = current().missionA.stage; stage == OpenPatrol) {
            openQueuedPatrol(current());
            stage = AimAtPoint;
        }
        if (events & wayOver) return moveToBack(world, unit);
        Order& order = current();
        if (order.goalSnapped) {
            order.x = order.snappedGoalX;
            order.z = order.snappedGoalZ;
        }
        order.arrivalRadius = 12;
        // To the navigator a new request is a new order: a unit that is blocked would never lose its
        // patience.
        if (order.pathSerial == 0 || !nav::supports(world, unit)) askForRoute(order);
        wait(wayOver, 60);

        const PatrolFind find = groundPatrolLook(world, unit);
        if (find != ReclaimJob && find != HelpJob) return;
        const auto patrol = std::ranges::find(unit.orders, true, &Order::patrol);
        if (patrol == unit.orders.end()) return;
        if (find == ReclaimJob) patrol->missionA.waitMask = 0;
        patrol->missionA.waitMask |= timer;
        patrol->missionA.wakeTick = world.clock.tick + 30 + static_cast<std::uint32_t>(world.gameRand(15));
    }

    // What a factory has made goes to some place in a ring about it, so that the next one can come out. It
    // tries until it gets there or has something else to do.
    void parkStage(std::uint32_t events) {
        Order& order = current();
        RetailParkState& area = *order.goalArea;
        const CellRect here = footprintOf(unit);
        const auto ring = [&] {
            return RetailRingGoal{area.cellX, area.cellZ, area.innerRadius, area.outerRadius,
                                  area.outerCellsSq};
        };
        // Searches measure a ring more roughly. Where they call it reached they know no way on, and none is
        // needed.
        const bool nearEnough = (events & goalUnreachable) && goalDistance(ring(), {here.x, here.z}) == 0;
        const bool hasOthers = &order != &unit.orders.back() && unit.selectable;
        if ((events & arrived) || nearEnough || hasOthers) return dropLeg(world, unit);

        const Unit* const factory = world.unit(area.targetId);
        const bool stands = factory && factory->alive();
        if (!stands) area.targetId = 0;
        const CellRect middle = stands ? footprintOf(*unit.type, factory->x, factory->z) : here;
        area.cellX = middle.x;
        area.cellZ = middle.z;
        area.innerRadius =
            area.reach + cellSize * unit.type->footprintX + (stands ? halfDiagonal(*factory->type) : 0);
        area.outerRadius = 3 * area.innerRadius;
        area.outerCellsSq = (area.outerRadius / cellSize) * (area.outerRadius / cellSize);
        area.ringSet = true;
        std::tie(order.x, order.z) = navigationPoint(ring(), unit);
        area.parkSet = false;
        if (area.rirozoPark && stands && nav::supports(world, unit)) takeParkSpot(order, *factory);

        cancelPath(world, unit);
        order.segmentX = Fixed::fromInt(unit.x.floorInt());
        order.segmentZ = Fixed::fromInt(unit.z.floorInt());
        order.segmentStarted = true;
        order.reached = order.halted = false;
        order.pathSerial = ++world.clock.orderSerial;
        order.missionA.pending &= ~(wayEvents | goalReachable);
        order.missionA.waitMask = wayEvents;
        allowSearch(world, unit);
        requestPath(world, unit, order.x, order.z);
    }

    void takeParkSpot(Order& order, const Unit& factory) {
        RetailParkState& area = *order.goalArea;
        const std::optional<Cell> spot = rirozoParkSpot(world, unit, area, factory);
        if (!spot) return;
        area.parkCellX = spot->x;
        area.parkCellZ = spot->z;
        area.parkSet = true;
        order.x = centreOf(spot->x, unit.type->footprintX);
        order.z = centreOf(spot->z, unit.type->footprintZ);
    }

    void pauseSometimes() {
        std::uint32_t& flags = current().missionFlags;
        if ((flags & mission_flag::mayPause) && world.gameRand(10) == 0) flags &= ~mission_flag::mayPause;
    }

    // The first point that a player adds to a queue makes a patrol only together with the place it begins
    // from.
    void openQueuedPatrol(Order& order) {
        if (!std::exchange(order.queuedPatrolPoint, false)) return;
        const auto behind = unit.orders.begin() + static_cast<std::ptrdiff_t>(currentIndex(unit)) + 1;
        const bool hasPartner = std::any_of(behind, unit.orders.end(), [](const Order& o) {
            return o.base && o.patrol && !o.queuedPatrolPoint;
        });
        if (hasPartner) return;
        resumeAt = GroundPoint{unit.x, unit.z};
        resumeIdentity = {static_cast<std::uint32_t>(order.convoyId),
                          static_cast<std::uint32_t>(order.commandId)};
    }

    // A leg towards a target on the ground belongs to the order behind it.
    std::uint32_t routeFlags(const Order& order) const {
        const Order* const next = &order + 1;
        const bool leads = order.suppressApproach && &order != &unit.orders.back() && next->suppress;
        return leads ? next->missionFlags : order.missionFlags;
    }

    void askForRoute(Order& order) {
        cancelPath(world, unit);
        const bool stood = order.halted;
        const std::uint32_t flags = routeFlags(order);
        order.pathSerial = ++world.clock.orderSerial;
        order.missionA.pending &= ~wayNotes;

        if (isNearlyThere(order)) {
            order.halted = false;
        } else if (flags & mission_flag::keepsRoute) {
            order.halted = true;
        } else if ((flags & (mission_flag::keepsRouteOnce | mission_flag::restartsRoute)) &&
                   !(stood && (flags & mission_flag::restartsRoute))) {
            order.halted = true;
        } else {
            order.halted = false;
            resetGroundSegment(unit, order);
            restartedSerial = order.pathSerial;
        }
        allowSearch(world, unit);
        requestPath(world, unit, order.x, order.z);
    }

    // On a route whose goal has moved by less than half of what is left, the unit drives on.
    bool isNearlyThere(const Order& order) const {
        if (&order == &unit.orders.front()) return false;
        Order goal;
        goal.x = order.goalSnapped ? order.snappedGoalX : order.x;
        goal.z = order.goalSnapped ? order.snappedGoalZ : order.z;
        resetGroundSegment(unit, goal);
        const auto distance = [&](Fixed x, Fixed z) {
            const double dx = (x - goal.x).raw(), dz = (z - goal.z).raw();
            return toInt32(std::sqrt(dx * dx + dz * dz));
        };
        const std::int64_t moved =
            distance(Fixed::fromInt(order.x.floorInt()), Fixed::fromInt(order.z.floorInt()));
        return 2 * moved < distance(unit.x, unit.z);
    }

    World& world;
    Unit& unit;
    std::uint64_t restartedSerial = 0;
    std::optional<GroundPoint> resumeAt;
    OrderIdentity resumeIdentity;
};

}  // namespace

void tickGroundMission(World& world, Unit& unit) { GroundMission(world, unit).run(); }

}  // namespace vh::sim::missions
