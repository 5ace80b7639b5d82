#include "data/archives/gameplay_digest.h"

#include "base/ascii.h"
#include "data/archives/build_menus.h"
#include "data/archives/mods.h"
#include "data/archives/unit_files.h"
#include "data/art/gaf.h"
#include "data/generator/generate.h"
#include "data/maps/feature_files.h"
#include "data/text/tdf.h"
#include "platform/alloc_count.h"

#include <algorithm>
#include <deque>
#include <future>
#include <map>
#include <set>

namespace vh::hpi {

namespace {

// All that match setup takes from the definition of a feature, but for the times of its animations.
constexpr std::array simulatedKeys = {
    "animating",     "autoreclaimable", "blocking",       "category", "damage",     "decomposetime",
    "energy",        "featureburnt",    "featuredead",    "flamable", "footprintx", "footprintz",
    "geothermal",    "height",          "indestructible", "metal",    "object",     "reclaimable",
    "resurrectable", "sparktime",       "spreadchance"};

// A zero behind every text, so that two fields never run into each other.
void addField(Fnv& digest, std::string_view text) {
    digest.add(text);
    digest.add(std::uint8_t{0});
}

// Digests files in their order. Decoding takes three times as long as digesting, so a few threads read ahead.
void addContents(Fnv& digest, const Vfs& view, const std::map<std::string, std::string>& files) {
    constexpr std::size_t readers = 4, batch = 32;
    using Batch = std::vector<std::pair<const std::string*, std::optional<Bytes>>>;  // name keys and contents
    const auto readBatch = [&view, count = platform::AllocCount::ofThisThread()](auto file, auto end) {
        const platform::AllocCount::Scope counting(count);
        Batch read;
        for (; file != end && read.size() < batch; ++file) {
            // Unreadable here and readable elsewhere gives two digests, as it should.
            read.emplace_back(&file->first, view.tryRead(file->second));
        }
        return read;
    };

    std::deque<std::future<Batch>> ahead;
    auto next = files.begin();
    while (next != files.end() || !ahead.empty()) {
        while (next != files.end() && ahead.size() < readers) {
            ahead.push_back(std::async(readBatch, next, files.end()));
            for (std::size_t i = 0; i < batch && next != files.end(); ++i) ++next;
        }
        for (const auto& [key, bytes] : ahead.front().get()) {
            addField(digest, *key);
            if (bytes) digest.add(*bytes);
        }
        ahead.pop_front();
    }
}

// Menus that are not the lists below canbuild alone, and so depend on screens. Screens are a matter of taste
// otherwise.
void addPageMenus(Fnv& digest, const Vfs& view) {
    std::set<std::string> units;
    for (const std::string& file : view.list("units"))
        if (vpath::extension(file) == ".fbi")
            if (const auto unit = readUnitInfo(view, file)) units.insert(unitNameOf(*unit, file));
    const IsUnit isUnit = [&units](const std::string& name) { return units.contains(name); };
    std::vector<std::string> faults;
    const BuildLists lists = readBuildLists(view, "canbuild", isUnit, faults);
    for (const std::string& builder : units) {
        const std::vector<std::string> menu = buildMenuOf(builder, lists, view, isUnit);
        if (const auto list = lists.find(builder); list != lists.end() && list->second.units == menu)
            continue;
        for (const std::string& unit : menu) {
            addField(digest, builder);
            addField(digest, unit);
        }
    }
}

}  // namespace

Fnv digestFiles(const Vfs& data) {
    const Vfs view = withoutMaps(data);
    std::map<std::string, std::string> files;  // name key to path
    for (const char* folder :
         {"units", "canbuild", "features", "gamedata", "weapons", "scripts", "objects3d", "camps/useonly"})
        for (std::string& path : view.list(folder)) {
            std::string key = MountSet::key(path);
            const bool isMap = key.ends_with(".tnt") || key.ends_with(".ota") || key.ends_with(".crt");
            if (affectsGameplay(key) && !isMap) files.try_emplace(std::move(key), std::move(path));
        }
    if (view.has("anims/vismasks.gaf")) files.try_emplace("anims/vismasks.gaf", "anims/vismasks.gaf");
    for (const std::string& key : mapgen::assetPaths(view)) files.try_emplace(key, key);

    Fnv digest;
    addContents(digest, view, files);
    addPageMenus(digest, view);
    digest.addNumber(mapgen::harvestManifest(view));
    return digest;
}

std::uint64_t digestFeatures(const Vfs& data, Fnv digest) {
    const Vfs view = withoutMaps(data);
    gaf::FeatureBurnTiming timing(view);
    tnt::forEachFeatureFile(view, [&](const tdf::Node& file) {
        // Of sections of one name the last counts in a match, so all of them are here, in their order.
        auto sections = file.orderedChildren();
        std::ranges::stable_sort(sections, {}, &decltype(sections)::value_type::first);
        for (const auto& [name, feature] : sections) {
            addField(digest, name);
            for (const char* simulated : simulatedKeys)
                addField(digest, lowered(feature->valueOr(simulated, "")));
            addField(digest, feature->valueOr("seqnameburn", "").empty() ? "0" : "1");
            addField(digest, std::to_string(timing.burn(*feature)));
            addField(digest, std::to_string(timing.body(*feature, "seqnamedie")));
        }
    });
    return digest.value();
}

std::uint64_t gameplayHash(const Vfs& data) { return digestFeatures(data, digestFiles(data)); }

DigestStep digestStepOf(std::string_view key) {
    // The generator colours its maps with the palette and builds them from sections.
    if (key == "palettes/palette.pal" || (key.starts_with("sections/") && key.ends_with(".sct")))
        return DigestStep::Files;
    // A builder may have its menu from its screens, which are numbered.
    constexpr std::string_view ending = "0.gui";
    if (key.starts_with("guis/") && key.ends_with(ending.substr(1))) {
        const char last = key[key.size() - ending.size()];
        if (last >= '0' && last <= '9') return DigestStep::Files;
    }
    return key.starts_with("anims/") ? DigestStep::Features : DigestStep::None;
}

}  // namespace vh::hpi
