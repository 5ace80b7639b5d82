#pragma once

#include "platform/process.h"
#include "tests/soak/children.h"
#include "tests/soak/fixture.h"
#include "tests/soak/relay.h"
#include "tests/soak/report.h"

#include <list>

namespace vh::soak {

// A child process as its parent sees it.
struct Child {
    Child(ChildPlan childPlan, std::uint16_t serverPort);

    ChildPlan plan;
    Relay relay;
    platform::Process process;
    std::uint32_t game = 0, tick = 0;  // as it has last reported them
    std::string said;                  // all its other lines
    bool wasKilled = false;
    bool wasSentAway = false;  // The server keeps no seat for a player who has lost.

    void pump();
    void askToEnd();
    bool hasSaid(std::string_view text) const { return said.find(text) != std::string::npos; }

  private:
    std::string unfinishedLine;
};

// One game: three players, an AI and a watcher.
struct Table {
    Table(const std::filesystem::path& folder, int number, std::uint16_t serverPort, Fixture dealt,
          std::uint32_t seed);

    Fixture fixture;
    std::list<Child> children;  // the host, two guests and the watcher
    bool hasServerReplay = true;

    Child& child(int index) { return *std::next(children.begin(), index); }
    std::uint32_t game() const { return children.front().game; }

    // Once all have ended: every replay must load, agree with the others, and play to its checks.
    void checkReplays(const std::filesystem::path& serverReplays, Report& report) const;
};

std::string accountOf(int table, int child);

}  // namespace vh::soak
