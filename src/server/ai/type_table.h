#pragma once

#include "server/ai/profile_words.h"
#include "sim/types/type_registry.h"

#include <cstdint>
#include <limits>
#include <map>
#include <string_view>
#include <vector>

// What a brain knows and thinks of each unit type.
namespace vh::ai {

using sim::UnitType;

enum class Kind : std::uint8_t { Extractor, MetalMaker, Energy, Factory, Constructor, Other };
constexpr std::size_t kindCount = 6;

// What the first weapon makes of a unit.
enum class Armament : std::uint8_t { Ordinary, Launcher, Interceptor, LongGun, CostlyLongGun };
constexpr std::size_t armamentCount = 5;

// What follows from the unit files, and so holds for a whole match.
struct TypeFacts {
    bool builds = false;  // A builder whose menu names anything at all.
    bool buildsFlyers = false;
    bool buildsForLand = false;
    bool seaplaneYard = false;
    bool makesSeaplaneYard = false;       // A constructor that can build such a yard.
    bool yardMakesSeaplaneMaker = false;  // A shipyard that can build such a constructor.
    bool level2Builder = false;
    bool firesOnlyAtFlyers = false;
    Armament armament = Armament::Ordinary;
};

// How much a type is worth, 0 to 100, to a player who lacks nothing, who lacks metal and who lacks energy.
struct Worth {
    std::int32_t base = 0, metal = 0, energy = 0;
};

// How the search for sites of a type has gone.
struct SiteMemory {
    static constexpr std::uint32_t never = std::numeric_limits<std::uint32_t>::max();

    std::uint32_t noSiteUntil = 0;   // Nobody chooses the type before this tick.
    std::uint32_t tooFarUntil = 0;   // The commander, who stays near the base, does not before this one.
    float radius = 0;                // Where the next search begins.
    std::uint8_t failuresAtSea = 0;  // In a row.
};

struct KnownType {
    const UnitType* type = nullptr;
    std::vector<KnownType*> menu;  // Without the names that no type has.
    TypeFacts facts;
    Taste taste;
    Worth worth;
    SiteMemory sites;
    std::int32_t finished = 0;  // How many the player owned at the last count.
};

// Menus point into the table, so it stays where it is.
class TypeTable {
  public:
    explicit TypeTable(const sim::TypeRegistry& registry);
    TypeTable(const TypeTable&) = delete;
    TypeTable& operator=(const TypeTable&) = delete;

    // A type that the registry does not list gets a record too, but is never chosen or counted.
    KnownType& of(const UnitType& type);
    // Finds a type by its name in any letter case. Returns null for an unknown name.
    const KnownType* find(std::string_view name) const;
    auto begin() { return listed.begin(); }
    auto end() { return listed.end(); }

    // Applies the lines of a profile that are meant for this level, then those in the types' own files.
    void useProfile(std::string_view text, std::string_view level);

  private:
    void readMenu(KnownType& known);

    const sim::TypeRegistry& registry;
    std::vector<KnownType> listed;  // In name order, which is that of UnitType::index.
    std::map<const UnitType*, KnownType> strangers;
};

inline bool isMobile(const UnitType& type) { return type.maxVelocity > sim::Fixed(); }
inline bool isWaterBound(const UnitType& type) { return type.minWaterDepth > 0; }
inline bool isFactory(const KnownType& known) { return known.facts.builds && !isMobile(*known.type); }
// An unarmed land unit that builds nothing is never moved.
inline bool standsIdle(const KnownType& known) {
    const UnitType& type = *known.type;
    return isMobile(type) && type.weapons.empty() && !known.facts.builds && !type.canFly &&
           !isWaterBound(type);
}
// Returns the side of the square, in cells, that a body takes on its navigation grid.
inline std::int32_t bodySize(const UnitType& type) {
    return std::clamp(std::max(type.footprintX, type.footprintZ), 1, 15);
}
bool needsVent(const UnitType& type);
// Returns how far the type hits what stands on the ground.
std::int32_t groundRange(const UnitType& type);

// Returns what the type costs, with its energy turned into metal.
inline float buildCost(const UnitType& type) { return type.buildCostEnergy / 60 + type.buildCostMetal; }
// Returns the energy that the type makes at this wind speed, less what it uses.
float energyOutput(const UnitType& type, float wind);
// A wind mill counts as a source of energy only while the wind blows.
Kind kindOf(const KnownType& known, float wind);

}  // namespace vh::ai
