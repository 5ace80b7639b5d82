#pragma once

#include "net/wire/command.h"
#include "sim/world/navigator/basics.h"
#include "tests/support/flat_world.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <string>
#include <utility>
#include <vector>

namespace vh::test {

using Army = std::vector<std::int32_t>;  // Unit ids, ascending.

// A figure of a scene, and the range in which it has to lie.
struct Figure {
    std::string what;
    std::int64_t value = 0, least = 0, most = 0;

    bool holds() const { return value >= least && value <= most; }
    std::string text() const;
};

// A match with the group navigator on level ground of 256 x 256 cells, which checks itself while it runs: no
// body on another or on a closed cell, and nobody faster than eight map units a tick.
//
//     scene.close({126, 0, 129, 255});
//     const Army tanks = scene.addArmy(scene.tank(), 100, 10, {60, 113});
//     scene.send(tanks, {200, 128});
//     scene.atMost("ticks", scene.runUntilIdle(9000), 7000);
//     scene.expectArrived(tanks);
//     scene.expectRest();
class NavScene : public FlatWorld {
  public:
    static constexpr std::int32_t side = 256;

    // With a divisor, the largest armies shrink by it.
    explicit NavScene(const sim::nav::Tuning& tuning = {}, int divisor = 1);

    int share(int count) const { return count / divisor; }
    std::int32_t now() const { return static_cast<std::int32_t>(world.clock.tick); }

    // Building it. The bounds of a box belong to it.
    sim::UnitType& mover(const std::string& name, int size, float speed);
    sim::UnitType& tank() { return mover("tank", 2, 1.5f); }
    sim::UnitType& structure(int sizeX, int sizeZ);
    void close(const sim::nav::Box& cells);
    void open(const sim::nav::Box& cells);
    // Closes the columns from top to bottom, but for gaps that are given by their first and last row.
    void wall(int firstX, int lastX, const std::vector<std::pair<int, int>>& gaps);
    // Both take the low corner of the first footprint. An army stands in rows, three cells apart.
    std::int32_t place(const sim::UnitType& type, sim::Cell corner, int owner = 0);
    Army addArmy(const sim::UnitType& type, int count, int columns, sim::Cell corner, int owner = 0);
    void kill(std::int32_t id);

    // One selection order, as a click makes it.
    void send(const Army& army, sim::Cell goal, net::Cmd verb = net::Cmd::Move,
              std::uint8_t queueing = net::queueReplace);
    void attack(const Army& army, std::int32_t target);
    void command(const Army& army, net::Command single, net::OrderShape shape);

    // A twin is a copy of the World as it is now. It gets every later change and tick, and must keep the same
    // digest. So change a scene that is under way only through the functions above, or through this one.
    void change(const std::function<void(sim::World&)>& apply);
    sim::World& addTwin(int workers, bool throughKeyframe = false);

    // Running it. The last two return the tick at which they stopped.
    void step();
    std::int32_t runUntil(std::int32_t lastTick, const std::function<bool()>& isOver = nullptr);
    std::int32_t runUntilIdle(std::int32_t lastTick);
    std::vector<std::function<void()>> afterTick;

    // Looking at it.
    const sim::Unit& unit(std::int32_t id) const { return *world.unit(id); }
    sim::Cell cellOf(std::int32_t id) const;
    int count(const Army& army, const std::function<bool(const sim::Unit&)>& holds) const;
    // Counts the units without an order that stand within so many spreads of where they were last sent. A
    // spread is the radius that their crowd fills, as the navigator laid it out.
    int arrived(const Army& army, double spreads = 2) const;
    // Returns what the members did, most frequent first: in this tick, and summed over all ticks.
    std::string reasonsNow() const;
    std::string reasonsSoFar() const;

    // Judging it.
    void atMost(const std::string& what, std::int64_t value, std::int64_t most);
    void atLeast(const std::string& what, std::int64_t value, std::int64_t least);
    void expectArrived(const Army& army);
    // Runs 600 ticks on. Then nobody may move, and the navigator may hold nothing of the orders.
    void expectRest();
    // Returns a line for every figure that is out of its range and for every kind of broken rule.
    std::vector<std::string> faults() const;
    std::vector<Figure> figures;

  private:
    struct Sent {
        sim::Cell goal;
        std::int64_t spread = 0;
    };

    void noteFault(const std::string& kind, std::int32_t id);
    void watchMembers();
    void checkSteps();
    void checkBodies();

    int divisor;
    std::uint32_t orderNumber = 0;
    std::deque<sim::World> twins;
    std::map<std::int32_t, Sent> sent;
    std::vector<std::pair<sim::Fixed, sim::Fixed>> positions;  // By unit id, before the tick.
    std::vector<std::int64_t> reasons;
    std::map<std::string, std::string> brokenRules;  // The first case of each kind.
};

}  // namespace vh::test
