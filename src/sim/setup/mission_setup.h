#pragma once

#include "sim/setup/schemas.h"

#include <array>
#include <optional>
#include <string>
#include <vector>

// A campaign mission is a map whose text file also places the units of both sides, gives them orders and says
// how it is won. It is named by the stem of that file and a difficulty from 0 to 2: "Low Water.ota:1". Both
// the extension and the difficulty may be left out.
namespace vh::sim {

class TypeRegistry;
class World;

std::string vhMissionStem(const std::string& name);
bool isVhMission(const hpi::Vfs& data, const std::string& name);
std::string missionMapPath(const std::string& name);

// What the server and the client need to know of a mission besides its World.
struct MissionSetup {
    std::vector<std::int32_t> aiSeats;
    std::array<int, 2> sides{};  // By player.
    std::string aiProfile;
    bool noLineOfSight = false, noMapping = false;
    std::int32_t difficulty = 1;
};

// Makes a fresh World that of the mission before its first tick, the same on every peer. Returns nothing, and
// leaves the World alone, when the data has no such mission. Throws as setupMatch does.
std::optional<MissionSetup> setupMission(World& world, const TypeRegistry& registry, const hpi::Vfs& data,
                                         const std::string& name);

}  // namespace vh::sim
