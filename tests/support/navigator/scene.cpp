/*
 * Runs a flat world with a navigator for the scenes and gathers what goes wrong. Changes go
 * through change, which applies them to the main world and to its twins alike, so that step can
 * demand equal digests after each tick. step also checks the rules that hold in any scene, such as
 * no jumps and no shared cells. Scenes add their own figures with atMost and atLeast, and faults
 * finally lists the figures out of bounds and the rules broken.
 */
#include "tests/support/navigator/scene.h"

#include "sim/commands/commands.h"
#include "sim/membership/consistency.h"
#include "sim/navigator/navigator.h"
#include "sim/navigator/steering/step.h"
#include "sim/orders/pathfinding_mode.h"
#include "sim/planes/blocking.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/types/type_registry.h"
#include "sim/units/units.h"
#include "sim/world/navigator/navigator_state.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <memory>
#include <numeric>

namespace vh::test {

using namespace sim;
using nav::at;

namespace {

constexpr std::int64_t noLimit = std::numeric_limits<std::int64_t>::max();
constexpr std::int32_t cellSize = 16;

// The whole digest takes longer than a tick, so it is made only once a second.
std::uint64_t digestOf(const World& world) {
    // Main world and twins tick together, so both sides of a comparison take the same branch.
    return world.clock.tick % 30 == 0 ? world.stateHash() : world.posDigest() ^ nav::digest(*world.navigator);
}

CellRect rectOf(const nav::Box& box) { return {box.minX, box.minZ, box.width(), box.height()}; }

// Sorts indices rather than counts, so that each reason keeps its name. The sort is stable: equal
// counts stay in the order of the reasons, and the text does not vary between runs.
std::string listReasons(const std::vector<std::int64_t>& counts) {
    std::vector<std::size_t> order(counts.size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    std::ranges::stable_sort(order, std::greater(), [&](std::size_t why) { return counts[why]; });
    std::string text;
    for (const std::size_t why : order)
        if (counts[why] > 0)
            text += std::string(nav::whyName(static_cast<nav::Why>(why))) + ' ' +
                    std::to_string(counts[why]) + ' ';
    return text;
}

}  // namespace

std::string Figure::text() const {
    // An upper bound of noLimit marks a figure made by atLeast, so only the bound that matters is
    // printed.
    return what + ": " + std::to_string(value) +
           (most == noLimit ? ", at least " + std::to_string(least) : ", at most " + std::to_string(most));
}

NavScene::NavScene(const nav::Tuning& tuning, int armyDivisor)
    : FlatWorld(2, side), divisor(armyDivisor), reasons(nav::whyCount) {
    // Twins choose their own number of workers in addTwin, so a comparison of digests also shows
    // whether that number changes the outcome.
    world.runtime.wantedWorkers = 0;
    setPathfindingMode(world, PathfindingMode::Rirozo);
    nav::create(world, tuning);
}

UnitType& NavScene::mover(const std::string& name, int size, float speed) {
    UnitType& made = type(name);
    made.footprintX = made.footprintZ = size;
    made.maxVelocity = Fixed::fromFloat(speed);
    // A turn of 420 a tick, with 65536 to the circle, takes about 156 ticks for a whole turn.
    made.turnRate = 420;
    return made;
}

UnitType& NavScene::structure(int sizeX, int sizeZ) {
    // The name comes from the size, so two calls with the same size ask for the same type.
    UnitType& made = type("structure" + std::to_string(sizeX) + 'x' + std::to_string(sizeZ));
    made.footprintX = sizeX;
    made.footprintZ = sizeZ;
    made.maxVelocity = Fixed();
    made.canMove = made.mobile = false;
    return made;
}

void NavScene::close(const nav::Box& cells) {
    change([&](World& each) { blockCells(each, rectOf(cells), true); });
}

void NavScene::open(const nav::Box& cells) {
    change([&](World& each) { blockCells(each, rectOf(cells), false); });
}

// Closes the strip over the full height of the map and then opens the gaps. Both ends of a gap
// belong to it: {10, 13} opens four rows.
void NavScene::wall(int firstX, int lastX, const std::vector<std::pair<int, int>>& gaps) {
    close({firstX, 0, lastX, side - 1});
    for (const auto& [first, last] : gaps) open({firstX, first, lastX, last});
}

std::int32_t NavScene::place(const UnitType& what, Cell corner, int owner) {
    const float x = centreOf(corner.x, what.footprintX).toFloat();
    const float z = centreOf(corner.z, what.footprintZ).toFloat();
    std::int32_t id = 0;
    // Each world spawns its own unit and overwrites the id. As the worlds are in the same state,
    // the ids agree.
    change([&](World& each) { id = units::spawn(each, &what, x, z, 0.0f, owner, true); });
    return id;
}

// Fills row by row. With 5 columns, unit 7 goes to column 2 of row 1, so 6 cells right of the
// corner and 3 below. Bodies more than three cells wide would overlap.
Army NavScene::addArmy(const UnitType& what, int number, int columns, Cell corner, int owner) {
    constexpr int apart = 3;
    Army army;
    for (int i = 0; i < number; ++i)
        army.push_back(
            place(what, {corner.x + apart * (i % columns), corner.z + apart * (i / columns)}, owner));
    return army;
}

void NavScene::kill(std::int32_t id) {
    change([&](World& each) { each.unit(id)->health = Fixed(); });
}

void NavScene::send(const Army& army, Cell goal, net::Cmd verb, std::uint8_t queueing) {
    // A new entry also drops the spread of the last order, which watchMembers then measures
    // afresh.
    for (const std::int32_t id : army) sent[id] = {goal};
    // The goal is the low corner of its cell, so {128, 128} becomes 2048, 2048. arrived computes
    // it the same way.
    const auto x = static_cast<float>(goal.x * cellSize), z = static_cast<float>(goal.z * cellSize);
    command(army, {.type = verb, .x = x, .z = z, .flags = queueing, .order = nullptr},
            verb == net::Cmd::Move ? net::OrderShape::Formation : net::OrderShape::Spread);
}

void NavScene::attack(const Army& army, std::int32_t target) {
    command(army, {.type = net::Cmd::Attack, .param = target, .order = nullptr}, net::OrderShape::Exact);
}

// The army must not be empty, and its first unit decides the player for the whole order.
void NavScene::command(const Army& army, net::Command single, net::OrderShape shape) {
    static const TypeRegistry noTypes;
    single.player = static_cast<std::uint8_t>(unit(army.front()).owner);
    // Built once, outside change, so that all worlds receive the same order number.
    const auto order = std::make_shared<net::SelectionOrder>(net::SelectionOrder{
        .number = ++orderNumber, .templateCommand = single, .shape = shape, .members = army});
    change([&](World& each) {
        applyCommand(each, noTypes, {.type = net::Cmd::Selection, .player = single.player, .order = order});
    });
}

// A change made to the main world alone would make the twins' digests differ from then on.
void NavScene::change(const std::function<void(World&)>& apply) {
    apply(world);
    for (World& twin : twins) apply(twin);
}

// The twin starts from the main world's present state, either as a plain copy or by way of a
// keyframe. The second shows whether a keyframe carries what the later ticks depend on.
World& NavScene::addTwin(int workers, bool throughKeyframe) {
    World& twin = twins.emplace_back();
    if (throughKeyframe) twin.restoreFrom(*world.keyframe());
    else twin = world;
    // Set last, so that taking over the state cannot undo it.
    twin.runtime.wantedWorkers = workers;
    return twin;
}

void NavScene::step() {
    // Keeps the positions from before the tick, for checkSteps and expectRest. The size is taken
    // before the tick too, so a unit born during it may have no entry yet.
    positions.resize(at(world.roster.nextUnitId));
    for (const Unit& each : world.roster.units) positions[at(each.id)] = {each.x, each.z};
    change([](World& each) { each.tick(); });

    watchMembers();
    checkSteps();
    // The costlier checks run only at intervals, so the tick they report can be later than the one
    // in which the rule was first broken.
    if (now() % 10 == 0) checkBodies();
    if (now() % 100 == 0)
        if (const std::string fault = nav::firstInconsistency(world); !fault.empty()) noteFault(fault, 0);
    const std::uint64_t digest = twins.empty() ? 0 : digestOf(world);
    for (std::size_t i = 0; i < twins.size(); ++i)
        if (digestOf(twins[i]) != digest) noteFault("twin " + std::to_string(i) + " has another digest", 0);
    for (const auto& watch : afterTick) watch();
}

// Asks isOver before each step, also before the first, but no longer once lastTick is reached. A
// return value of lastTick therefore does not tell whether the condition was met.
std::int32_t NavScene::runUntil(std::int32_t lastTick, const std::function<bool()>& isOver) {
    while (now() < lastTick && !(isOver && isOver())) step();
    return now();
}

// Returns at once if no living unit has an order, for instance when a command was refused.
std::int32_t NavScene::runUntilIdle(std::int32_t lastTick) {
    return runUntil(lastTick, [&] {
        return std::ranges::all_of(world.roster.units,
                                   [](const Unit& u) { return !u.alive() || u.orders.empty(); });
    });
}

// Gives the low corner of the footprint, not the cell under the unit's centre.
Cell NavScene::cellOf(std::int32_t id) const {
    const CellRect body = footprintOf(unit(id));
    return {body.x, body.z};
}

int NavScene::count(const Army& army, const std::function<bool(const Unit&)>& holds) const {
    return static_cast<int>(std::ranges::count_if(army, [&](std::int32_t id) { return holds(unit(id)); }));
}

// Counts units without orders whose centre is near enough to their last goal. With a spread of 200
// and a factor of 1.25, 250 units are near enough. Each unit must have been sent somewhere before,
// as sent.at throws for others; attack makes no entry.
int NavScene::arrived(const Army& army, double spreads) const {
    constexpr std::int64_t loneSpread = 2 * cellSize;  // A unit that goes alone has no layout.
    return count(army, [&](const Unit& each) {
        const auto& [goal, spread] = sent.at(each.id);
        const double distance = std::hypot(each.x.toFloat() - static_cast<float>(goal.x * cellSize),
                                           each.z.toFloat() - static_cast<float>(goal.z * cellSize));
        return each.orders.empty() && distance <= spreads * static_cast<double>(std::max(spread, loneSpread));
    });
}

std::string NavScene::reasonsNow() const {
    std::vector<std::int64_t> counts(nav::whyCount);
    for (const nav::Member& member : world.navigator->core.members)
        ++counts[static_cast<std::size_t>(member.why)];
    return listReasons(counts);
}

std::string NavScene::reasonsSoFar() const { return listReasons(reasons); }

void NavScene::atMost(const std::string& what, std::int64_t value, std::int64_t most) {
    figures.push_back({what, value, -noLimit, most});
}

void NavScene::atLeast(const std::string& what, std::int64_t value, std::int64_t least) {
    figures.push_back({what, value, least, noLimit});
}

void NavScene::expectArrived(const Army& army) { atLeast("arrived", arrived(army), std::ssize(army)); }

// Lets 600 more ticks pass, so that stragglers can stop and the navigator can drop its records.
void NavScene::expectRest() {
    runUntil(now() + 600);
    const nav::Navigator& nav = *world.navigator;
    const auto moves = [&](const Unit& each) {
        // Compares with the position before the last tick as well, which finds units that are
        // shifted while their speed is zero.
        return each.alive() && (each.speed != Fixed() || positions[at(each.id)] != std::pair{each.x, each.z});
    };
    atMost("still moving", std::ranges::count_if(world.roster.units, moves), 0);
    // Sizes are never negative, so the sum is zero only if each of these tables is empty.
    const std::size_t left = nav.core.members.size() + nav.core.groups.size() + nav.core.points.byKey.size() +
                             nav.routes.fields.size() + nav.arrival.cellClaims.size() +
                             nav.steering.reservations.size();
    atMost("records left", static_cast<std::int64_t>(left), 0);
}

std::vector<std::string> NavScene::faults() const {
    std::vector<std::string> lines;
    for (const Figure& figure : figures)
        if (!figure.holds()) lines.push_back(figure.text());
    for (const auto& [kind, first] : brokenRules) lines.push_back(kind + first);
    return lines;
}

// Keeps the first case of each kind, so a rule broken in a thousand ticks gives one line, such as
// "a unit jumps, first at tick 812 with unit 7". The kind is the key and so should not contain the
// unit.
void NavScene::noteFault(const std::string& kind, std::int32_t id) {
    brokenRules.try_emplace(kind, ", first at tick " + std::to_string(now()) +
                                      (id != 0 ? " with unit " + std::to_string(id) : ""));
}

void NavScene::watchMembers() {
    const nav::Core& core = world.navigator->core;
    for (const nav::Member& member : core.members) {
        // Adds one for each member and tick, so long waits weigh more than short ones.
        ++reasons[static_cast<std::size_t>(member.why)];
        if (const auto found = sent.find(member.unit); found != sent.end())
            found->second.spread = std::max(found->second.spread, core.points[member.point].spread);
    }
}

void NavScene::checkSteps() {
    constexpr std::int64_t longestStep = 8;
    for (const Unit& each : world.roster.units) {
        // Skips units born in this tick, which have no earlier position, and swapped units, which
        // may change places in one go.
        if (at(each.id) >= positions.size() || nav::swapTick(world, each.id) == world.clock.tick) continue;
        const auto [x, z] = positions[at(each.id)];
        // Eight units are half a cell, compared as squares: 64 passes and more is a jump.
        if (distanceSq(x, z, each.x, each.z) > longestStep * longestStep) noteFault("a unit jumps", each.id);
    }
}

void NavScene::checkBodies() {
    std::vector<bool> taken(at(side * side));
    for (const Unit& each : world.roster.units) {
        if (!isBody(each) || isStructure(*each.type) || each.underConstruction) continue;
        eachCell(footprintOf(each), side, side, [&](std::size_t cell) {
            // Tested before the cell is marked, so the fault names the unit that comes later in
            // the roster, not the one that it overlaps.
            if (taken[cell]) noteFault("two units share a cell", each.id);
            if (world.terrain.blockOverlay[cell]) noteFault("a unit stands on a closed cell", each.id);
            taken[cell] = true;
        });
    }
}

}  // namespace vh::test
