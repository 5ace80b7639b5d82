/*
 * Gets ground units moving again that stand still although their march leads far. Each run first
 * updates the record of where and since when the units with orders stand, then ends the detours
 * that are done or too old, and last plans new ones for those that have stood long enough. A plan
 * puts waypoints before the unit's own last order, taken from a coarse field round the goal that
 * units with a like goal can share. The records, detours and fields live in the brain, so they
 * last from run to run.
 */
#include "server/ai/detours.h"

#include "server/ai/marching.h"
#include "server/ai/order_reading.h"
#include "server/ai/yards.h"
#include "sim/world/unit_facts.h"

namespace vh::ai {
namespace {

// In ticks, 30 to the second: a unit stands for 20 seconds, a detour or a rest lasts three
// minutes, and a field is used for ten seconds.
constexpr Tick stuckAfter = 600, longestDetour = 5400, fieldLife = 300;

void trackStills(Turn& turn) {
    constexpr float samePlace = 96, sameGoal = 192;
    auto& stills = turn.brain.detours.stills;
    // A unit without orders has no record, and so starts to wait with its next one.
    std::erase_if(stills, [&](const auto& entry) {
        const Unit* const unit = turn.living(entry.first);
        return !unit || unit->orders.empty() || unit->owner != turn.brain.player;
    });
    for (const Unit* const unit : turn.own()) {
        if (unit->orders.empty() || !movesOnGround(*unit)) continue;
        const sim::Order& last = unit->orders.back();
        // An attack is known by its target alone. Its goal stays at zero, so a target that moves
        // about does not restart the wait.
        const Detours::Still now{positionOf(*unit), last.targetId == 0 ? goalOf(last) : Point{},
                                 last.targetId, turn.now};
        // An existing record is kept as it is, so small steps add up against the first place:
        // three of 40 make 120, which is more than 96, and the wait begins anew.
        Detours::Still& known = stills.try_emplace(unit->id, now).first->second;
        if (distance(known.at, now.at) > samePlace || known.target != now.target ||
            distance(known.goal, now.goal) >= sameGoal)
            known = now;
    }
}

bool isStuck(const Turn& turn, UnitId id) {
    const auto still = turn.brain.detours.stills.find(id);
    return still != turn.brain.detours.stills.end() && turn.now - still->second.since >= stuckAfter;
}

void repeatLastOrder(Turn& turn, const Unit& unit, Queue queue) {
    const sim::Order& last = unit.orders.back();
    last.targetId != 0 ? turn.attack(unit.id, last.targetId, queue) : turn.move(unit.id, goalOf(last), queue);
    turn.brain.army.marchTick[unit.id] = turn.now;
}

// Returns whether the detour is over.
bool watchDetour(Turn& turn, UnitId id, Tick since) {
    const Unit* const unit = turn.living(id);
    if (!unit || !hasWaypoints(*unit) || !isMarch(unit->orders.back())) return true;
    if (turn.now - since < longestDetour) return false;
    const UnitId target = unit->orders.back().targetId;
    // Only a unit that stands again loses its waypoints and goes straight for its goal. One that
    // still walks keeps them, but rests from new detours all the same.
    if (isStuck(turn, id) && (target == 0 || turn.living(target)))
        repeatLastOrder(turn, *unit, Queue::Replace);
    turn.brain.detours.resting[id] = turn.now;
    return true;
}

struct Aim {
    Point goal;
    float reach = 128;  // so near is near enough
};

std::optional<Aim> aimOf(const Turn& turn, const Unit& unit) {
    const sim::Order& last = unit.orders.back();
    if (last.targetId == 0) return Aim{goalOf(last)};
    const Unit* const target = turn.living(last.targetId);
    if (!isGivenAttack(last) || !target || isAirborne(*target) || !turn.isEnemy(*target)) return std::nullopt;
    // A shooter need only come within four fifths of its range: 300 gives 240, while 100 would
    // give 80 and is raised to 128.
    return Aim{
        positionOf(*target),
        std::max(Aim{}.reach,
                 std::trunc(0.8f * static_cast<float>(rangeAgainst(turn.world, *unit.type, *target))))};
}

// Plans the detours of one run. A field takes time by the size of the map, so only a few are made in each.
class Planner {
  public:
    explicit Planner(Turn& t) : turn(t) {}

