#include "tests/soak/table.h"

#include "base/files.h"
#include "net/link/crypto.h"
#include "net/packages/cache.h"
#include "net/replays/recovery.h"
#include "net/replays/replay_file.h"
#include "platform/this_process.h"
#include "sim/setup/match_setup.h"
#include "tests/support/server/player.h"
#include "tests/support/server/rig.h"

#include <csignal>

namespace vh::soak {

namespace {

namespace fs = std::filesystem;

std::string hexOf(const net::GameOptions& rules) {
    net::Writer writer;
    net::put(writer, rules);
    return crypto::toHex(writer.payload);
}

Bytes recordOf(const net::ReplayFile& replay, std::uint32_t tick) {
    const net::Bundle bundle = replay.bundles[tick];
    net::Writer writer;
    net::putBundle(writer, tick, bundle.commands, bundle.events);
    return writer.payload;
}

// False unless the folder has exactly one replay of the game, and that loads.
bool loadFrom(const fs::path& folder, std::uint32_t game, net::ReplayFile& replay) {
    std::vector<fs::path> found;
    for (const fs::path& file : fs::directory_iterator(folder))
        if (utf8(file.filename()).starts_with("game-" + std::to_string(game) + "-")) found.push_back(file);
    return found.size() == 1 && found[0].extension() == ".vhrep" && net::loadReplayFile(found[0], replay);
}

// A game that is not what it was meant to be would pass all other checks.
void checkCharacter(const net::ReplayFile& replay, const sim::World& world, const Fixture& fixture,
                    Report& report) {
    constexpr std::size_t longEnoughForOrders = 600;
    bool aiCommanded = false, hasSelection = false;
    for (std::uint32_t tick = 0; tick < replay.bundles.size(); ++tick) {
        const net::Bundle bundle = replay.bundles[tick];
        for (const net::Command& command : bundle.commands) {
            if (command.player == seatsAtTable - 1) aiCommanded = true;
            else hasSelection |= command.type == net::Cmd::Selection;
        }
    }
    const bool hasItsOrders = aiCommanded && hasSelection == (fixture.rules.pathfindingMode != 0);
    report.check("played with an AI: " + fixture.title,
                 sim::hasScenarioOutcomes(world) == (fixture.rules.mapScenario != 0) &&
                     (hasItsOrders || replay.bundles.size() < longEnoughForOrders),
                 fixture.map);
}

// The longest replay is played, and all the others must be its beginning.
void playTogether(const std::list<net::ReplayFile>& replays, const Table& table, Report& report) {
    const Fixture& fixture = table.fixture;
    const net::ReplayFile& longest =
        *std::ranges::max_element(replays, {}, [](const auto& one) { return one.bundles.size(); });
    const srv::DataSet& data = *test::demoData();
    const hpi::Vfs files = srv::withMap(data, fixture.package ? fixture.package->files : nullptr);
    sim::MatchConfig config = longest.config;
    config.dataSet = &files;
    config.mapName = fixture.package ? fixture.package->name : fixture.map;
    sim::World world;
    sim::setupMatch(world, data.types, config);

    bool sameTicks = true, sameChecks = true;
    bool compared = false;  // The longest may be a watcher's, which has no checks of its own.
    std::ptrdiff_t losersGone = 0;
    for (std::uint32_t tick = 0; tick < longest.bundles.size(); ++tick) {
        const net::Bundle bundle = longest.bundles[tick];
        for (const net::Event& event : bundle.events)
            losersGone += event.kind == net::EventKind::Left && world.roster.players[event.player].defeated;
        test::playTick(world, data.types, bundle);
        for (const net::ReplayFile& replay : replays) {
            sameTicks &= tick >= replay.bundles.size() || recordOf(replay, tick) == recordOf(longest, tick);
            const auto check = std::ranges::find(replay.checks, tick, &net::ReplayCheck::tick);
            if (check == replay.checks.end()) continue;
            compared = true;
            sameChecks &= check->stateHash == world.stateHash() &&
                          (check->posDigest == 0 || check->posDigest == world.posDigest());
        }
    }
    report.check("always: clients and server have the same ticks", sameTicks);
    report.check("always: every replay plays to its last check", sameChecks && compared,
                 fixture.title + " " + fixture.map);
    if (const auto sentAway = std::ranges::count(table.children, true, &Child::wasSentAway))
        report.check("line cut: only a player who has lost is not let in again", sentAway <= losersGone);
    checkCharacter(longest, world, fixture, report);
}

}  // namespace

Child::Child(ChildPlan childPlan, std::uint16_t serverPort)
    : plan(std::move(childPlan)),
      relay(serverPort),
      process("/proc/" + std::to_string(platform::thisProcessId()) + "/exe",
              {"--child", plan.role, plan.account, utf8(plan.home),
               std::to_string(plan.port ? plan.port : relay.port()), plan.map, std::to_string(plan.seed),
               hexOf(plan.rules), std::to_string(platform::thisProcessId())},
              {.capture = platform::Capture::OutputAndErrors}) {}

void Child::pump() {
    relay.pump();
    unfinishedLine += process.readOutput();
    for (std::size_t end = 0; (end = unfinishedLine.find('\n')) != std::string::npos;
         unfinishedLine.erase(0, end + 1))
        if (std::sscanf(unfinishedLine.c_str(), "game %u tick %u", &game, &tick) != 2)
            said.append(unfinishedLine, 0, end + 1);
}

void Child::askToEnd() {
    if (!process.exitCode()) kill(static_cast<pid_t>(process.id()), SIGTERM);
}

std::string accountOf(int table, int child) {
    return "table" + std::to_string(table) + "seat" + std::to_string(child);
}

Table::Table(const fs::path& folder, int number, std::uint16_t serverPort, Fixture dealt, std::uint32_t seed)
    : fixture(std::move(dealt)) {
    if (fixture.package) net::maps::saveCache(folder / accountOf(number, 0) / "cache", *fixture.package);
    for (const char* const role : {"host", "guest", "guest", "watcher"}) {
        const auto index = static_cast<std::uint32_t>(children.size());
        const std::string account = accountOf(number, static_cast<int>(index));
        children.emplace_back(
            ChildPlan{role, account, folder / account, 0, fixture.map, seed + index, fixture.rules},
            serverPort);
    }
}

void Table::checkReplays(const fs::path& serverReplays, Report& report) const {
    std::list<net::ReplayFile> replays;
    for (const Child& one : children) {
        const fs::path folder = one.plan.home / "replays";
        if (one.wasKilled) net::recoverReplayParts(folder);
        net::ReplayFile& replay = replays.emplace_back();
        const bool loads = loadFrom(folder, game(), replay);
        report.check(one.wasKilled ? "client killed: its recovered replay has all that it reported"
                                   : "always: a client's replay is whole",
                     loads && replay.bundles.size() >= one.tick, one.plan.account + "\n" + one.said);
    }
    if (hasServerReplay)
        report.check("always: the server's replay loads",
                     loadFrom(serverReplays, game(), replays.emplace_back()));
    playTogether(replays, *this, report);
}

}  // namespace vh::soak
