#include "server/referee/referee.h"

#include "base/report.h"
#include "data/archives/play_data.h"
#include "platform/alloc_count.h"
#include "platform/cpus.h"
#include "server/referee/ai_seats.h"
#include "server/referee/unheeded.h"
#include "sim/commands/commands.h"
#include "sim/core/ticks.h"
#include "sim/setup/map_scenario.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/mission_setup.h"
#include "sim/setup/room_match.h"
#include "sim/world/world.h"

#include <algorithm>
#include <set>

namespace vh::srv {

namespace {

constexpr std::uint32_t ticksPerReplayCheck = 300;

std::shared_ptr<const DataSet> dataFor(const MatchPlan& plan) try {
    return plan.modFiles ? withGameMods(plan.installation, plan.modFiles) : plan.installation;
} catch (const std::exception& fault) {
    throw StartRefused(std::string("cannot load game mods: ") + fault.what());
}

sim::MatchConfig configFor(const MatchPlan& plan, const hpi::Vfs& files) {
    sim::MatchConfig config = net::matchConfigFor(plan.options, plan.seats, plan.seed, false);
    config.dataSet = &files;
    config.mapName = plan.mapFiles ? plan.mapPath : hpi::findMap(files, plan.map);
    if (config.mapName.empty()) throw NotInData("map", plan.map);
    return config;
}

// What set-up throws is meant for the player.
auto refusingFaults(auto&& setUp) try { return setUp(); } catch (const sim::ScenarioTypeMissing& fault) {
    throw StartRefused(sim::scenarioTypeMissingText(fault));
} catch (const std::exception& fault) {
    throw StartRefused(fault.what());
}

ai::ClassicProfileScript defaultProfile(const MatchPlan& plan, const hpi::Vfs& files,
                                        const std::string& name) {
    const hpi::Vfs shared = hpi::withoutMaps(files);
    auto layer = ai::ClassicProfileLayer::None;
    ai::ClassicProfileScript profile = ai::classicProfileScript(
        plan.mapFiles ? files : shared, name, plan.modFiles.get(), plan.mapFiles.get(), &layer);
    const bool found = layer != ai::ClassicProfileLayer::None;
    logLine("game %u: DEFAULT AI profile %s%s%s", plan.gameId,
            profile.name.empty() ? "(none: every type 100, unlimited)" : profile.name.c_str(),
            found ? " from " : "", found ? ai::describe(layer) : "");
    return profile;
}

// A mod of some kilobytes can describe a match that takes all memory, and with it every other match. Says
// whether the work was done with what `memory` allows. Some readers take any failure for a damaged file and
// go on.
bool fitsInto(platform::AllocCount& memory, auto&& work) {
    const platform::AllocCount::Scope counting(&memory);
    try {
        work();
    } catch (...) {
        if (!memory.hasRefused()) throw;
    }
    return !memory.hasRefused();
}

// The calling thread is the first of the share, and the World's pool holds the others.
void useThreads(sim::World& world, ThreadShare share) {
    world.runtime.wantedWorkers = static_cast<int>(share.threads) - 1;
    if (!share.pinned) return;
    thread_local std::optional<int> placedOn;
    const int cpu = share.cpus.empty() ? -1 : share.cpus.front();
    if (placedOn != cpu && (cpu < 0 || !platform::pinThisThread(cpu))) platform::unpinThisThread();
    placedOn = cpu;
    world.runtime.workerCpus = std::move(share.cpus);
    world.runtime.pinWorkers = true;
}

// Another game may wait for threads that this one no longer has a share in, and those that the system refused
// this one may have come free. The World makes its next pool as soon as it needs one.
void dropUnfitPool(sim::Runtime& runtime, std::uint32_t tick) {
    constexpr std::uint32_t ticksPerRequest = 10 * sim::ticksPerSecond;
    if (!runtime.pool) return;
    const int spare = static_cast<int>(runtime.pool->workers()) - runtime.wantedWorkers;
    if (spare > 0 || (spare < 0 && tick % ticksPerRequest == 0)) runtime.pool.reset();
}

std::span<const sim::Player> seatedPlayers(const sim::World& world) {
    return std::span(world.roster.players).first(std::min<std::size_t>(world.playerCount(), net::seatCount));
}

}  // namespace

struct Referee::Match {
    std::shared_ptr<const DataSet> data;
    hpi::Vfs files;
    std::uint32_t seed;
    sim::World world;
    std::optional<AiSeats> ais;
    std::set<std::int32_t> teamsWithUnits;  // now or at any earlier tick
    // What the computer players command in this tick. It is kept to the next one, so that it is freed where
    // it has been counted.
    std::vector<net::Command> aiCommands;

    explicit Match(const MatchPlan& plan)
        : data(dataFor(plan)), files(withMap(*data, plan.mapFiles)), seed(plan.seed) {}

    void setUpMap(const MatchPlan& plan);
    void setUpMission(const MatchPlan& plan);

    void think(const TickInput& input) {
        aiCommands.clear();
        for (const net::Event& event : input.events)
            if (event.kind == net::EventKind::AiTookOver)
                ais->add(event.player, net::AiLevel::Normal, seed + event.player);
        ais->command(input.tick, aiCommands);
    }

