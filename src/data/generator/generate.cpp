/*
 * Turns a recipe into a map by building it, judging it and, when needed, building it again.
 * generate cleans the recipe, checks that its world can be made and reads the materials once;
 * build then lays the terrain, dresses it with features and returns the map with a verdict.
 * Section worlds are laid from loaded sections, harvested worlds from pieces through a Quilt. The
 * remaining functions answer which worlds the game data allows and which files a map depends on.
 */
#include "data/generator/generate.h"

#include "data/archives/vfs.h"
#include "data/generator/features/dressing.h"
#include "data/generator/features/verdict.h"
#include "data/generator/harvest/cache.h"
#include "data/generator/map_id.h"
#include "data/generator/pieces/piece_world.h"
#include "data/generator/terrain/section_world.h"
#include "platform/float_state.h"

#include <algorithm>
#include <optional>
#include <stdexcept>

namespace vh::mapgen {

namespace {

// What is read once for all builds of a map.
struct Materials {
    // A reference, so the GameFiles in generate must live as long as the materials.
    const GameFiles& files;
    Colours colours;
    FeatureLists features;
    std::optional<Stock> sections;  // None on a harvested world.
};

struct Built {
    Result result;
    Verdict verdict;
};

Built build(const Params& recipe, const Materials& materials, const Attempt& attempt, const StopToken& stop) {
    Draft draft(recipe, attempt, stop);
    // Declared outside the branch because the carried features are fetched from it later. It stays
    // empty on a section world.
    std::optional<Quilt> quilt;
    if (materials.sections) laySections(draft, *materials.sections, materials.colours);
    else layPieces(quilt.emplace(draft, materials.files, materials.colours), materials.features);

    Dressing dressing(draft, materials.features);
    dressing.placeMetal();
    dressing.placeVents();
    // The order of these calls is part of the map: carried features come after metal and vents,
    // and before trees and rocks. Recipes of versions without them skip this step.
    if (quilt && draft.has(versions::carriedFeatures)) dressing.carryOver(*quilt);
    dressing.placeTrees();
    dressing.placeRocks();

    // Must come before finish, which takes the draft over.
    const Verdict verdict = judge(draft, dressing.obstacles());
    return {finish(std::move(draft)), verdict};
}

bool isAvailable(std::uint8_t world, const GameFiles& files) {
    if (harvest::rules(world)) return harvest::hasSourceMaps(world, files);
    return world < worlds::count && !sectionPaths(world, files).empty();
}

std::string whyUnavailable(std::uint8_t world, const GameFiles& files) {
    if (harvest::rules(world))
        return "random " + std::string(worldTitle(world)) +
               " maps are cut from the game's own maps of that world, which this game data does not have";
    // Some sections exist, just none for this world, so the message differs from the one for data
    // without any.
    if (!files.list("sections", ".sct").empty()) return noSectionsFor(world);
    return "random maps need Varnholt terrain sections (sections/*.sct), which this game data does not have";
}

}  // namespace

Result generate(const Params& asked, const hpi::Vfs& data, const StopToken& stop) {
    const platform::FloatState floats;
    // Everything below uses the sanitized recipe, never the one that was asked for.
    const Params recipe = sanitize(asked);
    const GameFiles files(data);
    if (!isAvailable(recipe.world, files)) throw std::runtime_error(whyUnavailable(recipe.world, files));
    Materials materials{files, Colours(files), readFeatureLists(recipe, files), std::nullopt};
    if (!harvest::rules(recipe.world))
        materials.sections = loadSections(recipe.world, files, materials.colours);

    // Each attempt leaves out more of what can part the players. The last one is taken as it comes.
    for (int number = 0;; ++number) {
        Built built = build(recipe, materials, {number, number < Attempt::last}, stop);
        // Repeats the same attempt with its second field off, when the features that came with the
        // pieces are to blame. The new verdict then replaces the old one.
        if (built.verdict.redo) built = build(recipe, materials, {number, false}, stop);
        // Accepting the last number whatever its verdict is what ends the loop.
        if (built.verdict.ok || number == Attempt::last) return std::move(built.result);
    }
}

tnt::Map genOrLoad(const hpi::Vfs& data, const std::string& name) {
    return isGeneratedMapId(name) ? generate(parseMapId(name), data).map
                                  : tnt::Map::load(data.read(name), name);
}

bool worldAvailable(std::uint8_t world, const hpi::Vfs& data) { return isAvailable(world, GameFiles(data)); }

std::uint8_t nextAvailableWorld(std::uint8_t world, int direction, const hpi::Vfs& data) {
    // Going back is done by adding count - 1, which keeps the sum from turning negative: with n
    // worlds, one step back from 0 gives (0 + n - 1) % n = n - 1. A direction of 0 goes forwards.
    const int step = direction < 0 ? worlds::count - 1 : 1;
    for (int steps = 1; steps < worlds::count; ++steps) {
        const auto next = static_cast<std::uint8_t>((world + steps * step) % worlds::count);
        if (worldAvailable(next, data)) return next;
    }
    // A number that names no world cannot stay, so it becomes the green one.
    return world < worlds::count ? world : worlds::green;
}

std::vector<std::string> assetPaths(const hpi::Vfs& data) {
    const GameFiles files(data);
    std::vector<std::string> paths;
    // Stops at the first world with harvest rules, so section worlds must have the lowest numbers.
    for (std::uint8_t world = 0; !harvest::rules(world); ++world)
        for (std::string& path : sectionPaths(world, files)) paths.push_back(std::move(path));
    // The palette belongs here because tile shades are computed from it.
    if (files.sizeOf(palettePath)) paths.emplace_back(palettePath);
    std::ranges::sort(paths);
    return paths;
}

std::uint64_t harvestManifest(const hpi::Vfs& data) { return harvest::candidates(GameFiles(data))->manifest; }

void clearHarvestCache() { harvest::clearCache(); }

}  // namespace vh::mapgen
