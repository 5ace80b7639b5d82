#pragma once

#include "server/loop.h"
#include "tests/support/server/bot.h"
#include "tests/support/server/hand_runner.h"
#include "tests/support/temp_folder.h"

#include <list>

namespace vh::test {

std::shared_ptr<const srv::DataSet> demoData();
net::maps::PackagePtr demoPackage(const std::string& map);

// A whole server on the demo installation whose time and jobs move only when the test says so. Bots reach it
// over socket pairs. It keeps the server's log, and prints it if the test fails.
class Rig {
  public:
    TempFolder folder;
    srv::Options options;  // Without `adjust`: no accounts, open to the world, and keeping replays.
    HandRunner runner;
    std::optional<srv::House> house;
    srv::Time now = srv::Time(std::chrono::hours(1));
    std::list<Bot> bots;
    bool holdsJobs = false;

    explicit Rig(const std::function<void(srv::Options&)>& adjust = {});
    ~Rig();

    // Turns until the server, its jobs and the bots have nothing more to do at this moment.
    void settle();
    // Lets the time pass, with a turn whenever the server has asked for one.
    void pass(srv::Micros time);
    // Moves the clock without looking at the server's deadlines.
    void jump(srv::Micros time);

    Bot& connect(const std::string& address = "127.0.0.1");
    Bot& guest(const std::string& name, const std::string& address = "127.0.0.1");
    // Each returns a new guest that is in the room, or has been refused.
    Bot& host(const net::GameOptions& rules = {}, int seats = 4, bool watching = false);
    Bot& join(const Bot& member);
    Bot& watch(const Bot& member);
    Bot& resume(const Bot& former, U64 token);

    // Gives the host's room its map, gets everybody ready, and asks for the start.
    void askToStart(Bot& host);
    // A game whose first tick has been played, with the host first.
    std::vector<Bot*> game(int humans, int ais = 0, const net::GameOptions& rules = {});

    srv::Room& roomOf(const Bot& member) { return house->rooms.all.at(member.room.gameId); }
    const std::string& readLog();
    bool logged(std::string_view text) { return readLog().find(text) != std::string::npos; }
    // Why the server has dropped this connection; empty when it has not.
    std::string dropReason(U32 id);

  private:
    std::string log;
};

}  // namespace vh::test
