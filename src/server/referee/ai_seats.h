#pragma once

#include "server/ai/controller.h"
#include "server/ai/profile_script.h"

#include <vector>

namespace vh::srv {

// The computer players of one match, and what all of them share.
class AiSeats {
  public:
    enum class Match { Ordinary, Mission };

    // The World and the types must outlive this.
    AiSeats(const sim::World& played, const sim::TypeRegistry& unitTypes, ai::ClassicProfileScript script,
            Match kind);

    void add(int seat, net::AiLevel level, std::uint32_t seed);

    // Appends what the players command in this tick. What a replay could not hold is left out.
    void command(std::uint32_t tick, std::vector<net::Command>& commands);

  private:
    const sim::World& world;
    const sim::TypeRegistry& types;
    ai::ClassicProfileScript profile;
    Match match;
    std::shared_ptr<const ai::MapSurvey> survey;  // Made for the first player.
    std::vector<ai::Controller> players;
};

}  // namespace vh::srv
