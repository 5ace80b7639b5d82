/*
 * Floods a demo match with random and often senseless commands, and checks that its world stays
 * consistent and that copies of it stay identical. Vandal reads the live world to draw a command,
 * which is then applied to each copy before they tick. The copies join at tick 200, one by
 * assignment and one from a keyframe, and from then on are compared by state hash. The seed is
 * fixed, so the generator yields the same numbers in each run.
 */
#include "sim/commands/commands.h"
#include "sim/planes/build_site.h"
#include "sim/tick/consistency.h"
#include "sim/types/unit_type.h"
#include "sim/units/units.h"
#include "tests/support/demo_match.h"

#include <gtest/gtest.h>
#include <limits>
#include <random>

namespace vh::sim {
namespace {

using net::Cmd;

// Sends whatever a peer could, mostly to units that are there and with things that exist, so that much of it
// is carried out.
class Vandal {
  public:
    // Keeps a reference to the match and pointers to its unit types, so the match must outlive it.
    Vandal(const test::DemoMatch& m, unsigned seed) : match(m), random(seed) {
        for (const auto& [name, type] : m.types.types()) types.push_back(&type);
    }

    // n must not be 0, since the remainder would be undefined. The lists that are drawn from must
    // therefore hold something, the roster included.
    int below(std::size_t n) { return static_cast<int>(random() % n); }
    const UnitType& anyType() { return *anyOf(types); }

    net::Command command() {
        net::Command command;
        // The + 1 lets Cmd::End itself be drawn as well.
        command.type = static_cast<Cmd>(below(static_cast<std::size_t>(Cmd::End) + 1));
        command.unit = anyUnit();
        const Unit* const unit = match.world.unit(command.unit);
        // A unit that exists is commanded by its owner 29 times in 30. Otherwise the player is any
        // byte, whether or not there is such a seat.
        command.player = static_cast<std::uint8_t>(unit && below(30) ? unit->owner : below(256));
        command.param = anyTarget();
        for (float* const value : {&command.x, &command.z, &command.x2, &command.z2}) *value = anyPlace();
        command.flags = static_cast<std::uint8_t>(below(20) ? below(7) : below(256));
        const bool builds = unit && !unit->type->buildOptions.empty();
        command.setTypeName(builds && below(4) ? anyOf(unit->type->buildOptions) : anyType().name);
        const bool endsAll = command.type == Cmd::SelfDestruct;  // nobody would be left to command
        return below(5) || endsAll ? command : toMany(command);
    }

  private:
    template <class T>
    const T& anyOf(const std::vector<T>& items) {
        return items[static_cast<std::size_t>(below(items.size()))];
    }

    std::int32_t anyUnit() {
        using Limits = std::numeric_limits<std::int32_t>;
        static const std::vector<std::int32_t> none{0, -1, Limits::min(), Limits::max(), 1 << 24};
        const auto& units = match.world.roster.units;
        return below(25) ? units[static_cast<std::size_t>(below(units.size()))].id : anyOf(none);
    }
    std::int32_t anyTarget() {
        const std::int32_t feature = anyOf(match.world.terrain.features).id, unit = anyUnit();
        // Goes through 64 bits because negating the lowest 32-bit id would overflow. The cast back
        // turns that one into itself again.
        const auto negative = [](std::int32_t id) { return static_cast<std::int32_t>(0 - std::int64_t{id}); };
        // The unit is listed twice so that it comes up in two draws of six.
        const std::int32_t targets[] = {unit, unit, negative(unit), feature, negative(feature), below(10)};
        return targets[below(std::size(targets))];
    }
    float anyPlace() {
        constexpr float odd[] = {std::numeric_limits<float>::quiet_NaN(), 1e30f, -1e30f, 0};
        return below(20) ? static_cast<float>(below(2048)) : odd[below(std::size(odd))];
    }
    net::Command toMany(const net::Command& single) {
        auto order = std::make_shared<net::SelectionOrder>();
        order->number = 1;
        order->templateCommand = single;
        // The ids are in members, so the template names no unit. They are picked whoever owns
        // them, and the list may stay empty.
        order->templateCommand.unit = 0;
        order->shape = static_cast<net::OrderShape>(below(3));
        for (const Unit& unit : match.world.roster.units)
            if (below(8) == 0) order->members.push_back(unit.id);
        return {.type = Cmd::Selection, .player = single.player, .order = order};
    }

    const test::DemoMatch& match;
    std::mt19937 random;
    std::vector<const UnitType*> types;
};

using EitherPathfinding = testing::TestWithParam<PathfindingMode>;
INSTANTIATE_TEST_SUITE_P(Match, EitherPathfinding,
                         testing::Values(PathfindingMode::Retail, PathfindingMode::Rirozo));

TEST_P(EitherPathfinding, GoesOnAndStaysTheSameInEveryCopyWhateverPlayersSend) {
    test::DemoMatch match("alderbrook", 2, GetParam());
    World& world = match.world;
    Vandal vandal(match, 1);
    for (int seat = 0; seat < 2; ++seat) {
        Player& player = world.roster.players[static_cast<std::size_t>(seat)];
        player.team = seat;
        player.economy.storageOverride = player.economy.metal = player.economy.energy = 1e6f;
    }
    for (int i = 0; i < 400; ++i) {
        const auto x = static_cast<float>(400 + vandal.below(1200)),
                   z = static_cast<float>(400 + vandal.below(1200));
        const UnitType& type = vandal.anyType();
        // Types that cannot move need a site they can be placed on, so fewer than 400 units may be
        // spawned.
        if (type.maxVelocity <= Fixed() && !canPlace(world, &type, x, z)) continue;
        units::spawn(world, &type, x, z, {}, i % 2, i % 8 != 0);
    }

    World copy, restored;
    std::vector<World*> all{&world};
    for (int tick = 0; tick < 600; ++tick) {
        if (tick == 200) {
            copy = world;
            restored.restoreFrom(*world.keyframe());
            all = {&world, &copy, &restored};
        }
        for (int i = vandal.below(8); i > 0; --i) {
            // Drawn once, from the first world, and before anything is applied, so that the copies
            // get the very same commands in the same order.
            const net::Command command = vandal.command();
            for (World* const each : all) applyCommand(*each, match.types, command);
        }
        for (World* const each : all) each->tick();
        // The first check that compares copies is at tick 210. Until then the world is only
        // compared with itself.
        if (tick % 30 != 0) continue;
        ASSERT_EQ(firstInconsistency(world), "") << tick;
        for (const World* const each : all) ASSERT_EQ(each->stateHash(), world.stateHash()) << tick;
    }
}

}  // namespace
}  // namespace vh::sim
