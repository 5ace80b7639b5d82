/*
 * Builds the tables as TDF sections and files each under its path, with a font at the end. The
 * small builders turn fixed lists into sections, and addTexts calls them in turn and lets the
 * sounds and plans add their own files. The sight tables are computed: sightRays covers a disc of
 * cells with rays, and sightTables writes a quarter of them as text.
 */
#include "demo/art/letters.h"
#include "demo/content/plans.h"
#include "demo/content/sounds.h"
#include "demo/content/units.h"
#include "demo/installation.h"
#include "demo/writers/fnt.h"
#include "demo/writers/tdf.h"

#include <algorithm>
#include <cstdlib>

// The tables of the folder gamedata.
namespace vh::demo {
namespace {

void add(Files& files, const std::string& path, std::span<const TdfSection> sections) {
    files[path] = writeTdf(path, sections);
}

std::vector<TdfSection> sideTable() {
    std::vector<TdfSection> table;
    for (std::size_t i = 0; i < sides.size(); ++i) {
        TdfSection side{"SIDE" + std::to_string(i)};
        side.add("name", sides[i].name);
        side.add("prefix", sides[i].prefix);
        side.add("commander", std::string(sides[i].prefix) + "cmd");
        table.push_back(std::move(side));
    }
    return table;
}

// Land classes name no least depth: even a 0 would tell the computer player that they can swim.
std::vector<TdfSection> moveClasses() {
    // A 0 in shallowest or softSlope means that the key is left out; the other columns are written
    // as they stand.
    struct Row {
        std::string_view name;
        int slope, waterSlope, deepest, shallowest, softSlope;
    };
    constexpr Row rows[] = {
        {"WALK2", 36, 36, 18, 0, 18},    {"TRACK2", 20, 20, 12, 0, 10},   {"TRACK3", 16, 16, 10, 0, 8},
        {"AMPH2", 36, 60, 255, 0, 18},   {"HOVER3", 18, 255, 255, 0, 9},  {"BOAT3", 255, 255, 255, 12, 0},
        {"BOAT4", 255, 255, 255, 16, 0}, {"DEEP3", 255, 255, 255, 24, 0},
    };
    std::vector<TdfSection> classes;
    for (const Row& row : rows) {
        TdfSection text{"CLASS" + std::to_string(classes.size())};
        text.add("name", row.name);
        text.add("maxslope", row.slope);
        text.add("maxwaterslope", row.waterSlope);
        text.add("maxwaterdepth", row.deepest);
        if (row.shallowest > 0) text.add("minwaterdepth", row.shallowest);
        if (row.softSlope > 0) text.add("badslope", row.softSlope);
        classes.push_back(std::move(text));
    }
    return classes;
}

std::vector<TdfSection> computerNames() {
    TdfSection names{"AI_NAMES"};
    constexpr std::string_view list[] = {"Ansel Weir",     "Maud Sluice", "Old Penstock", "Dorrit Culvert",
                                         "The Lockkeeper", "Ira Gravel",  "Widow Flint",  "Tobias Scarp",
                                         "Nell Undertow",  "Crumb"};
    for (std::size_t i = 0; i < std::size(list); ++i) names.add("name" + std::to_string(10 + i), list[i]);
    return {names};
}

std::vector<TdfSection> meteors() {
    TdfSection storm{"DEFAULT"};
    storm.add("meteorweapon", "cinder");
    storm.add("meteorradius", 600);
    storm.add("meteordensity", 0.2);
    storm.add("meteorduration", "8 seconds");  // readers take the number and leave the rest
    storm.add("meteorinterval", "40 seconds");
    return {storm};
}

// ---- how far a unit sees: for each radius the straight lines of cells from its own to the rim

struct Offset {
    int x, z;
    int length2() const { return x * x + z * z; }
};

// Needs b above zero. Division cuts towards zero, so b is added with the sign of a: 3 over 2 gives
// 8 / 4 = 2, and -3 over 2 gives -8 / 4 = -2. Mirrored ends thus get mirrored rays.
int rounded(int a, int b) { return (2 * a + (a < 0 ? -b : b)) / (2 * b); }  // halves away from zero

std::vector<std::vector<Offset>> sightRays(int radius) {
    // The largest whole number below (radius + 0.5) squared, so a cell counts up to half a cell
    // beyond the radius. Radius 2 gives 6: (2, 1) with 5 is in, (2, 2) with 8 is out.
    const int reach2 = radius * (radius + 1), width = 2 * radius + 1;
    const auto inside = [&](int x, int z) { return x * x + z * z <= reach2; };
    std::vector<bool> seen(static_cast<std::size_t>(width * width));
    const auto mark = [&](Offset o) {
        return seen[static_cast<std::size_t>((o.z + radius) * width + o.x + radius)];
    };

    std::vector<std::vector<Offset>> rays;
    const auto cast = [&](Offset end) {
        std::vector<Offset>& ray = rays.emplace_back();
        // One step per cell along the longer axis leaves no holes. The ray starts beside the
        // viewer's cell and ends on end itself: (3, 1) gives (1, 0), (2, 1), (3, 1).
        const int steps = std::max(std::abs(end.x), std::abs(end.z));
        for (int i = 1; i <= steps; ++i) {
            ray.push_back({rounded(end.x * i, steps), rounded(end.z * i, steps)});
            mark(ray.back()) = true;
        }
    };

    // Leaves out the viewer's own cell: a ray to it would be empty, and sightTables asks each ray
    // for its last cell.
    std::vector<Offset> disc;
    for (int z = -radius; z <= radius; ++z)
        for (int x = -radius; x <= radius; ++x)
            if (inside(x, z) && (x != 0 || z != 0)) disc.push_back({x, z});
    for (Offset o : disc)
        if (!inside(o.x + 1, o.z) || !inside(o.x - 1, o.z) || !inside(o.x, o.z + 1) || !inside(o.x, o.z - 1))
            cast(o);
    // The rim's rays leave gaps: fill them from the outside in.
    std::ranges::stable_sort(disc, std::ranges::greater{}, &Offset::length2);
    // A ray to a far gap may pass through nearer ones, so the flag is asked only when a cell's
    // turn comes.
    for (Offset o : disc)
        if (!mark(o)) cast(o);
    return rays;
}

// One quarter is enough: readers turn every line into four.
std::vector<TdfSection> sightTables() {
    constexpr int tables = 18;
    std::vector<TdfSection> text{{"TABLEINFO", {{"numtables", std::to_string(tables)}}}};
    for (int radius = 1; radius <= tables; ++radius) {
        TdfSection table{"TABLE" + std::to_string(radius)};
        for (const std::vector<Offset>& ray : sightRays(radius)) {
            // Takes in the half axis z = 0 but not x = 0, so that quarter turns meet no direction
            // twice. Radius 1 keeps the ends (1, 0) and (1, 1), written as "1,1,0" and "1,1,1".
            if (ray.back().x <= 0 || ray.back().z < 0) continue;
            std::string line = std::to_string(ray.size());
            for (Offset o : ray) line += "," + std::to_string(o.x) + "," + std::to_string(o.z);
            table.add("line" + std::to_string(table.values.size() + 1), line);
        }
        // Must come after the lines, whose numbers are taken from the size of values too.
        table.add("numlines", static_cast<double>(table.values.size()));
        text.push_back(std::move(table));
    }
    return text;
}

}  // namespace

void addTexts(Files& files) {
    add(files, "gamedata/sidedata.tdf", sideTable());
    add(files, "Gamedata/MoveInfo.TDF", moveClasses());
    add(files, "gamedata/ainames.tdf", computerNames());
    add(files, "gamedata/meteor.tdf", meteors());
    add(files, "gamedata/los.tdf", sightTables());
    add(files, "gamedata/sound.tdf", soundClasses());
    add(files, "gamedata/allsound.tdf", interfaceSounds());
    addSounds(files);
    addPlans(files);

    std::vector<Canvas> letters;
    // An int, since a char could never reach 256. Each letter's index in the list is its code.
    for (int code = 0; code < 256; ++code) letters.push_back(letter(static_cast<char>(code)));
    files["fonts/smlfont.fnt"] = writeFnt(letters, letterHeight);
}

}  // namespace vh::demo
