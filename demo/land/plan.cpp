#include "demo/land/plan.h"

#include "demo/art/noise.h"
#include "demo/content/growth.h"
#include "demo/writers/tdf.h"

#include <algorithm>

namespace vh::demo {

namespace {

constexpr double startRoom = 7, depositRoom = 2.5, ventRoom = 3.5;  // cells from the middle, level and free

struct Planter {
    const Plan& plan;
    MapFile& map;
    std::vector<bool> taken;

    Planter(const Plan& p, MapFile& m) : plan(p), map(m), taken(m.heights.size()) {}

    std::size_t cell(int col, int row) const { return static_cast<std::size_t>(row) * map.width + col; }
    double rise(int col, int row) const { return map.heights[cell(col, row)] - map.seaLevel; }

    int steepness(int col, int row) const {
        int low = 255, high = 0;
        for (int r = std::max(row - 1, 0); r <= std::min(row + 1, map.height - 1); ++r)
            for (int c = std::max(col - 1, 0); c <= std::min(col + 1, map.width - 1); ++c)
                low = std::min<int>(low, map.heights[cell(c, r)]),
                high = std::max<int>(high, map.heights[cell(c, r)]);
        return high - low;
    }

    std::uint16_t number(const std::string& name) {
        const auto known = std::ranges::find(map.featureNames, name);
        if (known == map.featureNames.end()) map.featureNames.push_back(name);
        return static_cast<std::uint16_t>(std::ranges::find(map.featureNames, name) -
                                          map.featureNames.begin());
    }

    // With its corner at the cell; does nothing where something stands.
    void put(const std::string& name, int col, int row) {
        const int size = growths().at(name).footprint;
        if (col < 0 || row < 0 || col + size > map.width - 2 || row + size > map.height) return;
        for (int r = row; r < row + size; ++r)
            for (int c = col; c < col + size; ++c)
                if (taken[cell(c, r)]) return;
        for (int r = row; r < row + size; ++r)
            for (int c = col; c < col + size; ++c) taken[cell(c, r)] = true;
        map.features[cell(col, row)] = number(name);
    }

    void putAll(const std::string& name, const std::vector<Spot>& spots) {
        const int size = growths().at(name).footprint;
        for (const Spot& spot : spots)
            for (const Spot& place : plan.relief.around(spot))
                put(name, static_cast<int>(place.x - size / 2.0 + 0.5),
                    static_cast<int>(place.z - size / 2.0 + 0.5));
    }

    // Branches do not hang over a track, or nothing wider than a cart could use it.
    void keepOff(const std::vector<double>& tracks) {
        for (int row = 1; row + 1 < map.height; ++row)
            for (int col = 1; col + 1 < map.width; ++col)
                for (int r = row - 1; r <= row + 1; ++r)
                    for (int c = col - 1; c <= col + 1; ++c)
                        if (tracks[cell(c, r)] > 0.1) taken[cell(col, row)] = true;
    }

