#pragma once

#include "data/archives/vfs.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"

#include <array>
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace vh::test {

// Fights between armies of the demo's units, with the rules of a match and as players lead them: both attack
// until one army is gone. An army is a list of units without the prefix of their side, front rank first. Each
// name takes an equal share of the army's worth, and "tnk*3" is three tanks whatever they cost:
//
//     duels.fight("tnk tnk art", "hvy")   two thirds tanks and a third artillery against heavy towers
class Duels {
  public:
    explicit Duels(const std::filesystem::path& installation);

    // What is left of the first army less what is left of the second, each as a share of its worth: 1 when
    // the first wins unhurt. This is the mean of four fights, in which each army plays both sides and begins
    // in the west and in the east.
    double fight(std::string_view first, std::string_view second);

    // The lead of the first side when both have this army. Equals are parted by little things, so this is the
    // mean of many fights.
    double leadOfFirstSide(std::string_view army);

  private:
    struct Member {
        const sim::UnitType* type;
        std::int32_t id;
    };
    using Army = std::vector<Member>;

    // Between the first side's army and the second side's.
    double fightOnce(std::array<std::string_view, 2> armies, bool firstInTheWest, std::uint32_t seed = 1);
    void level(sim::World& field, std::int32_t depth) const;
    Army muster(std::string_view names, int side, bool inTheWest);
    void attack(const Army& army, const Army& enemies);
    double shareLeft(const Army& army) const;

    hpi::Vfs data;
    sim::TypeRegistry types;
    sim::World land, sea, world;
};

}  // namespace vh::test
