#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <vector>

namespace vh::srv {

// Compares the players' state hashes with the referee's. Players are known by the ids of their connections.
class HashJudge {
  public:
    struct Verdict {
        std::uint32_t tick = 0;
        std::vector<std::uint32_t> desynced;  // Each player is named once in a game.
        // Several players, all of them, agree against the referee. Nobody is judged from then on.
        bool refereeSuspect = false;
    };

    void noteReferee(std::uint32_t tick, std::uint64_t hash);

    // A tick is judged once all `present` players have reported it. One that some player never reports is
    // judged among the others when it grows too old, so that silence cannot switch the judge off.
    std::optional<Verdict> report(std::uint32_t tick, std::uint32_t player, std::uint64_t hash,
                                  std::span<const std::uint32_t> present);

  private:
    using Reports = std::map<std::uint32_t, std::uint64_t>;  // by player

    std::map<std::uint32_t, std::uint64_t> referee;  // by tick
    std::map<std::uint32_t, Reports> open;           // by tick
    std::set<std::uint32_t> named;
    bool suspect = false;

    std::optional<Verdict> judge(std::uint32_t tick, std::span<const std::uint32_t> present);
};

}  // namespace vh::srv