    void keepFree(Spot middle, double room) {
        for (const Spot& place : plan.relief.around(middle))
            for (int row = 0; row < map.height; ++row)
                for (int col = 0; col < map.width; ++col) {
                    const double dx = col - place.x, dz = row - place.z;
                    if (dx * dx + dz * dz < room * room) taken[cell(col, row)] = true;
                }
    }
};

// How much each cell belongs to a wood; the same for every seat.
std::vector<double> woodsOf(const Plan& plan, const MapFile& map) {
    std::vector<double> woods(map.heights.size());
    const double bare = 0.95 - 1.2 * plan.woods;
    for (int row = 0; row < map.height; ++row)
        for (int col = 0; col < map.width; ++col) {
            const Spot here{static_cast<double>(col), static_cast<double>(row)};
            double grown = 0;
            for (const Spot& p : plan.relief.around(here))
                grown += (noise(p.x / 19, p.z / 19, 91) + 0.45 * noise(p.x / 6, p.z / 6, 92)) /
                         std::sqrt(plan.relief.turns());
            const double dry = map.heights[static_cast<std::size_t>(row) * map.width + col] - map.seaLevel;
            woods[static_cast<std::size_t>(row) * map.width + col] =
                eased(grown, bare, bare + 0.25) * eased(dry, 3, 7);
        }
    return woods;
}

std::vector<double> tracksOf(const Plan& plan, const MapFile& map) {
    std::vector<double> tracks(map.heights.size());
    for (const std::vector<Spot>& course : plan.tracks)
        for (int row = 0; row < map.height; ++row)
            for (int col = 0; col < map.width; ++col) {
                const Spot here = plan.relief.bent({static_cast<double>(col), static_cast<double>(row)});
                double& track = tracks[static_cast<std::size_t>(row) * map.width + col];
                track = std::max(track, 1 - eased(plan.relief.distanceTo(course, here), 0.5, 2.2));
            }
    return tracks;
}

void clear(std::vector<double>& woods, const Plan& plan, const MapFile& map, Spot middle, double room) {
    for (const Spot& place : plan.relief.around(middle))
        for (int row = 0; row < map.height; ++row)
            for (int col = 0; col < map.width; ++col) {
                const double dx = col - place.x, dz = row - place.z;
                woods[static_cast<std::size_t>(row) * map.width + col] *=
                    eased(std::sqrt(dx * dx + dz * dz), room, room + 4);
            }
}

void plant(Planter& planter, const std::vector<double>& woods) {
    const MapFile& map = planter.map;
    static const std::string alders[] = {"alder1", "alder2", "alder3", "alder4"};
    for (int row = 1; row < map.height; ++row)
        for (int col = 1; col < map.width - 2; ++col) {
            // The first of the places that are one by turning decides for all of them.
            std::size_t first = woods.size();
            for (const Spot& p :
                 planter.plan.relief.around({static_cast<double>(col), static_cast<double>(row)}))
                first =
                    std::min(first, planter.cell(static_cast<int>(p.x + 0.5), static_cast<int>(p.z + 0.5)));
            Chance chance(static_cast<std::uint32_t>(first) * 7 + 1);
            const double luck = chance.unit(), rise = planter.rise(col, row);
            const int steep = planter.steepness(col, row);
            if (steep > 30) continue;
            const double wood = woods[planter.cell(col, row)];
            if (luck < wood * 0.42) {
                const int seat = static_cast<int>(first);
                const bool wet =
                    rise < 24 && noise(seat % map.width / 8.0, seat / map.width / 8.0, 95) > 0.12;
                if (wet) planter.put(chance.below(2) ? "willow1" : "willow2", col, row);
                else
                    planter.put(
                        alders[std::clamp(static_cast<int>(wood * 2.4 + chance.between(-0.6, 1.6)), 0, 3)],
                        col, row);
            } else if (rise > -5 && rise < 3 && steep < 16 && noise(col / 5.0, row / 5.0, 94) > 0.1 &&
                       luck > 0.55) {
                planter.put(luck > 0.8 ? "reeds1" : "reeds2", col, row);
            } else if (rise > 4 && luck > 0.9965) {
                planter.put(alders[chance.below(3)], col, row);
            } else if (rise > 2 && luck > (steep > 14 ? 0.965 : 0.9945)) {
                planter.put(steep > 14 && chance.below(2) ? "boulder2"
                            : chance.below(3)             ? "boulder1"
                                                          : "boulder3",
                            col, row);
            }
        }
}

}  // namespace

std::vector<Spot> startsOf(const Plan& plan) { return plan.relief.around(plan.start); }

MapFile buildMap(Plan& plan) {
    Relief& relief = plan.relief;
    for (const Spot& deposit : plan.deposits) relief.plateau(deposit, 1.5, 4, relief.at(deposit));
    for (const Spot& vent : plan.vents) relief.plateau(vent, 3, 4, relief.at(vent));
    relief.plateau(plan.start, startRoom + 2, 7, relief.at(plan.start));

    MapFile map;
    map.width = relief.width(), map.height = relief.height(), map.seaLevel = plan.seaLevel;
    map.heights = relief.heights();
    map.features.assign(map.heights.size(), MapFile::noFeature);

    std::vector<double> woods = woodsOf(plan, map);
    clear(woods, plan, map, plan.start, startRoom + 4);
    for (const Spot& deposit : plan.deposits) clear(woods, plan, map, deposit, depositRoom);
    for (const Spot& vent : plan.vents) clear(woods, plan, map, vent, ventRoom);

    const std::vector<double> tracks = tracksOf(plan, map);
    Planter planter(plan, map);
    for (std::size_t i = 0; i < plan.deposits.size(); ++i)
        planter.putAll(i % 2 ? "brassore2" : "brassore1", {plan.deposits[i]});
    planter.putAll("sluicevent", plan.vents);
    planter.keepOff(tracks);
    planter.keepFree(plan.start, startRoom);
    for (const Spot& deposit : plan.deposits) planter.keepFree(deposit, depositRoom);
    for (const Spot& vent : plan.vents) planter.keepFree(vent, ventRoom);
    plant(planter, woods);

    map.picture =
        paintGround({map.width, map.height, map.seaLevel, map.heights, woods, tracks}, greenMaterials);
    return map;
}

Bytes writeScenario(const Plan& plan, std::string_view path) {
    const std::vector<Spot> starts = startsOf(plan);
    TdfSection header{"GlobalHeader", {}, {}};
    header.add("missionname", plan.title);
    header.add("missiondescription", plan.description);
    header.add("planet", "Green Planet");
    header.add("numplayers", static_cast<double>(starts.size()));
    header.add("size",
               std::to_string(plan.relief.width() / 32) + " x " + std::to_string(plan.relief.height() / 32));
    header.add("tidalstrength", plan.tides);
    header.add("solarstrength", 20);
    header.add("lavaworld", 0.0);
    header.add("killmul", 50);
    header.add("timemul", 0.0);
    header.add("minwindspeed", plan.leastWind);
    header.add("maxwindspeed", plan.mostWind);
    header.add("gravity", 112);
    header.add("schemacount", 1);

    TdfSection schema{"Schema 0", {}, {}};
    schema.addAll(
        "type=Network 1;aiprofile=default;surfacemetal=3;mohometal=40;humanmetal=1000;"
        "computermetal=1000;humanenergy=1000;computerenergy=1000;");
    TdfSection specials{"specials", {}, {}};
    for (std::size_t seat = 0; seat < starts.size(); ++seat) {
        TdfSection special{"special" + std::to_string(seat), {}, {}};
        special.add("specialwhat", "StartPos" + std::to_string(seat + 1));
        special.add("xpos", std::floor(starts[seat].x * 16));
        special.add("zpos", std::floor(starts[seat].z * 16));
        specials.sections.push_back(std::move(special));
    }
    schema.sections.push_back(std::move(specials));
    header.sections.push_back(std::move(schema));
    return writeTdf(path, std::span(&header, 1));
}

}  // namespace vh::demo
