/*
 * Finds the maps that may be cut and boils them down to two numbers. fingerprintOf is the quick
 * one, made from names and sizes, and the cache uses it to tell whether the list must be made
 * again. findCandidates reads the scenario files, notes the world and starts of each accepted map,
 * and builds the manifest along the way. Both go through sorted lists, so equal game files give
 * equal numbers.
 */
#include "data/generator/harvest/candidates.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/archives/fnv.h"
#include "data/archives/virtual_path.h"
#include "data/generator/worlds.h"
#include "data/maps/tnt.h"

#include <set>

namespace vh::mapgen::harvest {

namespace {

// Relies on the harvested worlds filling the numbers from acid to the end.
bool isHarvested(std::string_view key) {
    for (std::uint8_t world = worlds::acid; world < worlds::count; ++world)
        if (worldKey(world) == key) return true;
    return false;
}

std::vector<Cell> startsIn(const tdf::Node& header) {
    constexpr int mostSchemas = 16, cellSide = 16;
    std::vector<Cell> starts;
    for (int number = 0; number < mostSchemas; ++number) {
        const tdf::Node* const schema = header.child("schema " + std::to_string(number));
        const tdf::Node* const specials = schema ? schema->child("specials") : nullptr;
        // Schemas may be missing in the middle, so a gap does not end the search.
        if (!specials) continue;
        for (const auto& [name, special] : specials->orderedChildren())
            if (lowered(special->valueOr("specialwhat", "")).starts_with("startpos"))
                starts.push_back(
                    {special->intOr("xpos", 0) / cellSide, special->intOr("zpos", 0) / cellSide});
    }
    return starts;
}

// Two players make the same random maps only when these are the same on both machines.
void reportSources(const std::set<std::string>& archives) {
    // The set is sorted and free of duplicates, so the same archives give the same text.
    std::string names;
    for (const std::string& archive : archives) names += (names.empty() ? "" : ", ") + archive;
    reportOnce("data: random maps are cut from the maps in " + names);
}

}  // namespace

std::uint64_t fingerprintOf(const GameFiles& files) {
    hpi::Fnv digest(digestStart);
    for (const std::string_view extension : {".ota", ".tnt"})
        for (const std::string& path : files.list("maps", extension)) {
            if (!files.isShipped(path)) continue;
            digest.add(path);
            // A size that cannot be had becomes the largest number, which sets it apart from an
            // empty file with size 0.
            digest.addNumber(files.sizeOf(path).value_or(UINT64_MAX));
        }
    return digest.value();
}

Candidates findCandidates(const GameFiles& files) {
    Candidates found;
    std::set<std::string> archives;
    hpi::Fnv manifest(digestStart);
    for (const std::string& ota : files.list("maps", ".ota")) {
        const std::string tnt = vpath::replaceExtension(ota, ".tnt");
        const std::optional<std::uint64_t> size = files.sizeOf(tnt);
        // Both files must come from the game, or a player's file could change a map that the other
        // half belongs to.
        if (!size || !files.isShipped(ota) || !files.isShipped(tnt)) continue;
        const tdf::Node root = files.readText(ota);
        const tdf::Node* const header = root.child("globalheader");
        if (!header) continue;
        const std::string world = tnt::vhFeatureFolder(header->valueOr("planet", ""));
        // A map without a known world is kept, for its features to decide later. One that names a
        // world made from sections is dropped.
        if (!world.empty() && !isHarvested(world)) continue;

        found.maps.push_back({tnt, world, startsIn(*header)});
        archives.insert(files.archiveOf(tnt));
        manifest.add(tnt);
        // Marks the end of the name, so that its last letters and the number after it cannot be
        // read in two ways.
        manifest.add(std::uint8_t{0});
        manifest.addNumber(*size);
        // The world and the starts come from the scenario file, so its content counts, while the
        // terrain file counts by its size.
        manifest.addNumber(digestOf(files.tryRead(ota).value_or(Bytes{})));
    }
    found.manifest = manifest.value();
    if (files.guessesShipped() && !archives.empty()) reportSources(archives);
    return found;
}

}  // namespace vh::mapgen::harvest
