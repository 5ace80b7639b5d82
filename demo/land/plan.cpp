/*
 * Turns one plan into a map and into the scenario text that goes with it. For the map the ground
 * is levelled first, then the heights are fixed as bytes, and planting, blocking and painting
 * follow from those. The scenario reads the plan alone and needs no built map. Both turn the
 * places of the first seat through the same relief, so they agree.
 */
#include "demo/land/plan.h"

#include "demo/art/noise.h"
#include "demo/content/worlds.h"
#include "demo/land/ground.h"
#include "demo/land/planting.h"
#include "demo/writers/tdf.h"

#include <algorithm>

namespace vh::demo {

namespace {

std::vector<double> tracksOf(const Plan& plan, const MapFile& map) {
    std::vector<double> tracks(map.heights.size());
    // Later steps look up cells in this plane by number, so a plan without tracks still gets a
    // full one of zeros.
    if (plan.tracks.empty()) return tracks;
    for (std::size_t i = 0; i < tracks.size(); ++i) {
        const Spot here =
            plan.relief.bent({static_cast<double>(i % map.width), static_cast<double>(i / map.width)});
        // Full wear up to half a cell from the course, none from 2.2 cells on. Where courses
        // cross, the stronger wear counts, not the sum.
        for (const std::vector<Spot>& course : plan.tracks)
            tracks[i] = std::max(tracks[i], 1 - eased(plan.relief.distanceTo(course, here), 0.5, 2.2));
    }
    return tracks;
}

// Roads and fixed blockers take cells on which nothing grows.
void markCells(const Plan& plan, MapFile& map, const std::vector<double>& tracks) {
    // With a highest point of 200, cells from 196 up are closed.
    const int crest = std::ranges::max(map.heights) - 4;
    for (std::size_t i = 0; i < map.features.size(); ++i) {
        // Ore, vents and plants were set before this and keep their cells.
        if (map.features[i] != MapFile::noFeature) continue;
        if (plan.paved && tracks[i] > 0.5) map.features[i] = MapFile::road;
        // Comes second, so a road over a crest is blocked too.
        if (plan.walled && map.heights[i] >= crest) map.features[i] = MapFile::blocked;
    }
}

// One way to play the map: with this many players.
TdfSection schemaFor(const Plan& plan, std::size_t number, int players) {
    TdfSection schema{"Schema " + std::to_string(number), {}, {}};
    schema.add("type", "Network " + std::to_string(number + 1));
    schema.add("aiprofile", plan.aiProfile);
    schema.addAll(
        "surfacemetal=3;mohometal=40;humanmetal=1000;computermetal=1000;"
        "humanenergy=1000;computerenergy=1000;");
    schema.addAll(plan.weather);
    TdfSection specials{"specials", {}, {}};
    const std::vector<Spot> starts = startsOf(plan);
    for (int seat = 0; seat < players; ++seat) {
        TdfSection special{"special" + std::to_string(seat), {}, {}};
        // Both spellings are about.
        special.add("specialwhat", (number == 0 ? "StartPos" : "startpos") + std::to_string(seat + 1));
        // Starts count 16 to a cell: 20.5 becomes 328. The relics below stay in cells, so there
        // 20.5 becomes 20.
        special.add("xpos", std::floor(starts[static_cast<std::size_t>(seat)].x * 16));
        special.add("zpos", std::floor(starts[static_cast<std::size_t>(seat)].z * 16));
        specials.sections.push_back(std::move(special));
    }
    schema.sections.push_back(std::move(specials));

    TdfSection features{"features", {}, {}};
    for (const Spot& relic : plan.relics)
        for (const Spot& place : plan.relief.around(relic)) {
            TdfSection feature{"feature" + std::to_string(features.sections.size()), {}, {}};
            feature.add("featurename", "OldPump_dead");
            feature.add("xpos", std::floor(place.x));
            feature.add("zpos", std::floor(place.z));
            features.sections.push_back(std::move(feature));
        }
    if (!features.sections.empty()) schema.sections.push_back(std::move(features));
    return schema;
}

}  // namespace

std::vector<Spot> startsOf(const Plan& plan) {
    std::vector<Spot> starts;
    for (const Spot& start : plan.starts) {
        std::vector<Spot> round = plan.relief.around(start);
        // Turning gives quarters 0, 1, 2, 3. The swap makes that 0, 2, 1, 3, so the first two
        // seats face each other across the map.
        if (round.size() == 4) std::swap(round[1], round[2]);
        starts.insert(starts.end(), round.begin(), round.end());
    }
    return starts;
}

// Takes a copy of the plan because levelling changes the relief; the caller's stays as it was.
MapFile buildMap(Plan plan) {
    Relief& relief = plan.relief;
    // Each place is levelled at the height it has by then. Starts come last, so their ground wins
    // where it overlaps that of ore or vents.
    for (const Spot& deposit : plan.deposits) relief.plateau(deposit, 1.5, 4, relief.at(deposit));
    for (const Spot& vent : plan.vents) relief.plateau(vent, 3, 4, relief.at(vent));
    for (const Spot& start : plan.starts) relief.plateau(start, 9, 7, relief.at(start));

    MapFile map;
    map.width = relief.width(), map.height = relief.height(), map.seaLevel = plan.seaLevel;
    map.heights = relief.heights();
    map.features.assign(map.heights.size(), MapFile::noFeature);
    const std::vector<double> woods = woodsOf(plan, map), tracks = tracksOf(plan, map);
    plant(plan, map, woods, tracks);
    markCells(plan, map, tracks);
    std::vector<double> shade = woods;
    // Only the picture gets the scaled shade; planting has already used the plain woods. An empty
    // variety leaves the shade as it is.
    for (std::size_t i = 0; i < plan.variety.size(); ++i) shade[i] *= plan.variety[i];
    map.picture = paintGround({map.width, map.height, map.seaLevel, map.heights, shade, tracks, plan.variety},
                              worldOf(plan.planet).ground);
    return map;
}

TdfSection scenarioOf(const Plan& plan) {
    TdfSection header{"GlobalHeader", {}, {}};
    header.add("missionname", plan.title);
    header.add("missiondescription", plan.description);
    // Changes only the name in the header: growth and ground still go by plan.planet.
    header.add("planet", plan.filedUnder.empty() ? plan.planet : plan.filedUnder);
    header.add("numplayers", plan.seats.empty() ? "" : std::to_string(std::ranges::max(plan.seats)));
    // One unit is 32 cells, so 256 by 192 cells gives 8 x 6.
    header.add("size",
               std::to_string(plan.relief.width() / 32) + " x " + std::to_string(plan.relief.height() / 32));
    header.add("tidalstrength", plan.tides);
    header.add("minwindspeed", plan.leastWind);
    header.add("maxwindspeed", plan.mostWind);
    header.addAll("solarstrength=20;killmul=50;timemul=0;gravity=112;");
    header.addAll(plan.more);
    header.add("source", "maps\\" + plan.file + ".tnt");  // as editors leave it; nobody reads it
    header.add("schemacount", static_cast<double>(plan.seats.size()));
    for (std::size_t i = 0; i < plan.seats.size(); ++i)
        header.sections.push_back(schemaFor(plan, i, plan.seats[i]));
    return header;
}

Bytes writeScenario(const Plan& plan, std::string_view path) { return writeTdf(path, {{scenarioOf(plan)}}); }

}  // namespace vh::demo
