#include "data/archives/sides.h"

#include "base/ascii.h"
#include "data/archives/unit_files.h"
#include "data/archives/vfs.h"
#include "data/text/keys.h"

#include <algorithm>
#include <map>
#include <mutex>
#include <optional>
#include <set>
#include <vector>

namespace vh::sides {

namespace {

struct {
    std::mutex mutex;
    std::vector<Side> sides = {{"ARM", "arm", ""}, {"CORE", "core", ""}};  // until a data set is mounted
} table;

std::string fileOf(const std::string& unit) { return "units/" + lowered(unit) + ".fbi"; }

bool isOf(const Side& side, std::string_view name) {
    return sameName(name, side.name) || sameName(name, side.prefix);
}

// A side whose commander no unit is called like gets its first unit that is marked as one.
void findCommanders(const hpi::Vfs& data, std::vector<Side>& sides) {
    std::map<Side*, std::string> found;  // for the sides that lack one
    for (Side& side : sides)
        if (side.commander.empty() || !data.has(fileOf(side.commander))) found[&side];
    if (found.empty()) return;
    std::set<std::string> files;  // two machines may list them in another order
    for (const std::string& file : data.list("units"))
        if (vpath::extension(file) == ".fbi") files.insert(vpath::key(file));
    for (const std::string& file : files) {
        const std::optional<tdf::Node> unit = hpi::readUnitInfo(data, file);
        if (!unit) continue;
        const std::string name = hpi::unitNameOf(*unit, file);
        const bool marked = unit->numberOr("commander", 0) != 0;
        for (auto& [side, commander] : found)
            if (name == side->commander ||
                (marked && commander.empty() && isOf(*side, unit->valueOr("side", ""))))
                commander = name;
    }
    for (const auto& [side, commander] : found)
        if (!commander.empty()) side->commander = commander;
}

std::vector<Side> readSides(const hpi::Vfs& data) {
    constexpr const char* file = "gamedata/sidedata.tdf";
    tdf::Node root = tdf::parseText(data.read(file), file);
    tdf::Spelling::Sections sections;
    for (auto side = root.children.find("side0"); side != root.children.end();
         side = root.children.find("side" + std::to_string(sections.size())))
        sections.push_back(&side->second);

    tdf::Spelling spelling(file, {guessed::sideName, guessed::sidePrefix, guessed::sideCommander});
    const auto commanderOf = [&](const tdf::Node& side) {
        return hpi::readUnitInfo(data, fileOf(side.valueOr(guessed::sideCommander, "")));
    };
    // A side may name other units of its own too.
    spelling.settle(guessed::sideCommander, sections, [&](const tdf::Clue& clue) {
        const std::optional<tdf::Node> unit = hpi::readUnitInfo(data, fileOf(clue.value));
        return unit && unit->numberOr("commander", 0) != 0;
    });
    spelling.settle(guessed::sideName, sections, [&](const tdf::Clue& clue) {
        const std::optional<tdf::Node> unit = commanderOf(clue.section);
        return unit && sameName(unit->valueOr("side", ""), clue.value);
    });
    spelling.settle(guessed::sidePrefix, sections, [&](const tdf::Clue& clue) {
        return lowered(clue.section.valueOr(guessed::sideCommander, "")).starts_with(lowered(clue.value));
    });

    std::vector<Side> sides;
    for (const tdf::Node* side : sections) {
        const std::string name = side->valueOr(guessed::sideName, "");
        sides.push_back({name, lowered(side->valueOr(guessed::sidePrefix, name)),
                         lowered(side->valueOr(guessed::sideCommander, ""))});
    }
    findCommanders(data, sides);
    return sides;
}

}  // namespace

unsigned load(const hpi::Vfs& data) {
    std::vector<Side> found;
    try {
        found = readSides(data);
    } catch (const std::exception&) {
        // The table in use is better than none. Whoever chooses a data folder is told by validInstall.
    }
    const std::lock_guard lock(table.mutex);
    if (!found.empty()) table.sides = std::move(found);
    return static_cast<unsigned>(table.sides.size());
}

int count() {
    const std::lock_guard lock(table.mutex);
    return static_cast<int>(table.sides.size());
}

Side at(int index) {
    const std::lock_guard lock(table.mutex);
    const std::vector<Side>& sides = table.sides;
    return sides[static_cast<std::size_t>(std::clamp(index, 0, static_cast<int>(sides.size()) - 1))];
}

int find(std::string_view name) {
    const std::lock_guard lock(table.mutex);
    const std::vector<Side>& sides = table.sides;
    for (const auto field : {&Side::name, &Side::prefix})
        for (std::size_t i = 0; i < sides.size(); ++i)
            if (sameName(sides[i].*field, name)) return static_cast<int>(i);
    return -1;
}

std::string commander(int index) { return at(index).commander; }
std::string lowerPrefix(int index) { return at(index).prefix; }

bool isCommander(std::string_view typeName) {
    const std::lock_guard lock(table.mutex);
    return !typeName.empty() && std::ranges::any_of(table.sides, [typeName](const Side& side) {
        return sameName(side.commander, typeName);
    });
}

}  // namespace vh::sides
