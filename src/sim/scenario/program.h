#pragma once

#include "data/scenarios/crt.h"
#include "sim/core/cells.h"

#include <array>
#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

// The rules of a scenario with every number, type and region looked up. They run each second for the whole
// match, so nothing is read from a text or searched for by name after this.
namespace vh::sim {

class TypeRegistry;
struct UnitType;

namespace scenario {

constexpr int seats = 10;

// A rectangle of cells that includes both corners. It is empty when `first` lies beyond `last` on either
// axis.
struct Area {
    Cell first, last;
    bool holds(Cell cell) const {
        return (cell.x >= first.x) & (cell.x <= last.x) & (cell.z >= first.z) & (cell.z <= last.z);
    }
};

// What the arguments of a rule say. Each code reads only those that it has.
struct Operands {
    std::int32_t number = 0;
    std::int32_t timer = 0;
    std::int32_t player = 0;  // Whom a message is for; -1 means everybody.
    std::uint8_t flag = 0;
    const UnitType* type = nullptr;             // A name that is unknown matches every type.
    std::optional<Area> area{}, destination{};  // A name that is unknown has none.
};

struct Condition : Operands {
    crt::ConditionCode code{};
};

struct Action : Operands {
    crt::ActionCode code{};
    crt::Rule source;  // For the texts of messages, and for the trace.
};

struct Group {
    std::vector<Condition> conditions;
    std::vector<Action> actions;
};

}  // namespace scenario

struct ScenarioProgram {
    std::vector<scenario::Group> common;
    std::array<std::vector<scenario::Group>, scenario::seats> own;

    // A player's groups are numbered through the common ones and on through his own.
    std::size_t groupCount(std::size_t player) const { return common.size() + own[player].size(); }
    const scenario::Group& group(std::size_t player, std::size_t number) const {
        return number < common.size() ? common[number] : own[player][number - common.size()];
    }
};

namespace scenario {

std::shared_ptr<const ScenarioProgram> compile(const crt::Scenario& file, const TypeRegistry& registry,
                                               int playerCount, Cell mapSize);

}  // namespace scenario
}  // namespace vh::sim
