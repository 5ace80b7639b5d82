#include "tests/demo/written_set.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>
#include <sstream>

namespace vh::test {
namespace {

constexpr double worth = 3000;  // metal and a sixtieth of the energy, for each group

double damage(const Text& weapon, const Text& target) {
    const Text& table = *weapon.section("damage");
    std::istringstream words(lowered(target["category"]));
    for (std::string word; words >> word;)
        if (table.values.contains(word)) return table.number(word);
    return table.number("default");
}

struct Group {
    const Text& unit;
    const Text& weapon;
    double size, strength;  // strength in hit points
    Group(const WrittenSet& set, const std::string& name)
        : unit(set.units.at(name)), weapon(set.weapons.at(lowered(unit["weapon1"]))) {
        size = worth / (unit.number("buildcostmetal") + unit.number("buildcostenergy") / 60);
        strength = size * unit.number("maxdamage");
    }
    double left() const { return std::max(strength, 0.0) / (size * unit.number("maxdamage")); }
    double range() const { return weapon.number("range"); }
    // What it takes from the other in a time. The last shot on a victim is wasted in part: that is why heavy
    // guns lose to many small hulls.
    double hits(const Group& other, double seconds) const {
        const double health = other.unit.number("maxdamage");
        const double whole = health / std::ceil(health / damage(weapon, other.unit));
        return size * left() * whole * seconds / weapon.number("reloadtime");
    }
};

// Each group comes as near as its weapon needs. The share of the first that is left, less that of the second.
double duel(const WrittenSet& set, const std::string& first, const std::string& second) {
    Group a(set, first), b(set, second);
    constexpr double step = 1.0 / 30;
    double distance = std::max(a.range(), b.range());
    while (a.strength > 0 && b.strength > 0) {
        const double toB = distance <= a.range() ? a.hits(b, step) : 0;
        const double toA = distance <= b.range() ? b.hits(a, step) : 0;
        a.strength -= toA, b.strength -= toB;
        const double reach = distance;
        for (const Group* group : {&a, &b})
            if (reach > group->range()) distance -= group->unit.number("maxvelocity");
    }
    return a.left() - b.left();
}

// Raiders beat guns, towers beat raiders, guns beat towers: a set in which one unit beats all is no game.
TEST(Demo, NoUnitBeatsEverything) {
    const WrittenSet& set = writtenSet();
    constexpr std::pair<const char*, const char*> wins[] = {
        {"tartnk", "tarsct"}, {"tarart", "tarlit"}, {"tartnk", "tarart"},
        {"tarlit", "tartnk"}, {"tartnk", "tarhvy"}, {"tarhvy", "tarlit"},
    };
    for (const auto& [winner, loser] : wins) {
        if (!set.units.contains(winner) || !set.units.contains(loser)) continue;
        EXPECT_GT(duel(set, winner, loser), 0.1) << winner << " against " << loser;
    }
}

}  // namespace
}  // namespace vh::test
