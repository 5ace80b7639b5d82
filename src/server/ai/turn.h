#pragma once

#include "server/ai/brain.h"
#include "server/ai/controller.h"
#include "sim/world/player.h"
#include "sim/world/unit.h"

#include <map>
#include <optional>
#include <span>
#include <vector>

namespace vh::ai {

using sim::Unit;

inline Point positionOf(const Unit& unit) { return {unit.x.toFloat(), unit.z.toFloat()}; }
inline bool isAirborne(const Unit& unit) {
    return unit.type->canFly && unit.flightState == sim::flight_state::airborne;
}

// What the player owns or has ordered, as the choice of the next building needs it.
struct Census {
    std::array<std::int32_t, kindCount> kinds{};
    std::array<std::int32_t, armamentCount> armaments{};
    std::int32_t levelTwoBuilders = 0;
    std::int32_t flyerHunters = 0, enemyFlyers = 0;
    bool haveSeaplaneYardMaker = false, haveSeaplaneYard = false, haveShipyard = false,
         haveYardForMaker = false;
    bool enemyHasLauncher = false;

    std::int32_t of(Kind kind) const { return kinds[static_cast<std::size_t>(kind)]; }
    std::int32_t of(Armament armament) const { return armaments[static_cast<std::size_t>(armament)]; }
    // Counts a silo that has been ordered, so that nobody else orders it too.
    void notePlanned(Armament armament) {
        if (armament == Armament::Launcher || armament == Armament::Interceptor)
            ++armaments[static_cast<std::size_t>(armament)];
    }
};

// The places of a body, one beside the other, on its way from a factory into open country.
using WayOut = std::vector<SiteBox>;

struct FactorySlot {
    const UnitType* type = nullptr;
    Point at;
    bool finished = false;
    // Both are unknown until somebody wants to build near it. A search tries hundreds of sites, and whatever
    // stands beside a known way cannot close the factory.
    std::optional<bool> hasExit = {};
    std::map<const UnitType*, std::vector<WayOut>> waysOut = {};  // by product
};

// Where nothing may be built. A classic brain leaves it empty.
struct SitePlan {
    std::vector<SiteBox> keepOut;        // Buildings, and the ground that factories need about them.
    std::vector<SiteBox> bodies;         // The footprints alone.
    std::vector<SiteBox> notedSites;     // Ordered and not yet begun; they are in the other lists too.
    std::vector<FactorySlot> factories;  // The player's own.
};

// Where others have built on their own ground. One building stands for those about it.
struct Towns {
    std::vector<Point> places;
    float nearest = std::numeric_limits<float>::max();  // to the player's own first place
};

struct SpotAnswer {
    const sim::NavGrid* grid = nullptr;
    std::int32_t bodySize = 0;
    Point wanted, from;
    std::optional<Point> spot;
};

enum class Queue : std::uint8_t {
    Replace = net::queueReplace,
    Append = net::queueAppend,
    Front = net::queueFront
};

// One tick of one brain: what it reads, how it acts, and the answers that hold until the World moves on.
class Turn {
  public:
    Turn(const sim::World& seen, Brain& own, Tick tick, const Emit& out)
        : world(seen), brain(own), temper(own.temper), now(tick), emit(out) {}

    // Returns null for a unit that is dead or gone.
    const Unit* living(UnitId id) const;
    bool isEnemy(const Unit& unit) const;
    // These list living units in the order of their ids. The brain sees through fog.
    std::span<const Unit* const> own();
    std::span<const Unit* const> enemies();
    KnownType& typeOf(const Unit& unit) { return brain.types.of(*unit.type); }

    const sim::Player& player() const;
    float wind() const;
    Point mapSize() const;

    void move(UnitId unit, Point to, Queue queue = Queue::Replace);
    void patrol(UnitId unit, Point to, Queue queue = Queue::Replace);
    void attack(UnitId unit, UnitId target, Queue queue = Queue::Replace);
    void build(UnitId unit, const UnitType& type, Point site, Queue queue = Queue::Replace);
    // The target is a feature, or the wreck of a unit as minus its id.
    void reclaim(UnitId unit, std::int32_t target, Queue queue = Queue::Replace);
    void train(UnitId unit, std::string_view name);
    void stop(UnitId unit);
    void selfDestruct(UnitId unit);
    void activate(UnitId unit, bool on);
    void setFireOrder(UnitId unit, std::uint8_t order);  // one of sim::fire_order
    bool hasCommanded(UnitId unit) const;

    const sim::World& world;
    Brain& brain;
    const Temper& temper;
    const Tick now;

    // Each of these is filled by the first task that needs it.
    std::optional<Census> census;
    std::optional<SitePlan> sitePlan;
    std::optional<std::vector<Point>> homesOfOthers;
    std::optional<Towns> townsOfOthers;
    std::optional<std::vector<const Unit*>> raiders;
    std::map<UnitId, std::optional<Point>> yardExits;
    std::vector<SpotAnswer> spotAnswers;

  private:
    void send(net::Cmd type, UnitId unit, Point at, std::int32_t param, Queue queue,
              std::string_view name = {});
    void listUnits();

    const Emit& emit;
    bool listed = false;
    std::vector<const Unit*> ownUnits, enemyUnits;
    std::vector<UnitId> commanded;
};

}  // namespace vh::ai
