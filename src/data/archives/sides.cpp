#include "data/archives/sides.h"

#include "base/ascii.h"
#include "data/archives/vfs.h"
#include "data/text/tdf.h"

#include <algorithm>
#include <mutex>
#include <vector>

namespace vh::sides {

namespace {

struct {
    std::mutex mutex;
    std::vector<Side> sides = {{"ARM", "arm", ""}, {"CORE", "core", ""}};  // until a data set is mounted
} table;

std::vector<Side> readSides(const hpi::Vfs& data) {
    constexpr const char* file = "gamedata/sidedata.tdf";
    const tdf::Node root = tdf::parseText(data.read(file), file);
    std::vector<Side> sides;
    while (const tdf::Node* side = root.child("side" + std::to_string(sides.size()))) {
        const std::string name = side->valueOr("name", "");
        sides.push_back(
            {name, lowered(side->valueOr("prefix", name)), lowered(side->valueOr("commander", ""))});
    }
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
