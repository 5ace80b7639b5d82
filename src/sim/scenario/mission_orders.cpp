/*
 * Reads the order text of each unit placed by a mission and gives the unit its orders.
 * giveInitialOrders first collects the names of all placements, so that a command may refer to a
 * unit placed further down, then runs one Briefing per unit. give splits the text at commas, run
 * picks the command by its first letter, and Arguments takes names and numbers off the rest. A
 * unit that receives orders is kept from the player until they have been worked through.
 */
#include "sim/scenario/mission_orders.h"

#include "base/ascii.h"
#include "base/leading_integer.h"
#include "base/strings.h"
#include "platform/numbers.h"
#include "sim/build/build_orders.h"
#include "sim/combat/own_attacks.h"
#include "sim/missions/cargo_orders.h"
#include "sim/missions/scripted.h"
#include "sim/missions/suppress.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/orders/stances.h"
#include "sim/orders/wards.h"
#include "sim/types/type_registry.h"
#include "sim/units/cargo.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <optional>

namespace vh::sim::scenario {
namespace {

// A longer command is skipped as a whole, not cut short.
constexpr std::size_t longestCommand = 255;
// Passed to the order functions so that a command adds to the earlier ones instead of replacing
// them.
constexpr bool append = true;

struct Point {
    float x = 0, z = 0;
};

// Each call takes one argument off the front of a command.
struct Arguments {
    std::string_view rest;
    std::int32_t scale = 1;

    std::optional<std::int32_t> integer() { return takeInteger(rest); }

    // Copies the text because numberAt needs a terminated string. If no number is found, `rest`
    // stays as it was.
    std::optional<float> decimal() {
        const std::string text(rest);
        const char* end = nullptr;
        const double number = numberAt(text.c_str(), &end);
        if (end == text.c_str()) return {};
        rest.remove_prefix(static_cast<std::size_t>(end - text.c_str()));
        // The limits keep the number within what a float can hold, and NaN becomes 0.
        return static_cast<float>(std::isnan(number) ? 0 : std::clamp(number, -1e30, 1e30));
    }

    std::optional<Point> point() {
        // z is read only after x was found. If z is missing, x has already been taken off `rest`,
        // so a caller who wants to try another reading must work on a copy.
        const std::optional<float> x = decimal(), z = x ? decimal() : std::nullopt;
        if (!z) return {};
        return Point{scaled(*x), scaled(*z)};
    }

    // Takes the longest run of letters, digits and the given signs after any white space: " abc_1
    // 20" gives "abc_1" and leaves " 20". The result is empty if another character comes first.
    std::string_view name(std::string_view signs = "_.") {
        skipWhiteSpace(rest);
        const auto end = std::ranges::find_if_not(rest, [&](char c) {
            return (lowered(c) >= 'a' && lowered(c) <= 'z') || (c >= '0' && c <= '9') ||
                   signs.find(c) != signs.npos;
        });
        const std::string_view found(rest.begin(), end);
        rest.remove_prefix(found.size());
        return found;
    }

    // A coordinate that is too large for a position wraps round.
    float scaled(float coordinate) const {
        const double raw = static_cast<double>(coordinate) * 65536.0;
        // Larger values do not fit in 64 bits, where the conversion below would be undefined.
        if (std::abs(raw) >= 9.2e18) return 0;
        // Unsigned numbers wrap by definition. At scale 1, 40000 map units are 2621440000 raw,
        // which wraps to -1673527296, or -25536 map units.
        const std::uint32_t product =
            static_cast<std::uint32_t>(static_cast<std::int64_t>(raw)) * static_cast<std::uint32_t>(scale);
        return Fixed::fromRaw(static_cast<std::int32_t>(product)).toFloat();
    }
};

// Each tenth of a level above the first is worth five kills.
std::uint16_t veteranKills(float level) {
    // Level 1.5 gives 5 tenths and so 25 kills. Levels below 1 end at 0, and the upper limit keeps
    // the cast to 16 bits from wrapping.
    const std::int64_t tenths = toInt32((level - 1) * 10 + 0.5F);
    return static_cast<std::uint16_t>(std::clamp<std::int64_t>(tenths * 5, 0, 65535));
}

// The id of the first unit that goes by each name, in lower case.
using Names = std::map<std::string, std::int32_t>;

// Gives one unit its orders. No order creates a unit, so the reference to it holds.
struct Briefing {
    World& world;
    const TypeRegistry& registry;
    const Names& names;
    Unit& unit;
    std::int32_t scale;

