#pragma once

#include <string>
#include <utility>
#include <vector>

namespace vh::hpi {
class Vfs;
}

namespace vh {

// A game against computer players as the title screen prepares it. The match start makes a room of it.
struct SkirmishSetup {
    enum class Controller { Open, Player, Computer };
    static constexpr int slotCount = 10, noTeam = 5;

    struct Slot {
        Controller controller = Controller::Open;
        int side = 0;
        int colour = 0;     // 0 to 9
        int team = noTeam;  // 0 to 4 are shown as 1 to 5
        int metal = 1000, energy = 1000;
    };

    std::string mapName;         // empty while none is chosen
    bool commanderDeath = true;  // it ends the game
    bool startLocation = true;   // fixed, not random
    bool mapping = false;        // the map starts explored
    int lineOfSight = 1;
    int difficulty = 2;  // a position in `net::levelCycle`; readers clamp it
    std::vector<Slot> slots;
};

// Returns the name and path of every map, sorted as they are shown, without regard to case.
std::vector<std::pair<std::string, std::string>> skirmishMaps(const hpi::Vfs& data);

// The player against one computer on the usual map.
SkirmishSetup defaultSkirmish(const hpi::Vfs& data);

// Returns why the setup cannot be played on a map with so many seats, in words for the player, or nothing.
std::string skirmishRefusal(const SkirmishSetup& setup, int seats);

}  // namespace vh
