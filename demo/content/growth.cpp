#include "demo/content/growth.h"

#include "demo/art/plants.h"
#include "demo/art/stones.h"
#include "demo/writers/tdf.h"

namespace vh::demo {

namespace {

struct Kind {
    std::string_view name, file, group;  // animation file and text file without their endings
    int footprint;
    std::string_view keys;
    std::vector<GafFrame> frames;
    GafFrame shadow = {};
    std::vector<GafFrame> burning = {};
};

constexpr std::string_view treeKeys =
    "category=trees;description=Tree;height=30;blocking=1;reclaimable=1;energy=120;damage=60;flamable=1;"
    "spreadchance=35;sparktime=4;seqnamefrontflame=blaze;seqnamebackflame=backblaze;featureburnt=alderstump;"
    "featuredead=alderlog;";
constexpr std::string_view reedKeys =
    "category=plants;description=Reeds;height=8;blocking=0;reclaimable=1;energy=20;damage=10;flamable=1;"
    "spreadchance=50;sparktime=2;";
constexpr std::string_view woodKeys =
    "category=wood;height=6;blocking=0;reclaimable=1;energy=20;damage=30;flamable=0;";
constexpr std::string_view rockKeys =
    "category=rocks;description=Boulder;height=16;blocking=1;reclaimable=1;metal=25;damage=400;";
constexpr std::string_view oreKeys =
    "category=metal;description=Ore;height=0;blocking=0;reclaimable=0;indestructible=1;metal=250;";
constexpr std::string_view ventKeys =
    "category=steamvents;description=Steam "
    "vent;height=0;blocking=0;reclaimable=0;indestructible=1;geothermal=1;"
    "animating=1;";
constexpr std::string_view wreckKeys =
    "category=corpses;description=Old "
    "pump;height=12;blocking=1;reclaimable=1;resurrectable=1;metal=60;damage=300;";

constexpr Ramp stone{22, 13};  // the middle of the greys: no rock is as dark or as light as steel

std::vector<Kind> makeKinds() {
    std::vector<Kind> kinds;
    // Trees stand on a grid of cells. Each kind grows a little beside the middle of its own, or woods would
    // look like orchards.
    auto tree = [&](std::string_view name, Ramp leaves, double width, double drop, int aside, int down) {
        const Plant plant =
            growTree(leaves, width, width * 1.2, drop, static_cast<std::uint32_t>(kinds.size()) + 1);
        Kind kind{
            name,           "greentrees", "trees", 1, treeKeys, {drawTree(plant)}, drawTreeShadow(plant),
            burnTree(plant)};
        auto move = [&](GafFrame& frame) { frame.xOffset -= aside, frame.yOffset -= down; };
        move(kind.frames.front()), move(kind.shadow);
        for (GafFrame& frame : kind.burning) move(frame);
        kinds.push_back(std::move(kind));
    };
    tree("alder1", colors::wood, 22, 0, 4, -4);
    tree("alder2", colors::wood, 27, 0, -5, 2);
    tree("alder3", colors::wood, 32, 0, 5, 4);
    tree("alder4", colors::wood, 38, 0, -2, -3);
    tree("willow1", colors::grass, 31, 1, -4, 5);
    tree("willow2", colors::grass, 38, 1, 4, -2);
    kinds.push_back({"alderstump", "greentrees", "trees", 1, woodKeys, {drawStump(false)}});
    kinds.push_back({"alderlog", "greentrees", "trees", 1, woodKeys, {drawStump(true)}});
    kinds.push_back({"reeds1", "greentrees", "trees", 1, reedKeys, {drawReeds(colors::sand, 3)}});
    kinds.push_back({"reeds2", "greentrees", "trees", 1, reedKeys, {drawReeds(colors::grass, 4)}});
    constexpr double widths[] = {18, 24, 30};
    constexpr std::string_view boulders[] = {"boulder1", "boulder2", "boulder3"};
    for (int i = 0; i < 3; ++i)
        kinds.push_back({boulders[i],
                         "greenrocks",
                         "rocks",
                         i == 2 ? 2 : 1,
                         rockKeys,
                         {drawBoulder(stone, widths[i], 3 + static_cast<std::uint32_t>(i))},
                         drawBoulderShadow(widths[i])});
    kinds.push_back({"brassore1", "ore", "rocks", 3, oreKeys, {drawOre(colors::earth, colors::brass, 1)}});
    kinds.push_back({"brassore2", "ore", "rocks", 3, oreKeys, {drawOre(colors::earth, colors::brass, 2)}});
    kinds.push_back({"aquaore1", "ore", "rocks", 3, oreKeys, {drawOre(colors::water, colors::brass, 3)}});
    kinds.push_back({"sluicevent", "vent", "rocks", 2, ventKeys, drawVent(colors::earth)});
    return kinds;
}

const std::vector<Kind>& kinds() {
    static const std::vector<Kind> made = makeKinds();
    return made;
}

TdfSection describe(const Kind& kind) {
    TdfSection text{std::string(kind.name), {}, {}};
    const std::string name(kind.name);
    text.add("world", "green planet");
    text.addAll(kind.keys);
    text.add("footprintx", kind.footprint);
    text.add("footprintz", kind.footprint);
    text.add("filename", kind.file);
    text.add("seqname", name);
    if (kind.shadow.picture.width > 0) text.add("seqnameshad", name + "shad");
    if (!kind.burning.empty()) text.add("seqnameburn", name + "burn");
    return text;
}

}  // namespace

const std::map<std::string, Growth>& growths() {
    static const std::map<std::string, Growth> table = [] {
        std::map<std::string, Growth> all;
        for (const Kind& kind : kinds())
            all[std::string(kind.name)] = {kind.footprint, kind.frames.front(), kind.shadow, kind.burning};
        return all;
    }();
    return table;
}

void addGrowth(Files& files) {
    std::map<std::string, std::vector<TdfSection>> texts;
    std::map<std::string, std::vector<GafSequence>> art;
    for (const Kind& kind : kinds()) {
        texts["features/green/" + std::string(kind.group) + ".tdf"].push_back(describe(kind));
        std::vector<GafSequence>& sequences = art["anims/" + std::string(kind.file) + ".gaf"];
        const std::string name(kind.name);
        sequences.push_back({name, kind.frames});
        if (kind.shadow.picture.width > 0) sequences.push_back({name + "shad", {kind.shadow}});
        if (!kind.burning.empty()) sequences.push_back({name + "burn", kind.burning, false});
    }
    for (const auto& [path, sections] : texts) files[path] = writeTdf(path, sections);
    for (const auto& [path, sequences] : art) files[path] = writeGaf(sequences);
}

}  // namespace vh::demo
