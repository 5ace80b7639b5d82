#include "tests/soak/fixture.h"

#include "data/generator/map_id.h"
#include "demo/writers/crt.h"
#include "net/packages/map_package.h"
#include "server/rooms/rules.h"
#include "tests/support/server/rig.h"

#include <algorithm>

namespace vh::soak {

namespace {

// Four squads that fight, and whose losses are made good. It has no end, because the server does not wait
// for a player who has lost.
Bytes endlessBrawl() {
    enum Condition { UnitsInRegionBelow = 16, RandomPercent = 23 };
    enum Action { CreateUnit = 7, ShowMessage = 13 };
    constexpr int squad = 12;
    demo::CrtFile file;
    file.rules[0] = {{{{RandomPercent, {"10"}}}, {{ShowMessage, {"All players", "Fight on."}}}}};
    for (int seat = 0; seat < seatsAtTable; ++seat) {
        const int col = 8 + 36 * (seat % 2), row = 12 + 32 * (seat / 2);
        const std::string home = "home" + std::to_string(seat);
        file.regions.push_back({home, col, row, col + 12, row + 8});
        file.units.push_back({"tarcmd", "", col, row - 4, seat, 0});
        for (int i = 0; i < squad; ++i)
            file.units.push_back({"tarwlk", "", col + 3 * (i % 4), row + 3 * (i / 4), seat, 0});
        file.rules[1 + seat] = {{{{UnitsInRegionBelow, {std::to_string(squad), "", "anywhere"}}},
                                 {{CreateUnit, {"tarwlk", home}}}}};
    }
    return demo::writeCrt(file);
}

// The files of a small map under a name that no installation has.
hpi::FileMap renamedMap(const std::string& stem) {
    constexpr std::string_view original = "maps/plainfield";
    hpi::FileMap files;
    for (const auto& [path, bytes] : *test::demoPackage("plainfield")->files)
        files[path.starts_with(original) ? "maps/" + stem + path.substr(original.size()) : path] = bytes;
    return files;
}

Fixture packaged(std::string title, const std::string& stem, const hpi::FileMap& files) {
    const auto package = net::maps::decode(net::maps::encode("maps/" + stem + ".tnt", files), "");
    const std::string listedAs = stem + " [" + package->digest.substr(0, 16) + "]";
    return {std::move(title), listedAs, package, {}};
}

std::string freshStem(std::mt19937& random) { return "soak" + std::to_string(random() % 1000000000); }

Fixture plainMap(std::mt19937& random) {
    const std::string stem = freshStem(random);
    return packaged("plain map", stem, renamedMap(stem));
}

Fixture scenario(std::mt19937& random) {
    const std::string stem = freshStem(random);
    hpi::FileMap files = renamedMap(stem);
    Bytes& header = files.at("maps/" + stem + ".ota");
    const ByteView mark = viewOf("hasscenario=1;");
    header.insert(std::ranges::find(header, '{') + 1, mark.begin(), mark.end());
    files["maps/" + stem + ".crt"] = endlessBrawl();

    Fixture fixture = packaged("scenario", stem, files);
    fixture.rules.mapScenario = fixture.rules.commanderContinues = 1;
    return fixture;
}

// The worlds that are cut from other maps are left out: the server keeps their pieces for good, which would
// pass for a leak when one first comes up late in a run.
Fixture generatedMap(std::mt19937& random) {
    mapgen::Params recipe{.seed = random(), .players = seatsAtTable};
    mapgen::changeWorld(recipe, static_cast<std::uint8_t>(random() % mapgen::worlds::acid));
    for (const mapgen::Slider slider : mapgen::sliderOrder)
        mapgen::sliderValue(recipe, slider) = static_cast<std::uint8_t>(random());
    return {"generated map", mapgen::encodeMapId(recipe), nullptr, {}};
}

}  // namespace

Fixture FixtureDeck::deal(std::mt19937& random) {
    constexpr Fixture (*maps[])(std::mt19937&) = {plainMap, scenario, generatedMap};
    if (cards.empty()) {
        cards = {0, 1, 2, 3, 4, 5};
        std::ranges::shuffle(cards, random);
    }
    const std::size_t card = cards.back();
    cards.pop_back();

    Fixture fixture = maps[card / 2](random);
    const bool rirozo = card % 2 == 1;
    if (rirozo) fixture.rules.pathfindingMode = net::PathfindingMode::Rirozo;
    fixture.title += rirozo ? ", Rirozo" : ", Retail";
    return fixture;
}

}  // namespace vh::soak
