#include "sim/types/type_registry.h"

#include "base/ascii.h"
#include "data/archives/build_menus.h"
#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"
#include "data/text/keys.h"
#include "sim/types/type_file.h"
#include "sim/types/unit_reader.h"

#include <optional>
#include <string_view>
#include <unordered_map>

namespace vh::sim {
namespace {

// In the order of their name keys: two machines may spell, and so list, the same files differently.
std::vector<std::string> filesOf(const hpi::Vfs& data, std::string_view folder, std::string_view extension) {
    std::vector<std::string> files;
    for (const std::string& file : data.list(folder))
        if (std::string key = hpi::MountSet::key(file); key.ends_with(extension))
            files.push_back(std::move(key));
    std::ranges::sort(files);
    return files;
}

// Calls `use` with the parsed file. A fault becomes a line that ends with the `loss`.
template <class Use>
void readText(const hpi::Vfs& data, const std::string& file, std::string_view loss,
              std::vector<std::string>& faults, Use use) {
    auto fault = readTypeFile(data, file, [&](const Bytes& text) { use(tdf::parseText(text, file)); });
    if (fault) faults.push_back(fault->append("; ").append(loss));
}

// All else that a movement class says is a number, and a text of several words is only for show.
bool isClassName(std::string_view value) {
    return value.find(' ') == value.npos && value.find_first_not_of("+-.0123456789") != value.npos;
}

void settleClassNames(const std::string& file, std::vector<std::pair<std::string, tdf::Node>>& classes) {
    tdf::Spelling::Sections sections;
    std::map<std::pair<std::string, std::string>, int> uses;  // of a key's value
    for (auto& [name, section] : classes) {
        sections.push_back(&section);
        for (const auto& [key, value] : section.values) ++uses[{key, lowered(value)}];
    }
    // What several classes have in common names none of them.
    tdf::Spelling(file, {}).settle(guessed::moveClassName, sections, [&](const tdf::Clue& clue) {
        return isClassName(clue.value) && uses[{clue.key, lowered(clue.value)}] == 1;
    });
}

// Who bears a word, and the word's rank among his own: 0 for a type's name, then its categories in their
// order.
struct Bearer {
    std::uint16_t type = 0;
    std::uint32_t rank = 0;
};
using Bearers = std::unordered_map<std::string_view, std::vector<Bearer>>;

Bearers bearersOf(const std::vector<UnitType*>& types) {
    Bearers bearers;
    for (const UnitType* type : types) {
        std::uint32_t rank = 0;
        bearers[type->name].push_back({type->index, rank});
        for (const std::string& word : type->categories) bearers[word].push_back({type->index, ++rank});
    }
    return bearers;
}

// What a weapon does to each type: by the first of the type's words that the weapon lists.
std::vector<std::int32_t> damageRowOf(const Weapon& weapon, const Bearers& bearers, std::size_t types) {
    std::vector<std::int32_t> row(types, weapon.defaultDamage);
    std::vector<std::uint32_t> ranks(types, UINT32_MAX);
    for (const auto& [word, damage] : weapon.damages)
        if (const auto found = bearers.find(word); found != bearers.end())
            for (const Bearer bearer : found->second)
                if (bearer.rank < ranks[bearer.type])
                    ranks[bearer.type] = bearer.rank, row[bearer.type] = damage;
    return row;
}

}  // namespace

void TypeRegistry::clear() {
    byName.clear(), laterOnes.clear();
    moveClasses.clear();
    weaponTable.weapons.clear();
    faults.clear();
}

void TypeRegistry::loadMoveInfo(const hpi::Vfs& data, std::string_view path) {
    const std::string file = hpi::MountSet::key(std::string(path));
    readText(data, file, "units use their own terrain limits", faults, [&](const tdf::Node& root) {
        std::vector<std::pair<std::string, tdf::Node>> classes;
        for (const auto& [name, section] : root.orderedChildren()) classes.emplace_back(name, *section);
        settleClassNames(file, classes);
        for (const auto& [sectionName, section] : classes) {
            MoveClass read = readLimits(section);
            const std::string name = section.valueOr(guessed::moveClassName, "");
            read.name = lowered(isClassName(name) ? name : sectionName);
            const std::string key = read.name;
            if (!moveClasses.try_emplace(key, std::move(read)).second)
                faults.push_back(file + ": movement class " + key + " is already defined");
        }
        // Some units may call a class what its section is called.
        for (const auto& [sectionName, section] : classes)
            if (const auto known = moveClasses.find(lowered(section.valueOr(guessed::moveClassName, "")));
                known != moveClasses.end())
                moveClasses.try_emplace(lowered(sectionName), known->second);
    });
}

void TypeRegistry::loadDir(const hpi::Vfs& data, std::string_view folder) {
    for (const std::string& file : filesOf(data, "weapons", ".tdf"))
        readText(data, file, "its weapons are left out", faults, [&](const tdf::Node& root) {
            for (const auto& [name, section] : root.orderedChildren()) {
                const auto [weapon, isNew] = weaponTable.weapons.try_emplace(lowered(name));
                if (isNew) weapon->second = readWeapon(*section, name);
                else faults.push_back(file + ": weapon " + weapon->first + " is already defined");
            }
        });
    std::uint16_t index = 0;
    for (auto& [name, weapon] : weaponTable.weapons) weapon.index = index++;

    std::vector<UnitFile> units;
    for (const std::string& file : filesOf(data, folder, ".fbi"))
        readText(data, file, "unit left out", faults, [&](tdf::Node&& root) {
            const auto unitInfo = root.children.find("unitinfo");
            if (unitInfo == root.children.end()) throw std::runtime_error("no UNITINFO section");
            units.push_back({file, std::move(unitInfo->second)});
        });
    const TypeSources sources{data, moveClasses, weaponTable, faults};
    settleUnitKeys(units, sources);
    for (const UnitFile& unit : units) addType(readUnit(unit, sources), unit.path);
    numberTypes();
}

void TypeRegistry::addType(UnitType type, const std::string& path) {
    constexpr std::size_t most = 65535, longestName = 16;  // of a 16-bit index, and of a command
    if (byName.size() + laterOnes.size() == most) throw std::runtime_error("more than 65535 unit types");
    const std::string name = type.name;
    if (name.size() > longestName) faults.push_back(path + ": no command can carry the long name " + name);
    if (byName.try_emplace(name, std::move(type)).second) return;
    faults.push_back(path + ": unit " + name + " is already defined");
    laterOnes.try_emplace(lowered(vpath::stem(path)), std::move(type));
}

// Gives every type its index and every weapon its damage to each of them.
void TypeRegistry::numberTypes() {
    std::vector<UnitType*> all;
    for (auto* types : {&byName, &laterOnes})
        for (auto& [name, type] : *types) {
            type.index = static_cast<std::uint16_t>(all.size());
            all.push_back(&type);
        }
    const Bearers bearers = bearersOf(all);
    for (auto& [key, weapon] : weaponTable.weapons) {
        if (weapon.damages.empty()) continue;
        weapon.damageRow =
            std::make_shared<const std::vector<std::int32_t>>(damageRowOf(weapon, bearers, all.size()));
    }
    for (UnitType* type : all)
        for (Weapon& weapon : type->weapons) weapon.damageRow = weaponTable.weapons.at(weapon.key).damageRow;
}

void TypeRegistry::loadBuildTree(const hpi::Vfs& data, std::string_view folder) {
    const hpi::IsUnit isUnit = [this](const std::string& name) { return byName.contains(name); };
    const hpi::BuildLists lists = hpi::readBuildLists(data, folder, isUnit, faults);
    bool buildersExist = false, menusExist = false;
    for (auto& [name, type] : byName) {
        if (!type.builder) continue;
        buildersExist = true;
        type.buildOptions = hpi::buildMenuOf(name, lists, data, isUnit);
        menusExist |= !type.buildOptions.empty();
    }
    if (buildersExist && !menusExist) faults.push_back(std::string(folder) + ": no build menus found");
}

const UnitType* TypeRegistry::find(std::string_view name) const {
    const auto found = byName.find(lowered(name));
    return found == byName.end() ? nullptr : &found->second;
}

const std::vector<std::string>& TypeRegistry::buildable(std::string_view builder) const {
    static const std::vector<std::string> none;
    const UnitType* type = find(builder);
    return type ? type->buildOptions : none;
}

std::vector<const UnitType*> TypeRegistry::combatUnits(std::string_view side) const {
    std::vector<const UnitType*> result;
    for (const auto& [name, type] : byName)
        if (sameName(type.side, side) && type.maxVelocity > Fixed{} && !type.weapons.empty() &&
            !type.commander && !type.builder && !type.isFeature && !type.kamikaze)
            result.push_back(&type);
    return result;
}

const MoveClass* TypeRegistry::moveClass(std::string_view name) const {
    const auto found = moveClasses.find(lowered(name));
    return found == moveClasses.end() ? nullptr : &found->second;
}

std::size_t TypeRegistry::moveClassCount() const {
    return static_cast<std::size_t>(std::ranges::count_if(
        moveClasses, [](const auto& entry) { return entry.first == entry.second.name; }));
}

}  // namespace vh::sim