    // Tells whether a command took effect by the length of the unit's order lists, before and
    // after. A command that added nothing, such as a misspelt name, neither makes the unit busy
    // nor counts as handing it over.
    void give(std::string_view text) {
        bool busy = false, handsOverItself = false;
        for (std::string_view command : piecesOf(text, ',')) {
            skipWhiteSpace(command);
            if (command.empty() || command.size() > longestCommand) continue;
            const std::size_t orders = unit.orders.size(), rallies = unit.standing.rallyOrders.size();
            const bool isFinal = run(command);
            if (unit.orders.size() <= orders && unit.standing.rallyOrders.size() <= rallies) continue;
            busy = true;
            handsOverItself |= isFinal;
        }
        // The unit becomes selectable again through an order at the end of its queue, which is
        // added here unless a command has already settled the matter.
        if (busy) unit.selectable = false;
        if (busy && !handsOverItself) missions::orderMakeSelectable(world, unit.id);
        // Comes after the whole text, so it holds whether the unit went aboard before or after it
        // was told to move.
        if (unit.carrierId != 0) cancelPath(world, unit);
    }

    // Returns true for a command that says whether the player ever gets the unit: it hands it over, or never
    // ends, or ends the unit.
    bool run(std::string_view command) {
        // give skips empty commands, so there is a first letter.
        const char verb = lowered(command[0]), modifier = command.size() > 1 ? lowered(command[1]) : ' ';
        // An a counts as part of the verb just after m and w, so "ma 10 20" leaves " 10 20". After
        // other verbs it belongs to the argument.
        const bool twoLetters = modifier == 'a' && (verb == 'm' || verb == 'w');
        Arguments arguments{command.substr(twoLetters ? 2 : 1), scale};
        // clang-format off
        switch (verb) {
            case 'a': return attack(arguments);
            case 'b': if (modifier != 'w') build(arguments); break;
            case 'c': setCloak(world, unit.id, true); break;
            case 'd': missions::orderSelfDestruct(world, unit.id, append); return true;
            // An id of 0 stands for an unknown name or the unit itself, and then no order is
            // given.
            case 'g': if (const auto ward = other(arguments.name())) orders::guard(world, unit.id, ward, append); break;
            case 'i': if (const auto carrier = other(arguments.name())) embarkInto(world, unit.id, carrier); break;
            case 'o': setStandingOrders(arguments); break;
            case 's': missions::orderMakeSelectable(world, unit.id); return true;
            // Changes the unit at once and adds no order, so by itself it does not withhold the
            // unit from the player.
            case 'v': if (const auto level = arguments.decimal()) unit.hits.kills = veteranKills(*level); break;
            case 'w': twoLetters ? waitForHit(arguments) : wait(arguments); break;
            case 'm': case 'p': case 'u':
                if (const auto point = arguments.point()) goTo(twoLetters ? 'a' : verb, *point);
                // Returns true for a patrol even if its point could not be read; give ignores
                // that, since no order was added.
                return verb == 'p';
        }
        // clang-format on
        return false;
    }

    std::int32_t placed(std::string_view name) const {
        const auto found = names.find(lowered(name));
        return found == names.end() ? 0 : found->second;
    }
    // Keeps a unit from guarding, boarding or attacking itself by its own name.
    std::int32_t other(std::string_view name) const { return placed(name) == unit.id ? 0 : placed(name); }

