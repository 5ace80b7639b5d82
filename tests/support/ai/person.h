#pragma once

#include "server/ai/geometry.h"
#include "tests/support/ai/ai_match.h"

namespace vh::test {

// A person at the table who keeps to one simple plan, to see whether computer players are fair opponents.
// Call one of the plans after each tick; the person gives orders once a second.
//
//     AiMatch match(files, {"alderbrook", {net::AiLevel::Passive, idle}});
//     Person beginner(match, 1);
//     match.playUntil(minutes(20), [&] { beginner.settle(); });
class Person {
  public:
    // For an idle seat of a match that has just begun.
    Person(AiMatch& itsMatch, int itsSeat);

    // Builds ever farther out on his own half, and keeps his army there.
    void settle();
    // Builds as he does above. Whenever eight soldiers stand at home, they set out together.
    void gather();
    // Walks over to the nearest commander and fires the D-gun at him.
    void duel();
    // Builds a base, and sends each new unit to the enemy at once.
    void rush();

  private:
    bool isDue() const;
    bool isIdleSoldier(const sim::Unit& unit) const;
    bool isMine(const sim::Unit& unit) const { return unit.owner == seat && unit.alive(); }
    int countOf(std::string_view code) const;  // with what is being built or ordered
    void order(const sim::Unit& unit, net::Cmd type, std::int32_t param = 0, ai::Point at = {},
               std::string_view name = {});
    void attackNearest(const sim::Unit& soldier, bool commandersOnly);
    // Lets idle builders build the first words of the plan that are still missing, and each works the next of
    // its products, as long as he has no more than so many units that move.
    void build(std::string_view plan, std::initializer_list<std::string_view> products, int mostUnits);
    std::optional<ai::Point> siteFor(const sim::UnitType& type, const sim::Unit& builder) const;
    std::int32_t metalUnder(const sim::UnitType& type, ai::Point site) const;
    bool isOnOwnHalf(ai::Point at) const;
    bool isBeforeDoor(ai::Point at) const;
    const sim::Unit* nearestFoe(ai::Point from, bool commandersOnly) const;

    AiMatch& match;
    int seat;
    std::string side;  // what the names of his units begin with
    ai::Point home;
    std::vector<ai::Point> homesOfOthers;
    std::size_t trained = 0;
};

}  // namespace vh::test