    void apply(const TickInput& input) {
        dropUnfitPool(world.runtime, input.tick);
        for (const net::Command& command : input.commands) sim::applyCommand(world, data->types, command);
        for (const net::Event& event : input.events) sim::applyEvent(world, event);
        world.tick();
        for (const sim::Player& player : seatedPlayers(world))
            if (player.stats.unitCount > 0) teamsWithUnits.insert(player.team);
    }
};

void Referee::Match::setUpMap(const MatchPlan& plan) {
    const sim::MatchConfig config = configFor(plan, files);
    refusingFaults([&] { return sim::setupMatch(world, data->types, config); });
    const std::string profile =
        ai::classicMapAiProfile(files, config.mapName, sim::otaPlayerCount(config.slots));
    ais.emplace(world, data->types, defaultProfile(plan, files, profile), AiSeats::Match::Ordinary);
    for (int seat = 0; seat < net::seatCount; ++seat)
        if (plan.seats[seat].kind == net::SeatKind::Ai) ais->add(seat, plan.seats[seat].aiLevel, plan.seed);
    if (sim::hasScenarioOutcomes(world))
        logLine("game %u: plays its map scenario (%s) -- %zu units at the start", plan.gameId,
                plan.options.mapScenario ? "MAP SCENARIO" : "Test Map copy", world.roster.units.size());
}

void Referee::Match::setUpMission(const MatchPlan& plan) {
    constexpr net::AiLevel levels[] = {net::AiLevel::RetailEasy, net::AiLevel::RetailMedium,
                                       net::AiLevel::RetailHard};
    const auto setup =
        refusingFaults([&] { return sim::setupMission(world, data->types, files, plan.mission); });
    if (!setup) throw NotInData("mission", plan.mission);
    const ai::ClassicProfileScript profile = defaultProfile(plan, files, setup->aiProfile);
    ais.emplace(world, data->types, profile, AiSeats::Match::Mission);
    for (const int seat : setup->aiSeats) ais->add(seat, levels[setup->difficulty], plan.seed + seat);
    if (setup->aiSeats.empty()) return;
    logLine("vhserver: mission '%s' -- %zu strategic AI player(s)%s%s DEFAULT AI (%s)", plan.mission.c_str(),
            setup->aiSeats.size(), setup->aiProfile.empty() ? "" : " profile=", setup->aiProfile.c_str(),
            profile.name.empty() ? "no profile" : profile.name.c_str());
}

Referee::Referee(const MatchPlan& plan) : memory(plan.memory) {
    const bool fits = fitsInto(*memory, [&] {
        match = std::make_unique<Match>(plan);
        useThreads(match->world, {plan.share.threads, false, {}});
        if (plan.mission.empty()) match->setUpMap(plan);
        else match->setUpMission(plan);
    });
    if (!fits)
        throw StartRefused(memory->most() == 0
                               ? "the server has no memory left for this match; retry later"
                               : formatted("the game mods and the map need more than %llu MiB of memory",
                                           static_cast<unsigned long long>(memory->most() >> 20)));
}

Referee::~Referee() = default;

std::uint64_t Referee::dataHash() const { return match->data->hash; }

const sim::World& Referee::world() const { return match->world; }

std::uint64_t Referee::mapDigest() const { return match->world.rules.mapDigest; }

Standing Referee::standing() const {
    constexpr std::int32_t highestTeam = 126;
    const std::span<const sim::Player> players = seatedPlayers(match->world);
    Standing standing;
    for (std::size_t seat = 0; seat < players.size(); ++seat)
        standing.defeated[seat] = players[seat].defeated;

    // A game in which only one team ever had units is a sandbox and never ends.
    const std::int32_t winner = match->world.roster.winningTeam;
    standing.decided = sim::hasScenarioOutcomes(match->world)
                           ? sim::scenarioOutcome(match->world, sim::wholeMatch) != sim::verdict::open
                           : match->teamsWithUnits.size() >= 2 &&
                                 (winner >= 0 || standing.defeated.count() == players.size());
    standing.missionOutcome = static_cast<std::int8_t>(sim::missionOutcome(match->world));
    if (standing.decided && winner >= 0)
        standing.winner = static_cast<std::uint8_t>(std::min(winner, highestTeam));
    return standing;
}

TickResult Referee::play(TickInput input) {
    useThreads(match->world, std::move(input.share));
    TickResult result;
    result.unheeded = dropUnheeded(match->world, input.commands);
    result.outgrown = !fitsInto(*memory, [&] { match->think(input); });
    if (result.outgrown) return result;
    input.commands.insert(input.commands.end(), match->aiCommands.begin(), match->aiCommands.end());
    std::ranges::stable_sort(input.commands, {}, &net::Command::player);
    for (const net::Command& command : input.commands)
        result.logged[command.player] +=
            command.order ? net::orderRecordBytes(*command.order) : net::smallestCommandBytes;

    net::Writer bundle;
    net::putBundle(bundle, input.tick, input.commands, input.events);
    result.overBudget = logWeight(bundle.payload) > input.replayBudget;
    if (result.overBudget) return result;
    result.bundle = std::move(bundle.payload);

    try {
        result.outgrown = !fitsInto(*memory, [&] { match->apply(input); });
    } catch (const std::exception& broken) {
        result.fault = broken.what();
    }
    if (result.outgrown || !result.fault.empty()) return result;
    const bool checked = input.keepReplay && input.tick % ticksPerReplayCheck == 0;
    if (checked || (input.wantHash && input.tick % net::ticksPerStateCheck == 0))
        result.stateHash = match->world.stateHash();
    if (checked) result.posDigest = match->world.posDigest();
    result.standing = standing();
    return result;
}

}  // namespace vh::srv
