#include "server/referee/referee.h"

#include "data/archives/play_data.h"
#include "platform/cpus.h"
#include "server/limits/log.h"
#include "server/referee/ai_seats.h"
#include "sim/commands/commands.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/room_match.h"
#include "sim/world/world.h"

#include <algorithm>
#include <set>

namespace vh::srv {

namespace {

constexpr std::uint32_t ticksPerHash = 30, ticksPerReplayCheck = 300;

std::shared_ptr<const DataSet> dataFor(const MatchPlan& plan) try {
    return plan.modFiles ? withGameMods(plan.installation, plan.modFiles) : plan.installation;
} catch (const std::exception& fault) {
    throw StartRefused(std::string("cannot load game mods: ") + fault.what());
}

sim::MatchConfig configFor(const MatchPlan& plan, const hpi::Vfs& files) {
    if (!plan.mission.empty()) throw NotInData("mission", plan.mission);
    sim::MatchConfig config = net::matchConfigFor(plan.options, plan.seats, plan.seed, false);
    config.dataSet = &files;
    config.mapName = plan.mapFiles ? plan.mapPath : hpi::findMap(files, plan.map);
    if (config.mapName.empty()) throw NotInData("map", plan.map);
    return config;
}

ai::ClassicProfileScript defaultProfile(const MatchPlan& plan, const sim::MatchConfig& config) {
    const hpi::Vfs& files = *config.dataSet;
    const std::string name =
        ai::classicMapAiProfile(files, config.mapName, sim::otaPlayerCount(config.slots));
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

    explicit Match(const MatchPlan& plan)
        : data(dataFor(plan)), files(withMap(*data, plan.mapFiles)), seed(plan.seed) {}

    void apply(const TickInput& input) {
        for (const net::Command& command : input.commands) sim::applyCommand(world, data->types, command);
        for (const net::Event& event : input.events) sim::applyEvent(world, event);
        world.tick();
        for (const sim::Player& player : seatedPlayers(world))
            if (player.stats.unitCount > 0) teamsWithUnits.insert(player.team);
    }
};

Referee::Referee(const MatchPlan& plan) : match(std::make_unique<Match>(plan)) {
    const sim::MatchConfig config = configFor(plan, match->files);
    useThreads(match->world, {plan.share.threads, false, {}});
    try {
        sim::setupMatch(match->world, match->data->types, config);
    } catch (const std::exception& fault) {
        throw StartRefused(fault.what());
    }
    match->ais.emplace(match->world, match->data->types, defaultProfile(plan, config));
    for (int seat = 0; seat < net::seatCount; ++seat)
        if (plan.seats[seat].kind == net::SeatKind::Ai)
            match->ais->add(seat, plan.seats[seat].aiLevel, plan.seed);
}

Referee::~Referee() = default;

std::uint64_t Referee::dataHash() const { return match->data->hash; }

std::uint64_t Referee::mapDigest() const { return match->world.rules.mapDigest; }

Standing Referee::standing() const {
    constexpr std::int32_t highestTeam = 126;
    const std::span<const sim::Player> players = seatedPlayers(match->world);
    Standing standing;
    for (std::size_t seat = 0; seat < players.size(); ++seat)
        standing.defeated[seat] = players[seat].defeated;

    // A game in which only one team ever had units is a sandbox and never ends.
    const std::int32_t winner = match->world.roster.winningTeam;
    standing.decided =
        match->teamsWithUnits.size() >= 2 && (winner >= 0 || standing.defeated.count() == players.size());
    if (standing.decided && winner >= 0)
        standing.winner = static_cast<std::uint8_t>(std::min(winner, highestTeam));
    return standing;
}

TickResult Referee::play(TickInput input) {
    useThreads(match->world, std::move(input.share));
    for (const net::Event& event : input.events)
        if (event.kind == net::EventKind::AiTookOver)
            match->ais->add(event.player, net::AiLevel::Normal, match->seed + event.player);
    match->ais->command(input.tick, input.commands);
    std::ranges::stable_sort(input.commands, {}, &net::Command::player);

    TickResult result;
    net::Writer bundle;
    net::putBundle(bundle, input.tick, input.commands, input.events);
    result.overBudget = logWeight(bundle.payload) > input.replayBudget;
    if (result.overBudget) return result;
    result.bundle = std::move(bundle.payload);

    match->apply(input);
    const bool checked = input.keepReplay && input.tick % ticksPerReplayCheck == 0;
    if (checked || (input.wantHash && input.tick % ticksPerHash == 0))
        result.stateHash = match->world.stateHash();
    if (checked) result.posDigest = match->world.posDigest();
    result.standing = standing();
    return result;
}

}  // namespace vh::srv
