#pragma once

#include "server/ai/profile_words.h"

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vh::sim {
class TypeRegistry;
struct UnitType;
}  // namespace vh::sim

// Evaluates a profile without a brain, for tools. It knows no plans: every line applies.
namespace vh::ai {

// The names and groups that the lines of a profile can mean. Units are numbered from 1.
struct ClassicCatalogue {
    static ClassicCatalogue from(const sim::TypeRegistry& registry);
    // Takes the name and the group words of each unit.
    static ClassicCatalogue synthetic(std::vector<std::pair<std::string, std::vector<std::string>>> units);
    // A full catalogue of 65535 units takes no more.
    void add(const sim::UnitType* type, std::string_view name, std::string_view groups);

    std::vector<const sim::UnitType*> types{nullptr};
    std::vector<std::string> names{""};
    std::map<std::string, std::uint16_t> indexOf;  // Of two units with one name it keeps the first.
    std::map<std::string, std::vector<std::uint16_t>> members;
};

struct ClassicProfile {
    void reset(std::size_t count) { tastes.assign(count, {}); }
    // Builds on what earlier texts have said about the same catalogue.
    void execute(std::string_view text, const ClassicCatalogue& catalogue);

    std::vector<Taste> tastes;  // By index of the catalogue.
};

}  // namespace vh::ai
