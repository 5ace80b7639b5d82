#include "server/ai/classic_profile.h"

#include "base/ascii.h"
#include "base/strings.h"
#include "sim/types/type_registry.h"

#include <algorithm>
#include <limits>

namespace vh::ai {

ClassicCatalogue ClassicCatalogue::from(const sim::TypeRegistry& registry) {
    std::map<std::string, const sim::UnitType*> sorted;
    for (const auto* types : {&registry.types(), &registry.shadowed()})
        for (const auto& [key, type] : *types) sorted.emplace(key, &type);
    ClassicCatalogue made;
    for (const auto& [key, type] : sorted) made.add(type, key, type->category);
    return made;
}

ClassicCatalogue ClassicCatalogue::synthetic(
    std::vector<std::pair<std::string, std::vector<std::string>>> units) {
    std::ranges::stable_sort(units, {}, [](const auto& unit) { return lowered(unit.first); });
    ClassicCatalogue made;
    for (const auto& [name, words] : units) {
        std::string groups;
        for (const std::string& word : words) groups += word + ' ';
        made.add(nullptr, name, groups);
    }
    return made;
}

void ClassicCatalogue::add(const sim::UnitType* type, std::string_view name, std::string_view groups) {
    if (types.size() > std::numeric_limits<std::uint16_t>::max()) return;
    const auto index = static_cast<std::uint16_t>(types.size());
    types.push_back(type);
    names.push_back(lowered(name));
    indexOf.emplace(names.back(), index);
    std::vector<std::string> words = tokens(groups);
    words.emplace_back("all");
    // Many units name "ALL" themselves, and no line may count twice for them.
    for (const std::string& word : words)
        if (auto& group = members[word]; group.empty() || group.back() != index) group.push_back(index);
}

void ClassicProfile::execute(std::string_view text, const ClassicCatalogue& catalogue) {
    if (tastes.size() != catalogue.types.size()) reset(catalogue.types.size());
    for (const std::string_view line : piecesOf(text, '\n')) {
        const std::optional<Statement> statement = Statement::of(tokens(line));
        if (!statement) continue;
        if (const auto named = catalogue.indexOf.find(statement->target); named != catalogue.indexOf.end()) {
            statement->applyTo(tastes[named->second], Statement::Naming::Type);
        } else if (const auto group = catalogue.members.find(statement->target);
                   group != catalogue.members.end()) {
            for (const std::uint16_t index : group->second)
                statement->applyTo(tastes[index], Statement::Naming::Group);
        }
    }
}

}  // namespace vh::ai
