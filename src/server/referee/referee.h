#pragma once

#include "net/wire/room.h"
#include "platform/alloc_count.h"
#include "server/referee/data_set.h"
#include "server/referee/tick.h"

#include <array>
#include <memory>
#include <stdexcept>
#include <string>

namespace vh::sim {
class World;
}

namespace vh::srv {

// All that a referee is built from. It shares its files, so that it outlives the room if it has to.
struct MatchPlan {
    std::uint32_t gameId = 0;
    std::shared_ptr<const DataSet> installation;
    std::shared_ptr<const hpi::FileMap> modFiles, mapFiles;  // of the room's packages; either may be null
    std::string map;                                         // as the room calls it
    std::string mapPath;                                     // as the map package calls it
    std::string mission;
    net::GameOptions options;
    std::array<net::SlotInfo, net::seatCount> seats;
    std::uint32_t seed = 0;
    // Counts and limits what the match takes, until the last of it is freed.
    std::shared_ptr<platform::AllocCount> memory = std::make_shared<platform::AllocCount>();
    ThreadShare share;
};

// The start fails for a reason that the host can understand and mend.
struct StartRefused : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// The start fails because the server's data lacks what the room wants to play.
struct NotInData : std::runtime_error {
    NotInData(const char* kindOfThing, const std::string& name) : runtime_error(name), kind(kindOfThing) {}
    const char* kind;  // "map" or "mission"
};

// The server's own copy of a match, and its computer players. It knows no connection and no clock, and one
// thread at a time may use it.
class Referee {
  public:
    // This takes up to seconds. Throws StartRefused or NotInData.
    explicit Referee(const MatchPlan& plan);
    ~Referee();

    std::uint64_t dataHash() const;
    std::uint64_t mapDigest() const;
    Standing standing() const;
    const sim::World& world() const;

    // Adds the computer players' commands, makes the tick's bundle, and plays it. A seat gets its computer
    // player in the tick whose events say that one took it over.
    TickResult play(TickInput input);

  private:
    struct Match;
    std::shared_ptr<platform::AllocCount> memory;  // of the set-up and of all ticks
    std::unique_ptr<Match> match;
};

}  // namespace vh::srv
