// Each four bytes put one strange number into one unit or weapon of a game mod. Then the types fight for
// three seconds. VH_TEST_INSTALLATION names the demo installation.

#include "base/bytes.h"
#include "data/archives/installation.h"
#include "data/archives/play_data.h"
#include "sim/planes/blocking.h"
#include "sim/planes/placement.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <cstdlib>
#include <stdexcept>

namespace {

using namespace vh;

const char* const installation = std::getenv("VH_TEST_INSTALLATION");

// The demo's unit and weapon files, with the place of every number in them.
struct Original {
    struct Number {
        std::string path;
        std::size_t begin, end;
    };
    Original() : data(hpi::mountRetailRoot(installation, {}, {})) {
        for (const char* const folder : {"units", "weapons"})
            for (const std::string& path : data.list(folder)) {
                const Bytes bytes = data.read(path);
                const std::string text(bytes.begin(), bytes.end());
                for (std::size_t at = 0; (at = text.find('=', at)) != text.npos;) {
                    const std::size_t end = text.find(';', ++at);
                    if (end != text.npos && text.find_first_not_of("-.0123456789 ", at) == end)
                        numbers.push_back({path, at, end});
                }
                texts[path] = text;
            }
    }

    const hpi::Vfs data;
    std::map<std::string, std::string> texts;
    std::vector<Number> numbers;
};

constexpr std::string_view strange[] = {
    "0",      "-1",     "1",    "0.0001", "255",        "256",         "32767", "32768", "65535", "65536",
    "999999", "-32769", "1e30", "nan",    "2147483647", "-2147483648", "1000",  "16384", "4"};

hpi::FileMap modOf(const Original& original, ByteView input) {
    // From behind, so that the places in front stay right.
    std::map<std::size_t, std::string_view, std::greater<>> changes;
    for (; input.size() >= 4 && changes.size() < 64; input = input.subspan(4))
        changes[u32At(input, 0) / std::size(strange) % original.numbers.size()] =
            strange[u32At(input, 0) % std::size(strange)];
    std::map<std::string, std::string> changed;
    for (const auto& [place, value] : changes) {
        const Original::Number& number = original.numbers[place];
        std::string& text = changed.try_emplace(number.path, original.texts.at(number.path)).first->second;
        text.replace(number.begin, number.end - number.begin, value);
    }
    hpi::FileMap mod;
    for (const auto& [path, text] : changed) mod[path] = Bytes(text.begin(), text.end());
    return mod;
}

}  // namespace

// Whatever a mod says, each tick ends, and ends well.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* bytes, std::size_t size) {
    using namespace vh::sim;
    static const Original original;
    if (size < 5) return 0;
    const hpi::Vfs data =
        hpi::mountPlayVfs(installation, modOf(original, {bytes + 1, size - 1}), {}, false, nullptr);
    TypeRegistry types;
    World world;
    try {
        setupRegistry(types, data);
        MatchConfig config;
        config.dataSet = &data;
        config.mapName = "maps/plainfield.tnt";
        config.slots = {{.active = true, .side = 0, .team = 1}, {.active = true, .side = 1, .team = 2}};
        config.pathfinding = bytes[0] % 2 == 0 ? PathfindingMode::Retail : PathfindingMode::Rirozo;
        setupMatch(world, types, config);
    } catch (const std::runtime_error&) {
        return 0;  // A match that does not begin harms nobody.
    }
    world.runtime.wantedWorkers = 0;
    constexpr std::size_t columns = 9, gap = 104;
    std::size_t place = 0;
    for (const auto& [name, type] : types.types()) {
        const auto x = static_cast<float>(gap * (1 + place % columns)),
                   z = static_cast<float>(gap * (1 + place / columns));
        units::spawn(world, &type, x, z, 0.0f, static_cast<int>(place % 2), true);
        if (isStructure(type)) blockFoot(world, type, x, z, true);
        ++place;
    }
    // Buildings of any size overlap here, as no player could place them, so nobody asks whether records
    // agree.
    for (int tick = 0; tick < 90; ++tick) world.tick();
    return 0;
}
