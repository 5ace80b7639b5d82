#include "data/archives/build_menus.h"

#include "base/ascii.h"
#include "data/archives/vfs.h"
#include "data/text/tdf.h"

#include <algorithm>
#include <charconv>
#include <set>

namespace vh::hpi {
namespace {

using Menu = std::vector<std::string>;

// The number at the end of a key. A section keeps its items by name, so only this tells their order.
std::uint64_t numberAtEnd(std::string_view key) {
    std::uint64_t number = 0;
    const char* const digits = key.data() + key.find_last_not_of("0123456789") + 1;
    return std::from_chars(digits, key.data() + key.size(), number).ec == std::errc::result_out_of_range
               ? UINT64_MAX
               : number;
}

// Nobody finds anything among more buttons. Without an end the menus of a stranger's mod could keep all who
// join him busy for half an hour.
constexpr std::size_t longestMenu = 1000;

void add(std::string_view unit, Menu& menu) {
    if (menu.size() < longestMenu && std::ranges::find(menu, unit) == menu.end()) menu.emplace_back(unit);
}

// Adds the units that the value names, or the one that the key names.
void addUnitsOf(const tdf::Node& section, const IsUnit& isUnit, Menu& menu) {
    struct Item {
        std::uint64_t place;
        std::string_view names;
    };
    std::vector<Item> items;
    for (const auto& [key, value] : section.values)
        if (isUnit(key) && !isUnit(lowered(value))) items.push_back({numberAtEnd(value), key});
        else items.push_back({numberAtEnd(key), value});
    std::ranges::stable_sort(items, {}, &Item::place);
    for (const auto& [place, names] : items) {
        constexpr std::string_view between = " \t\r\v\f,|";
        for (std::size_t at = names.find_first_not_of(between); at != names.npos;) {
            const std::size_t end = std::min(names.find_first_of(between, at), names.size());
            if (const std::string word = lowered(names.substr(at, end - at)); isUnit(word)) add(word, menu);
            at = names.find_first_not_of(between, end);
        }
    }
}

// One file, whose lists belong to the units that its sections are called like, or to its owner.
struct MenuFile {
    std::string owner;
    bool ownsAll = false;

    void addTo(BuildLists& lists, const tdf::Node& sections, const IsUnit& isUnit) const {
        for (const auto& [name, section] : sections.orderedChildren()) {
            const std::string own(name);
            addUnitsOf(*section, isUnit, lists[!ownsAll && isUnit(own) ? own : owner].units);
            addTo(lists, *section, isUnit);
        }
    }
};

Menu readBuildPages(const Vfs& data, const std::string& builder, const IsUnit& isUnit) {
    Menu menu;
    for (int page = 1;; ++page) {
        const std::string file = "guis/" + builder + std::to_string(page) + ".gui";
        if (!data.has(file)) return menu;
        try {
            const tdf::Node screen = tdf::parseText(data.read(file), file);
            for (const auto& [name, gadget] : screen.orderedChildren()) {
                // Some files keep the name in a section of its own.
                std::vector<const tdf::Node*> places{gadget};
                for (const auto& child : gadget->orderedChildren()) places.push_back(child.second);
                for (const tdf::Node* place : places) {
                    const std::string unit = lowered(place->valueOr("name", ""));
                    if (unit != builder && isUnit(unit)) add(unit, menu);  // the screen itself has its name
                }
            }
        } catch (const std::runtime_error&) {
            // The other pages still have their units.
        }
    }
}

}  // namespace

BuildLists readBuildLists(const Vfs& data, std::string_view folder, const IsUnit& isUnit,
                          std::vector<std::string>& faults) {
    std::set<std::string> files;  // two machines may spell, and so list, the same files differently
    for (const std::string& file : data.list(folder))
        if (vpath::extension(file) == ".tdf") files.insert(vpath::key(file));
    BuildLists lists;
    for (const std::string& file : files) {
        const std::string stem(vpath::stem(file));
        const std::string_view above(file.data(), file.size() - vpath::filename(file).size() - 1);
        MenuFile menu{std::string(vpath::filename(above)), true};
        if (!isUnit(menu.owner)) {
            menu = {stem, false};
        } else if (isUnit(stem)) {
            BuildList& list = lists[menu.owner];
            add(stem, list.units);
            list.inOrder = false;
        }
        try {
            menu.addTo(lists, tdf::parseText(data.read(file), file), isUnit);
        } catch (const std::runtime_error& fault) {
            faults.push_back(std::string(fault.what()) + "; its build menus are left out");
        }
    }
    std::erase_if(lists, [](const auto& entry) { return entry.second.units.empty(); });
    return lists;
}

Menu buildMenuOf(const std::string& builder, const BuildLists& lists, const Vfs& data, const IsUnit& isUnit) {
    Menu menu = readBuildPages(data, builder, isUnit);
    const auto found = lists.find(builder);
    if (found == lists.end()) return menu;
    const auto& [units, inOrder] = found->second;
    // A list that leaves nothing out gives the order as well: how screens are laid out is a matter of taste.
    const auto isListed = [&](const std::string& unit) {
        return std::ranges::find(units, unit) != units.end();
    };
    if (inOrder && std::ranges::all_of(menu, isListed)) return units;
    for (const std::string& unit : units) add(unit, menu);
    return menu;
}

}  // namespace vh::hpi
