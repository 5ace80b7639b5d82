#include "sim/types/build_menus.h"

#include "base/ascii.h"
#include "data/text/tdf.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <unordered_set>

namespace vh::sim {
namespace {

// The number at the end of a key. A section keeps its items by name, so only this tells their order.
std::optional<std::uint64_t> numberAtEnd(const std::string& key) {
    const std::size_t digits = key.find_last_not_of("0123456789") + 1;
    if (digits == key.size()) return {};
    std::uint64_t number = 0;
    const auto parsed = std::from_chars(key.data() + digits, key.data() + key.size(), number);
    return parsed.ec == std::errc() ? number : UINT64_MAX;
}

}  // namespace

void addMenus(const tdf::Node& file, const std::string& fileStem,
              const std::map<std::string, UnitType>& types, BuildMenus& menus) {
    for (const auto& [name, section] : file.orderedChildren()) {
        std::vector<std::pair<std::uint64_t, std::string>> items;
        for (const auto& [key, value] : section->values)
            if (const auto number = numberAtEnd(key); number && !value.empty())
                items.emplace_back(*number, lowered(value));
        if (!items.empty()) {
            std::ranges::stable_sort(items, {}, &std::pair<std::uint64_t, std::string>::first);
            const std::string builder = lowered(name);
            std::vector<std::string>& menu = menus[types.contains(builder) ? builder : fileStem];
            for (auto& [number, unit] : items) menu.push_back(std::move(unit));
        }
        addMenus(*section, fileStem, types, menus);
    }
}

std::vector<std::string> withoutRepeats(const std::vector<std::string>& menu) {
    std::unordered_set<std::string_view> seen;
    std::vector<std::string> result;
    for (const std::string& unit : menu)
        if (seen.insert(unit).second) result.push_back(unit);
    return result;
}

}  // namespace vh::sim
