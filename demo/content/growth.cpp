/*
 * Draws the features of each world once and hands them out in two forms. growWorld makes the kinds
 * of one world, growAll gathers them into regions and adds a relic for all worlds, and regions()
 * keeps the result. From there growths() gives the map builder a table by name, while addGrowth
 * writes the feature texts and animations. Both read the same kinds, so names, footprints and
 * pictures agree. The seeds are fixed numbers, which keeps a feature's shape tied to its place in
 * the lists.
 */
#include "demo/content/growth.h"

#include "demo/art/plants.h"
#include "demo/art/stones.h"
#include "demo/content/worlds.h"
#include "demo/writers/tdf.h"

namespace vh::demo {

namespace {

// One feature. The name serves as section name, as sequence name and as key in growths(), so it
// must be unique across all worlds. Keys are ready TDF text, each ending in a semicolon so that
// more can be appended. A shadow of width 0 and empty burning or dying mean that there is none.
struct Kind {
    std::string name;
    std::string text, art;  // files, without folders and endings
    int footprint;
    std::string keys;
    std::vector<GafFrame> frames;
    GafFrame shadow = {};
    std::vector<GafFrame> burning = {};
    std::vector<GafFrame> dying = {};
};

constexpr std::string_view treeKeys =
    "category=trees;description=Tree;height=30;blocking=1;reclaimable=1;energy=120;damage=60;flamable=1;"
    "spreadchance=35;sparktime=4;seqnamefrontflame=blaze;seqnamebackflame=backblaze;";
constexpr std::string_view spireKeys =
    "category=spires;description=Spire;height=30;blocking=1;reclaimable=1;energy=60;damage=200;";
constexpr std::string_view coralKeys =
    "category=corals;description=Coral;height=9;blocking=0;reclaimable=1;energy=60;damage=60;";
constexpr std::string_view grassKeys =
    "height=8;blocking=0;reclaimable=1;energy=20;damage=10;flamable=1;spreadchance=50;sparktime=2;";
constexpr std::string_view woodKeys =
    "category=wood;height=6;blocking=0;reclaimable=1;energy=20;damage=30;flamable=0;";
constexpr std::string_view rockKeys =
    "category=rocks;description=Boulder;height=16;blocking=1;reclaimable=1;metal=25;damage=400;";
constexpr std::string_view oreKeys =
    "category=metal;description=Ore;height=0;blocking=0;reclaimable=0;indestructible=1;metal=250;";
constexpr std::string_view ventKeys =
    "category=steamvents;description=Steam vent;height=0;blocking=0;reclaimable=0;indestructible=1;"
    "geothermal=1;animating=1;";
constexpr std::string_view wreckKeys =
    "category=corpses;description=Old pump;height=12;blocking=1;reclaimable=1;resurrectable=1;metal=60;"
    "damage=300;";

// Growth stands on a grid of cells. Each kind grows a little beside the middle of its own, or woods would
// look like orchards.
struct Shape {
    double width;
    int aside, down;
};
constexpr Shape trees[] = {{22, 4, -4}, {27, -5, 2}, {32, 5, 4}, {38, -2, -3}};
constexpr Shape bushes[] = {{31, -4, 5}, {38, 4, -2}};

// Takes the shift off the offsets: for {22, 4, -4} xOffset falls by 4 and yOffset rises by 4.
// Shadow and flames move along, or they would part from the picture. Only the first frame is moved
// and dying is left alone, which is enough for trees and bushes: they have one frame and nothing
// in dying.
void moveAnchor(Kind& kind, Shape shape) {
    auto move = [&](GafFrame& frame) { frame.xOffset -= shape.aside, frame.yOffset -= shape.down; };
    move(kind.frames.front()), move(kind.shadow);
    for (GafFrame& frame : kind.burning) move(frame);
}

// Burns down to the stump, or falls and leaves the log, of the world's wood.
Kind growWood(const World& world, std::string name, Ramp leaves, Shape shape, double drop,
              std::uint32_t seed) {
    // Picture, shadow and fire are all drawn from this one plant, so their outlines belong
    // together.
    const Plant plant = growTree(leaves, shape.width, shape.width * 1.2, drop, seed);
    const std::string wood(world.wood());
    std::string keys(treeKeys);
    // These name other features, which growWorld has to add for the same world.
    keys += "featureburnt=" + wood + "stump;featuredead=" + wood + "log;";
    return {std::move(name),
            "trees",
            std::string(world.folder) + "trees",
            1,
            std::move(keys),
            {drawTree(plant)},
            drawTreeShadow(plant),
            burnTree(plant)};
}

Kind growStone(const World& world, std::string name, Ramp stone, Shape shape, std::uint32_t seed) {
    const double width = shape.width * 0.7;
    // Corals get keys that do not block, and an empty shadow, which later steps take as none.
    const bool coral = world.growing == World::Corals;
    return {std::move(name),
            "trees",
            std::string(world.folder) + "trees",
            1,
            std::string(coral ? coralKeys : spireKeys),
            {coral ? drawCoral(stone, width, seed) : drawSpires(stone, width, shape.width * 1.2, seed)},
            coral ? GafFrame{} : drawBoulderShadow(width)};
}

std::vector<Kind> growWorld(const World& world) {
    std::vector<Kind> kinds;
    const std::string art(world.folder), wood(world.wood());
    std::uint32_t seed = 0;
    for (const Shape& shape : trees) {
        const std::string name = numbered(world.tree, static_cast<int>(++seed));
        kinds.push_back(world.growing == World::Trees ? growWood(world, name, world.leaves, shape, 0, seed)
                                                      : growStone(world, name, world.leaves, shape, seed));
        moveAnchor(kinds.back(), shape);
    }
    for (const Shape& shape : bushes) {
        // The seed runs on from the trees, so bushes do not repeat theirs, but the names start
        // again at 1: seed 5 less 4 trees gives 1.
        const std::string name = numbered(world.bush, static_cast<int>(++seed - std::size(trees)));
        // Unlike the trees, bushes are of wood in a world of corals too.
        kinds.push_back(world.growing != World::Spires
                            ? growWood(world, name, world.paleLeaves, shape, 1, seed)
                            : growStone(world, name, world.paleLeaves, shape, seed));
        moveAnchor(kinds.back(), shape);
    }
    // The same condition as for the bushes: wherever growWood was used, its stump and log must
    // exist.
    if (world.growing != World::Spires) {
        kinds.push_back(
            {wood + "stump", "trees", art + "trees", 1, std::string(woodKeys), {drawStump(false)}});
        kinds.push_back({wood + "log", "trees", art + "trees", 1, std::string(woodKeys), {drawStump(true)}});
    }
    // Trodden down, it comes up again as the other kind.
    for (int i = 1; i <= 2; ++i) {
        std::string keys(world.growing == World::Corals ? "category=kelp;" : "category=plants;");
        keys += grassKeys;
        // 3 - i names the other of the two: 1 turns into 2, and 2 into 1.
        keys += "featuredead=" + numbered(world.grass, 3 - i) + ";";
        const Ramp stems = i == 1 ? colors::sand : world.paleLeaves;
        kinds.push_back({numbered(world.grass, i),
                         "trees",
                         art + "trees",
                         1,
                         std::move(keys),
                         {drawReeds(stems, 2 + static_cast<std::uint32_t>(i))}});
    }
    for (int i = 0; i < 3; ++i) {
        // Widths 18, 24 and 30; only the last takes a footprint of 2.
        const double width = 18 + 6 * i;
        kinds.push_back({numbered(world.rock, i + 1),
                         "rocks",
                         art + "rocks",
                         i == 2 ? 2 : 1,
                         std::string(rockKeys),
                         {drawBoulder(world.stone, width, 3 + static_cast<std::uint32_t>(i))},
                         drawBoulderShadow(width)});
        // The smallest is forgotten when nobody looks at it, and the largest takes a moment to break.
        if (i == 0) kinds.back().keys += "nodrawundergray=1;";
        if (i == 2) kinds.back().dying = crumble(kinds.back().frames.front());
    }
    // The few flat things of all worlds share one file each.
    for (int i = 1; i <= 2; ++i)
        kinds.push_back({numbered(world.ore, i),
                         "ground",
                         "ore",
                         3,
                         std::string(oreKeys),
                         {drawOre(world.soil, world.metal, static_cast<std::uint32_t>(i))}});
    // Not every world has ore under water. It is drawn on the colour of the water instead of the
    // soil.
    if (!world.deepOre.empty())
        kinds.push_back({numbered(world.deepOre, 1),
                         "ground",
                         "ore",
                         3,
                         std::string(oreKeys),
                         {drawOre(world.ground.water, world.metal, 3)}});
    kinds.push_back(
        {std::string(world.vent), "ground", "vent", 2, std::string(ventKeys), drawVent(world.soil)});
    return kinds;
}

struct Region {
    std::string folder, planet;
    std::vector<Kind> kinds;
};

std::vector<Region> growAll() {
    std::vector<Region> regions;
    for (const World& world : worlds())
        regions.push_back({std::string(world.folder), std::string(world.planet), growWorld(world)});
    regions.push_back({"all worlds",
                       "all",
                       {{"oldpump_dead",
                         "relics",
                         "relics",
                         2,
                         std::string(wreckKeys),
                         {drawRelic()},
                         drawBoulderShadow(30)}}});
    return regions;
}

// Grown at the first call and kept to the end of the program, so references into it stay valid.
// Threads that call meanwhile wait until it is done.
const std::vector<Region>& regions() {
    static const std::vector<Region> grown = growAll();
    return grown;
}

TdfSection describe(const Kind& kind, const std::string& planet) {
    TdfSection text{kind.name, {}, {}};
    text.add("world", planet);
    text.addAll(kind.keys);
    text.add("footprintx", kind.footprint);
    text.add("footprintz", kind.footprint);
    text.add("filename", kind.art);
    text.add("seqname", kind.name);
    // These three conditions must match those in addGrowth, or a text would name a sequence that
    // its animation file lacks.
    if (kind.shadow.picture.width > 0) text.add("seqnameshad", kind.name + "shad");
    if (!kind.burning.empty()) text.add("seqnameburn", kind.name + "burn");
    if (!kind.dying.empty()) text.add("seqnamedie", kind.name + "die");
    return text;
}

}  // namespace

// Blocking is found by searching the keys, so it has to be spelled "blocking=1" there. Each kind
// needs at least one frame; of a vent's several only the first is kept here.
const std::map<std::string, Growth>& growths() {
    static const std::map<std::string, Growth> table = [] {
        std::map<std::string, Growth> all;
        for (const Region& region : regions())
            for (const Kind& kind : region.kinds)
                all[kind.name] = {
                    region.folder,       kind.footprint, kind.keys.find("blocking=1") != std::string::npos,
                    kind.frames.front(), kind.shadow,    kind.burning};
        return all;
    }();
    return table;
}

void addGrowth(Files& files) {
    std::map<std::string, std::vector<TdfSection>> texts;
    std::map<std::string, std::vector<GafSequence>> art;
    for (const Region& region : regions())
        for (const Kind& kind : region.kinds) {
            // Gathered by path first, because many kinds share a file and writing each at once
            // would replace the one before. Texts lie in the folder of their region, but art does
            // not: "ore" and "vent" collect sequences from all worlds in one file.
            texts["features/" + region.folder + "/" + kind.text + ".tdf"].push_back(
                describe(kind, region.planet));
            std::vector<GafSequence>& sequences = art["anims/" + kind.art + ".gaf"];
            sequences.push_back({kind.name, kind.frames});
            if (kind.shadow.picture.width > 0) {
                // As old tools wrote stills: in capitals, and with a duration that means nothing.
                sequences.push_back({kind.name + "SHAD", {kind.shadow}});
                sequences.back().frames[0].duration = 400;
            }
            if (!kind.burning.empty()) sequences.push_back({kind.name + "burn", kind.burning, false});
            if (!kind.dying.empty()) sequences.push_back({kind.name + "die", kind.dying, false});
        }
    for (const auto& [path, sections] : texts) files[path] = writeTdf(path, sections);
    // An older list that nobody threw away. Of two descriptions the later file counts.
    TdfSection old = texts.at("features/all worlds/relics.tdf").front();
    // The copy keeps its name, so both files describe oldpump_dead. By name oldrelics.tdf sorts
    // before relics.tdf, so in that order the metal of 60 holds and not the 5.
    old.addAll("metal=5;reclaimable=0;");
    files["features/all worlds/oldrelics.tdf"] =
        writeTdf("features/all worlds/oldrelics.tdf", std::span(&old, 1));
    for (const auto& [path, sequences] : art) files[path] = writeGaf(sequences);
}

}  // namespace vh::demo
