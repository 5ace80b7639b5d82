/*
 * Runs a match of computer players inside the test process, with no network between them and the
 * world. The AiMatch constructor turns a lineup into a match config, sets up the world and gives
 * each seat with a level a controller. A step lets the controllers think about the same unchanged
 * world, then applies the gathered commands in order, and then ticks. The match keeps a reference
 * to the GameFiles, which must therefore outlive it.
 */
#include "tests/support/ai/ai_match.h"

#include "data/archives/installation.h"
#include "data/generator/map_id.h"
#include "server/ai/brain.h"
#include "server/ai/profile_script.h"
#include "sim/commands/commands.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/setup/room_match.h"

#include <ctime>

namespace vh::test {

GameFiles::GameFiles(const std::filesystem::path& installation)
    : data(hpi::mountRetailRoot(installation, {}, {})) {
    sim::setupRegistry(types, data);
}

std::string randomMap(std::uint8_t world, std::uint64_t seed) {
    mapgen::Params recipe{.seed = seed};
    mapgen::changeWorld(recipe, world);
    return mapgen::encodeMapId(recipe);
}

AiMatch::AiMatch(const GameFiles& game, const Lineup& lineup) : files(game) {
    std::array<net::SlotInfo, net::seatCount> seats;
    // A lineup may hold at most net::seatCount seats, the size of this array.
    for (std::size_t i = 0; i < lineup.seats.size(); ++i) {
        seats[i].kind = lineup.seats[i] ? net::SeatKind::Ai : net::SeatKind::Human;
        // With seed 1, seat 0 plays side 1 and seat 1 plays side 0; seed 2 swaps them.
        seats[i].side = static_cast<std::uint8_t>((i + lineup.seed) % 2);
        seats[i].team = static_cast<std::uint8_t>(i);
        seats[i].aiLevel = lineup.seats[i].value_or(net::AiLevel::Normal);
    }
    sim::MatchConfig config = net::matchConfigFor(lineup.options, seats, lineup.seed, false);
    config.dataSet = &files.data;
    // A generated id goes in as it is, while "alderbrook" becomes "maps/alderbrook.tnt".
    config.mapName = mapgen::isGeneratedMapId(lineup.map) ? lineup.map : "maps/" + lineup.map + ".tnt";
    world.runtime.wantedWorkers = 0;
    sim::setupMatch(world, files.types, config);

    const int players = static_cast<int>(lineup.seats.size());
    const ai::ClassicProfileScript profile =
        ai::classicProfileScript(files.data, ai::classicMapAiProfile(files.data, config.mapName, players));
    const auto survey = ai::surveyMap(world, files.types);
    for (int player = 0; player < players; ++player) {
        // Idle seats get no controller, so an index into `controllers` is not a seat number: with
        // {idle, Passive}, controllers[0] plays seat 1.
        const std::optional<net::AiLevel> level = lineup.seats[static_cast<std::size_t>(player)];
        if (!level) continue;
        ai::Controller& controller = controllers.emplace_back(player, files.types, lineup.seed, *level);
        controller.setClassicProfile(profile);
        controller.setSurvey(survey);
    }
}

void AiMatch::step() {
    commands.clear();
    const auto sinceThen = [](std::clock_t then) {
        return 1000.0 * static_cast<double>(std::clock() - then) / CLOCKS_PER_SEC;
    };
    const std::clock_t start = std::clock();
    // Commands are only collected here. Applying them at once would let later controllers see what
    // earlier ones did in the same tick.
    for (ai::Controller& controller : controllers)
        controller.tick(world, world.clock.tick + 1,
                        [this](const net::Command& command) { commands.push_back(command); });
    thinkingMs = sinceThen(start);
    const std::clock_t play = std::clock();
    for (const net::Command& command : commands) sim::applyCommand(world, files.types, command);
    world.tick();
    tickMs = sinceThen(play);
}

void AiMatch::playUntil(std::uint32_t tick, const std::function<void()>& watch) {
    // `tick` is a point on the world's clock, not a number of steps; if it has passed already,
    // nothing is played.
    while (world.clock.tick < tick && !isOver()) {
        step();
        if (watch) watch();
    }
}

bool AiMatch::isOver() const {
    return world.roster.winningTeam >= 0 || std::ranges::all_of(world.roster.players, &sim::Player::defeated);
}

int AiMatch::countOf(int player, std::string_view code) const {
    // Compares only the end of the name, so one code finds the units of both sides.
    return static_cast<int>(std::ranges::count_if(world.roster.units, [&](const sim::Unit& unit) {
        return unit.owner == player && unit.alive() && !unit.underConstruction &&
               unit.type->name.ends_with(code);
    }));
}

bool AiMatch::isStriking(const ai::Controller& controller) const {
    return controller.brain().squads.land.striking || controller.brain().squads.sea.striking;
}

}  // namespace vh::test