    void goTo(char how, Point to) {
        if (how == 'm') orders::order(world, unit.id, to.x, to.z, append);
        if (how == 'a') orders::attackMove(world, unit.id, to.x, to.z, append);
        if (how == 'p') orders::patrolTo(world, unit.id, to.x, to.z, append);
        if (how == 'u') transports::unloadAt(world, unit.id, to.x, to.z, append);
    }

    bool attack(Arguments arguments) {
        // Tries a point on a copy, because a name may begin with a digit: "3abc" would lose its 3
        // to x before z fails.
        if (const std::optional<Point> at = Arguments(arguments).point())
            return missions::suppress(world, unit.id, at->x, at->z, append, 0);
        const std::string_view name = arguments.name();
        // A type name goes before the name of a placed unit, so a unit named like a type cannot be
        // singled out here.
        if (const UnitType* const type = registry.find(name))
            missions::orderAttackType(world, unit.id, type, append);
        else if (other(name) != 0 && !unit.type->weapons.empty())
            combat::attack(world, unit.id, other(name), append);
        return false;
    }

    // The arguments are a type, a count and a site, in that order. The count is read before the
    // site because it stands in front of it.
    void build(Arguments arguments) {
        const UnitType* const type = registry.find(arguments.name());
        const std::optional<std::int32_t> count = arguments.integer();
        if (!type) return;
        // What cannot move trains the type instead, once if no count is given, and needs no site.
        // A mobile unit must have count and site, and the type on its menu, or nothing is queued.
        if (unit.type->maxVelocity <= Fixed())
            return missions::orderTrain(world, unit.id, type, count.value_or(1), append);
        const std::optional<Point> site = arguments.point();
        const std::vector<std::string>& menu = registry.buildable(unit.type->name);
        if (count && site && std::ranges::find(menu, type->name) != menu.end())
            build::queueBuild(world, unit.id, type, site->x, site->z, append);
    }

    // The first number is for fire, the second for the other stance. Masking with 3 keeps the
    // lowest two bits, so 5 becomes 1.
    void setStandingOrders(Arguments arguments) {
        for (const bool fire : {true, false})
            if (const auto value = arguments.integer())
                orders::takeStandingOrder(unit.standing, fire, *value & 3);
    }

    // An optional whole number after the seconds is a distance in cells: 2 becomes 32 map units.
    // It is multiplied in 64 bits and then limited, so a huge number does not wrap.
    void wait(Arguments arguments) {
        const std::optional<float> seconds = arguments.decimal();
        const std::int64_t cells = arguments.integer().value_or(0);
        if (seconds) missions::orderWait(world, unit.id, *seconds, append, saturate32(cells * cellSize));
    }

    // Without a name the unit waits for an attack on itself. An unknown name gives no order. The
    // underscore is not accepted in names here.
    void waitForHit(Arguments arguments) {
        const std::string_view name = arguments.name(".");
        if (const std::int32_t watched = name.empty() ? unit.id : placed(name))
            missions::orderWaitAttack(world, unit.id, append, watched);
    }
};

}  // namespace

void giveInitialOrders(World& world, const TypeRegistry& registry, std::span<const Placement> placements,
                       std::int32_t coordinateScale) {
    Names names;
    // try_emplace keeps the first entry, so if units 4 and 9 share a name, it means unit 4, the
    // one placed earlier. Within a placement, ident is entered before unitName.
    for (const Placement& placement : placements)
        for (const std::string* const name : {&placement.ident, &placement.unitName})
            if (!name->empty()) names.try_emplace(lowered(*name), placement.unitId);
    // A placement whose unit does not exist is passed over, though its names remain in the map.
    for (const Placement& placement : placements)
        if (Unit* const unit = world.unit(placement.unitId))
            Briefing{world, registry, names, *unit, coordinateScale}.give(placement.orders);
}

}  // namespace vh::sim::scenario
