#pragma once

#include "net/wire/room.h"
#include "server/ai/dice.h"
#include "server/ai/map_survey.h"
#include "server/ai/type_table.h"

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string_view>
#include <vector>

// All that a computer player remembers from tick to tick, by the task that writes it. Units are named by
// their ids. Maps are ordered, so that a seed gives one match.
namespace vh::ai {

using UnitId = std::int32_t;
using Tick = std::uint32_t;

// What a difficulty means.
struct Temper {
    std::string_view level = "medium";  // The word by which the plans of a profile name it.
    bool aggressive = true;             // It strikes; otherwise it only defends.
    bool smart = true;                  // Otherwise it plays as the opponent of the classic game.
    bool wary = true;  // It meets raids with towers and army; a beginner's opponent does not.
    bool buildNukes = false, buildLongGuns = false, buildAntiNukes = false;
    bool campaign = false;
};
Temper temperOf(net::AiLevel difficulty);

// The player's finished units, as of the last count.
struct Base {
    std::optional<Point> centre;
    std::int32_t builderCount = 0;  // Constructors and factories.
    Tick countedAt = 0;
};

struct CommanderWatch {
    UnitId id = 0;
    std::int32_t lastHealth = -1;
    Tick searchAt = 0;
    Tick alarmUntil = 0;  // It builds nothing for a while after it has been hit.
    Tick shipyardRetryAt = 0;
    std::uint8_t shipyardFailures = 0;
};

// Buildings are scattered over the points of a lattice, which leaves lanes between them. It counts cells.
struct Lattice {
    std::int32_t pitchX = 8, pitchZ = 8, offsetX = 0, offsetZ = 0;
};

struct Builders {
    struct Issued {
        const UnitType* type = nullptr;
        Point site;
    };
    struct AvoidedSite {
        Point site;
        Tick until = 0;
        Tick pause = 0;  // How long it was avoided after the last builder's death.
    };

    std::map<UnitId, Issued> issued;      // The last build command of each builder.
    std::vector<AvoidedSite> avoidSites;  // Where a building never began, or its builder died.
    std::map<UnitId, Tick> restUntil;
    float classicRadius = 0;  // A classic brain searches ever wider, whatever it builds.
    Lattice landLattice, waterLattice;
};

using Squad = std::vector<UnitId>;  // In the order of joining.

// An army on land or at sea. Recruits follow the strikers, and join them once they are near.
struct Force {
    std::int64_t spread;  // The square of the strikers' radius may grow by so much for each of them.
    Squad strikers = {}, recruits = {};
    bool striking = false;
};

struct Squads {
    Squad buildings, towers, builders, flyers;
    Force land{20000}, sea{50000};
    std::vector<bool> enlisted;  // By id: a unit joins at most once.
};

struct Army {
    struct SpotFail {
        Tick retryAt = 0;
        Point wanted;
        bool sentAnyway = false;
    };

    std::map<UnitId, Tick> marchTick;  // When each unit was last sent somewhere.
    std::map<UnitId, UnitId> strikeTargetOf;
    std::map<UnitId, UnitId> defenders;  // With the intruder that each was sent against.
    std::map<UnitId, SpotFail> spotFails;
    std::map<UnitId, Tick> yardWaits;  // When a unit was last sent out of a yard.
    Tick atWarUntil = 0;               // Whoever only defends fires first no longer than that.
};

struct Detours {
    // Since when a unit has stood in one place with one aim.
    struct Still {
        Point at, goal;
        UnitId target = 0;
        Tick since = 0;
    };
    struct Field {
        DetourField field;
        Tick madeAt = 0;
    };

    std::map<UnitId, Still> stills;
    std::map<UnitId, Tick> detouring, resting;  // Since when.
    std::vector<Field> fields;
};

// The tick at which each task runs next. All of them run in the brain's first.
struct Schedule {
    Tick economy = 0, landStrike = 0, landFollow = 0, builders = 0, seaStrike = 0, seaFollow = 0, air = 0;
    std::int32_t untilReview = 30;
    // Brains that are made together begin a few ticks apart, so that their dear ticks do not fall together.
    std::int32_t untilFirst = 0;
    bool begun = false;
};

// When the player's team last had something to do, and how many hits it had given and taken by then.
struct LastAction {
    Tick at = 0;
    std::int32_t hits = 0;
};

struct Brain {
    Brain(int seat, std::uint32_t seed, const sim::TypeRegistry& unitTypes, Temper itsTemper)
        : player(seat),
          temper(itsTemper),
          dice(seed, seat),
          registry(unitTypes),
          types(unitTypes),
          schedule{.untilFirst = 3 * seat} {}

    int player;
    Temper temper;
    Dice dice;
    const sim::TypeRegistry& registry;
    std::shared_ptr<const MapSurvey> survey;

    TypeTable types;
    std::map<int, Point> homes;  // Where everybody began, by seat.
    Base base;
    CommanderWatch commander;
    Builders builders;
    Squads squads;
    Army army;
    Detours detours;
    Schedule schedule;
    std::uint32_t nextOrder = 1;  // Orders for many units are numbered.
    LastAction lastAction;
};

}  // namespace vh::ai
