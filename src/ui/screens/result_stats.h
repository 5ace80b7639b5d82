#pragma once

#include <string>
#include <vector>

namespace vh {

// How a game ended, as the result screen shows it.
struct ResultStats {
    struct Player {
        std::string name;
        int colour = 0;
        int score = 0;
        int kills = 0, losses = 0;
        int energyProduced = 0, metalProduced = 0;
        int energyExcess = 0, metalExcess = 0;  // lost to full storage
    };

    std::vector<Player> players;
    std::string outcomeLine;  // such as who won; may be empty
    std::string headline;     // replaces "Victory" or "Defeat" unless it is empty
};

enum class ResultChoice { Title, Retry, NextMission, NewGame, GameSelect };

}  // namespace vh