    void plan(const Unit& unit) {
        constexpr float leastWay = 320;
        if (!movesOnGround(unit) || movedAside(unit) || detours.resting.contains(unit.id) ||
            !hasOnly(unit, sim::isMarch))
            return;
        const Point from = positionOf(unit);
        const std::optional<Aim> aim = aimOf(turn, unit);
        // The way is counted to the edge of the reach. With a reach of 128, a goal nearer than 448
        // gets no detour.
        if (!aim || distance(from, aim->goal) - aim->reach < leastWay || yardExit(turn, unit)) return;
        const DetourField* const field = fieldFor(*unit.type, *aim);
        const std::vector<Point> corners =
            field ? field->waypoints(from, aim->goal, aim->reach) : std::vector<Point>();
        if (corners.empty()) return;

        for (const Point& corner : corners)
            turn.move(unit.id, corner, &corner == corners.data() ? Queue::Replace : Queue::Append);
        // The last order is read from the unit once more, so the moves given above must not have
        // changed its list yet.
        repeatLastOrder(turn, unit, Queue::Append);
        // A unit that gets a second plan during its detour keeps the first start, so new waypoints
        // do not prolong the three minutes. Its wait does start again.
        detours.detouring.try_emplace(unit.id, turn.now);
        detours.stills[unit.id].at = from;
        detours.stills[unit.id].since = turn.now;
    }

  private:
    const DetourField* fieldFor(const UnitType& type, const Aim& aim) {
        constexpr std::size_t mostFields = 4, mostSquares = 512 * 512;
        const MapSurvey& survey = *turn.brain.survey;
        if (type.index >= survey.coarseGridOfType.size() ||
            survey.coarseGridOfType[type.index] == MapSurvey::noGrid)
            return nullptr;
        const CoarseGrid& grid =
            survey.coarseGrids[static_cast<std::size_t>(survey.coarseGridOfType[type.index])];
        if (grid.area() == 0) return nullptr;
        const Square goal = grid.squareAt(aim.goal);
        const std::int32_t radius = toInt32(aim.reach) / Square::size;
        for (const Detours::Field& known : detours.fields)
            if (known.field.serves(grid, goal, radius)) return &known.field;
        // Only new fields count. The first is always allowed, and a grid of 512 by 512 squares
        // uses up the whole allowance with it, while one of 256 by 256 permits four.
        if (made == mostFields || made * grid.area() >= mostSquares) return nullptr;
        ++made;
        detours.fields.push_back({DetourField(grid, goal, radius), turn.now});
        return &detours.fields.back().field;
    }

    Turn& turn;
    Detours& detours = turn.brain.detours;
    std::size_t made = 0;
};

}  // namespace

void taskDetours(Turn& turn) {
    Detours& detours = turn.brain.detours;
    trackStills(turn);
    std::erase_if(detours.resting,
                  [&](const auto& entry) { return turn.now - entry.second >= longestDetour; });
    std::erase_if(detours.detouring,
                  [&](const auto& entry) { return watchDetour(turn, entry.first, entry.second); });
    std::erase_if(detours.fields,
                  [&](const Detours::Field& field) { return turn.now - field.madeAt >= fieldLife; });
    Planner planner(turn);
    // The records of dead units went in trackStills, which must therefore run before this loop
    // takes each unit without a test.
    for (const auto& [id, still] : detours.stills)
        if (turn.now - still.since >= stuckAfter) planner.plan(*turn.living(id));
}

}  // namespace vh::ai
