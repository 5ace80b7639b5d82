#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vh::tnt {

struct StartPos {
    std::int32_t number = 0;  // of the StartPos, from 1
    std::int32_t x = 0;       // cells
    std::int32_t z = 0;
    bool operator==(const StartPos&) const = default;
};

// The scenario file beside a map: what the engine reads or writes of it, and everything else well enough to
// be written back. Text is bytes; no encoding is assumed.
struct Scenario {
    std::string copyright = "Copyright by the publisher of Varnholt. All rights reserved.";
    std::string missionName;
    std::string missionDescription;
    std::string generatorRecipe;
    std::string planet;
    double tidalStrength = 0;
    std::int32_t solarStrength = 0;
    std::int32_t minWindSpeed = 0;
    std::int32_t maxWindSpeed = 2000;
    std::int32_t gravity = 112;
    std::int32_t lavaWorld = 0;
    std::int32_t killMul = 50;
    std::int32_t surfaceMetal = 3;
    std::int32_t mohoMetal = 40;
    std::int32_t humanMetal = 1000;
    std::int32_t computerMetal = 1000;
    std::int32_t humanEnergy = 1000;
    std::int32_t computerEnergy = 1000;
    std::int32_t numPlayers = 0;
    std::int32_t width = 0;  // as the file states it: 32 cells each
    std::int32_t height = 0;
    std::string useOnlyUnits;
    bool hasScenario = false;
    std::string type = "Network 1";
    std::string aiProfile = "DEFAULT";
    std::vector<StartPos> startPositions;

    // What nobody here interprets: keys by name, sections as text that is ready to be written.
    std::map<std::string, std::string> headerExtras;
    std::map<std::string, std::string> schemaExtras;
    std::string schemaSectionsText;
    std::vector<std::string> otherSpecials;  // bodies; numbered anew behind the start positions
    std::vector<std::string> extraSchemas;   // bodies of schema 1 and above

    static Scenario parse(ByteView text);
    std::string write() const;
};

}  // namespace vh::tnt
