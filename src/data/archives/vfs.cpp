/*
 * Answers reads, size queries and listings for virtual paths from stacked sources: overlays in
 * memory, mounted layers, the cache of downloaded maps and a base data set. A path is first turned
 * into its key, then find() picks the source that wins and readFrom() fetches the bytes, so reads,
 * sizes and archive names agree on the file. Listings gather names from the same sources through
 * collect(), while the companions of a map go through mapSource(). Queries take no lock, so
 * addLayer() and refreshMapCache() must be done before other threads ask.
 */
#include "data/archives/vfs.h"

#include "base/ascii.h"
#include "base/files.h"
#include "base/report.h"
#include "platform/large_results.h"

#include <algorithm>
#include <stdexcept>

namespace vh::hpi {

namespace fs = std::filesystem;

void Vfs::addLayer(MountSet set, std::string prefix, bool mapFolder) {
    prefix = MountSet::key(std::move(prefix));
    // The closing slash makes a prefix match whole folder names: "maps" would also claim
    // "mapsold/a.tnt", "maps/" does not. The root keeps its empty prefix, which matches every key.
    if (!prefix.empty() && !prefix.ends_with('/')) prefix += '/';
    layers.push_back({std::move(set), std::move(prefix), mapFolder});
}

std::optional<Vfs::Source> Vfs::find(const std::string& key, bool skipMaps, bool skipOverlays) const {
    // A view with `skipsMaps` set leaves maps out whatever the caller asks for, and the result is
    // handed on to the base below.
    skipMaps |= skipsMaps;
    const auto inOverlay = [&key](const FileMap& files) -> std::optional<Source> {
        const auto file = files.find(key);
        return file == files.end() ? std::nullopt : std::optional(Source{.held = &file->second});
    };
    if (packageOverlay && !skipMaps && !skipOverlays)
        if (const auto source = inOverlay(*packageOverlay)) return source;
    if (modOverlay && !skipOverlays)
        if (const auto source = inOverlay(*modOverlay)) return source;

    // The newest layer stands last and is asked first. The test lowers `i` before the body uses
    // it, so the unsigned index can stop at 0.
    for (std::size_t i = layers.size(); i-- > 0;) {
        const Layer& layer = layers[i];
        // A match on a package sees that package and no other maps, so that all its players see the same.
        if (layer.mapFolder && (skipMaps || packageOverlay)) continue;
        if (!key.starts_with(layer.prefix)) continue;
        // A mount set knows its files without the prefix: in a layer at "kmap/", the key
        // "kmap/a.tnt" is looked up as "a.tnt".
        if (const auto file = layer.set.find(std::string_view(key).substr(layer.prefix.size())))
            return Source{.set = &layer.set, .file = *file};
    }

    if (!skipMaps && !mapCache.empty() && (key.ends_with(".tnt") || key.ends_with(".ota"))) {
        // The cache is keyed by terrain files. A request for "kmap/a.ota" therefore looks up
        // "kmap/a.tnt", and counts as found if that map has a scenario size.
        const auto map = mapCache.find(vpath::replaceExtension(key, ".tnt"));
        const bool isScenario = key.ends_with(".ota");
        if (map != mapCache.end() && (!isScenario || map->second.scenarioSize))
            return Source{.cached = &map->second, .isScenario = isScenario};
    }
    // A package overlay, even an empty one, closes the maps of the base too, all the way down the
    // chain.
    return base ? base->find(key, skipMaps || packageOverlay, skipOverlays) : std::nullopt;
}

bool Vfs::has(std::string_view path, bool skipMaps) const {
    return find(MountSet::key(std::string(path)), skipMaps, false).has_value();
}

std::optional<Bytes> Vfs::readFrom(const Source& source, std::optional<Part> part) {
    if (source.held) {
        ByteView wanted = *source.held;
        // The range is checked before the view is cut, because subspan() has undefined behaviour
        // outside its data.
        if (part) need(wanted, part->offset, part->length, "part");
        if (part) wanted = wanted.subspan(part->offset, part->length);
        Bytes copy;
        platform::reserveLarge(copy, wanted.size());  // the map of a package
        copy.assign(wanted.begin(), wanted.end());
        return copy;
    }
    if (source.set)
        return part ? source.set->readPart(source.file, part->offset, part->length)
                    : source.set->read(source.file);
    // The cache lists a map under a made-up key, so the entry is looked up by the name it has
    // inside its package. The archive is local and closes on return.
    const Archive bundle(source.cached->bundle);
    const Entry* const entry =
        bundle.find(vpath::replaceExtension(source.cached->name, source.isScenario ? ".ota" : ".tnt"));
    if (!entry) return std::nullopt;
    return part ? bundle.readPart(*entry, part->offset, part->length) : bundle.read(*entry);
}

std::optional<Bytes> Vfs::tryRead(std::string_view path, bool skipMaps, bool skipOverlays) const {
    const auto source = find(MountSet::key(std::string(path)), skipMaps, skipOverlays);
    try {
        // Faults of the data arrive as runtime_error and turn into a missing file. Others, such as
        // std::bad_alloc, pass through to the caller.
        return source ? readFrom(*source) : std::nullopt;
    } catch (const std::runtime_error& fault) {
        reportDamaged(path, fault.what());
        return std::nullopt;
    }
}

Bytes Vfs::read(std::string_view path, bool skipMaps) const {
    // A source that is found but yields no bytes ends in the same exception as a path that no
    // source holds.
    if (const auto source = find(MountSet::key(std::string(path)), skipMaps, false))
        if (auto bytes = readFrom(*source)) return std::move(*bytes);
    throw std::runtime_error("not in data set: " + std::string(path));
}

Bytes Vfs::readPart(std::string_view path, std::uint64_t offset, std::uint64_t length) const {
    if (const auto source = find(MountSet::key(std::string(path)), false, false))
        if (auto bytes = readFrom(*source, Part{offset, length})) return std::move(*bytes);
    throw std::runtime_error("not in data set: " + std::string(path));
}

void Vfs::reportDamaged(std::string_view path, std::string_view fault) const {
    std::string place(path);
    // For a file in a layer, the message gives what the mount set names as its source, since a
    // virtual path alone does not tell the player which file on disk to replace.
    if (const auto source = find(MountSet::key(place), false, false); source && source->set)
        place = source->set->sourceOf(source->file);
    // Most faults begin with the name of their file.
    if (sameName(fault.substr(0, path.size()), path) && fault.substr(path.size()).starts_with(": "))
        fault.remove_prefix(path.size() + 2);
    // The path is not to be named twice: for "units/a.fbi", the fault "units/a.fbi: bad number" is
    // down to "bad number" by now. The names are compared first because substr(path.size()) would
    // throw on a shorter fault.
    reportOnce("data: " + place + " is damaged and left out -- " + std::string(fault));
}

void Vfs::reportMissing(std::string_view path) const {
    reportOnce("data: there is no " + std::string(path) + "; the game does without it");
}

std::optional<std::uint64_t> Vfs::sizeOf(std::string_view path, bool skipMaps, bool skipOverlays) const {
    const auto source = find(MountSet::key(std::string(path)), skipMaps, skipOverlays);
    if (!source) return std::nullopt;
    if (source->held) return source->held->size();
    if (source->set) return source->set->sizeOf(source->file);
    // refreshMapCache() noted both sizes, so no package is opened here. find() returns a scenario
    // source only if the scenario size is set.
    return source->isScenario ? source->cached->scenarioSize : source->cached->terrainSize;
}

std::string Vfs::archiveNameOf(std::string_view path, bool skipMaps, bool skipOverlays) const {
    const auto source = find(MountSet::key(std::string(path)), skipMaps, skipOverlays);
    // A file without an entry is not in an archive, so its archive index must not be used below.
    if (!source || !source->set || !source->file.entry) return "";
    const Archive& archive = source->set->openArchives()[static_cast<std::size_t>(source->file.archive)];
    return lowered(utf8(archive.path.filename()));
}

// From the last source that a search asks to the first: the spelling of the newest file stays.
void Vfs::collect(const std::string& folder, bool skipMaps, bool skipOverlays,
                  KeyMap<std::string>& names) const {
    skipMaps |= skipsMaps;
    if (base) base->collect(folder, skipMaps || packageOverlay, skipOverlays, names);
    for (const Layer& layer : layers) {
        if (layer.mapFolder && (skipMaps || packageOverlay)) continue;
        // Either the folder lies inside the layer or the layer inside the folder. With the prefix
        // "kmap/", a listing of "kmap/a/" asks the layer for "a/", while a listing of the root
        // asks for everything in it.
        if (folder.starts_with(layer.prefix))
            layer.set.collect(std::string_view(folder).substr(layer.prefix.size()), layer.prefix, names);
        else if (layer.prefix.starts_with(folder)) layer.set.collect("", layer.prefix, names);
    }
    if (!skipMaps) {
        for (const auto& [key, map] : mapCache) {
            if (!key.starts_with(folder)) continue;
            names[key] = key;
            const std::string scenario = vpath::replaceExtension(key, ".ota");
            if (map.scenarioSize) names[scenario] = scenario;
        }
    }
    if (skipOverlays) return;
    for (const FileMap* overlay : {modOverlay.get(), skipMaps ? nullptr : packageOverlay.get()}) {
        if (!overlay) continue;
        // The keys are sorted, so those of one folder stand together: the loop starts at the first
        // and stops at the first key without the folder in front.
        for (auto file = overlay->lower_bound(folder);
             file != overlay->end() && file->first.starts_with(folder); ++file)
            names[file->first] = file->first;
    }
}

std::vector<std::string> Vfs::list(std::string_view folder, bool skipMaps, bool skipOverlays) const {
    std::string key = MountSet::key(std::string(folder));
    // Without the slash, a listing of "unit" would also take in "units/a.fbi".
    if (!key.empty() && !key.ends_with('/')) key += '/';
    KeyMap<std::string> names;
    collect(key, skipMaps, skipOverlays, names);
    return sortedNames(std::move(names));
}

std::optional<std::pair<std::string, std::shared_ptr<const FileMap>>> Vfs::cachedMap(std::string_view map,
                                                                                     Terrain terrain) const {
    const auto cached = mapCache.find(MountSet::key(std::string(map)));
    if (cached == mapCache.end()) return base ? base->cachedMap(map, terrain) : std::nullopt;

    const Archive package(cached->second.bundle);
    // The sizes are added up before any entry is read, so a package above 256 MiB (256 << 20 =
    // 268435456 bytes) is refused before its contents take memory. The terrain counts even when it
    // is left out.
    std::uint64_t total = 0;
    for (const Entry& entry : package.entries) {
        total += entry.size;
        if (total > 256 << 20) throw std::runtime_error("cached map too large: " + std::string(map));
    }
    // Of two entries of one name the first counts, as everywhere.
    auto files = std::make_shared<FileMap>();
    for (const Entry& entry : package.entries) {
        const std::string key = MountSet::key(entry.name);
        if (entry.isDirectory || (terrain == Terrain::LeftOut && key == cached->second.name)) continue;
        // The key is claimed before the entry is read, so a second entry of the same name is not
        // unpacked at all.
        const auto [file, isNew] = files->try_emplace(key);
        if (isNew) file->second = package.read(entry);
    }
    // The name is that of the terrain inside the package, matching the keys in `files`, not the
    // key of the cache.
    return std::pair(cached->second.name, std::move(files));
}

// Only maps from an archive of a map folder and from the package overlay bring companions of their own; all
// others share the data set.
Vfs::MapSource Vfs::mapSource(const std::string& key) const {
    if (skipsMaps) return {};
    // With a package overlay the search ends here, even if the package lacks the map.
    if (packageOverlay) return {.package = packageOverlay->contains(key) ? packageOverlay.get() : nullptr};
    for (std::size_t i = layers.size(); i-- > 0;) {
        const Layer& layer = layers[i];
        if (!key.starts_with(layer.prefix)) continue;
        const auto file = layer.set.find(std::string_view(key).substr(layer.prefix.size()));
        if (!file) continue;
        // The newest layer that holds the map decides. If that is no map folder, or the map is a
        // loose file, the answer is empty and older layers are not tried.
        if (!layer.mapFolder || !file->entry) return {};
        // The result points into `layers`, so it holds good until that vector changes.
        return {.layer = &layer, .archive = file->archive};
    }
    return base ? base->mapSource(key) : MapSource{};
}

std::vector<std::string> Vfs::mapArchivePaths(std::string_view map) const {
    const MapSource source = mapSource(MountSet::key(std::string(map)));
    std::vector<std::string> paths;
    // Keys of a package are already full paths. Those of a layer's archive lack the prefix and get
    // it back below.
    if (source.package)
        for (const auto& [key, bytes] : *source.package) paths.push_back(key);
    if (source.layer)
        for (const std::string& key : source.layer->set.archivePaths(source.archive))
            paths.push_back(source.layer->prefix + key);
    return paths;
}

std::optional<Bytes> Vfs::readFromMapArchive(std::string_view map, std::string_view path) const {
    const MapSource source = mapSource(MountSet::key(std::string(map)));
    const std::string key = MountSet::key(std::string(path));
    if (source.package) {
        const auto file = source.package->find(key);
        return file == source.package->end() ? std::nullopt : std::optional(file->second);
    }
    // A path outside the layer's prefix cannot come from its archive. The rest of the data set is
    // not searched, so none means that the map brings no such file.
    if (!source.layer || !key.starts_with(source.layer->prefix)) return std::nullopt;
    try {
        return source.layer->set.readFromArchive(source.archive, key.substr(source.layer->prefix.size()));
    } catch (const std::runtime_error& fault) {
        reportDamaged(path, fault.what());
        return std::nullopt;
    }
}

namespace {

// Packages are stored under the digest of their contents.
bool isPackageName(const fs::path& file) {
    // The stem must be 64 small hexadecimal digits; a capital letter or a digit too few rules the
    // file out.
    const std::string stem = utf8(file.stem());
    return file.extension() == ".kmp" && stem.size() == 64 &&
           stem.find_first_not_of("0123456789abcdef") == std::string::npos;
}

}  // namespace

void Vfs::refreshMapCache(const fs::path& userMapRoot) {
    for (Layer& layer : layers) layer.set.indexLooseFiles();
    // The cache is rebuilt from nothing, so packages deleted since the last call drop out. Without
    // a user map root it stays empty.
    mapCache.clear();
    if (userMapRoot.empty()) return;

    std::vector<fs::path> packages;
    std::error_code fault;
    // With an error code in place of exceptions, a missing MapCache folder means no packages, and
    // a fault halfway keeps those found so far.
    for (fs::directory_iterator entry(userMapRoot / "MapCache", fault);
         !fault && entry != fs::directory_iterator(); entry.increment(fault))
        if (isPackageName(entry->path())) packages.push_back(entry->path());
    // Folders are read in no fixed order. Sorting makes the outcome repeatable where two packages
    // would get the same key, as try_emplace() keeps the first.
    std::ranges::sort(packages);

    for (const fs::path& path : packages) {
        // The try stands inside the loop, so a package that cannot be read costs no other its
        // place.
        try {
            const Archive package(path);
            for (const Entry& entry : package.entries) {
                const std::string name = MountSet::key(entry.name);
                if (entry.isDirectory || !name.ends_with(".tnt")) continue;
                // Maps of one name are told apart by their packages.
                const std::string shown = vpath::stem(name) + " [" + utf8(path.stem()).substr(0, 16) + "]";
                CachedMap map{path, name, entry.size, {}};
                if (const Entry* scenario = package.find(vpath::replaceExtension(name, ".ota")))
                    map.scenarioSize = scenario->size;
                // Take a package whose digest begins with 0123456789abcdef and that holds
                // "maps/Lake.tnt": its key is "kmap/lake [0123456789abcdef].tnt". The loop ends
                // after the first terrain file, so a package gives at most one map.
                mapCache.try_emplace("kmap/" + shown + ".tnt", std::move(map));
                break;
            }
        } catch (const std::exception& error) {
            // It is fetched again when a room needs it.
            reportOnce(std::string("data: downloaded map left out -- ") + error.what());
        }
    }
}

// The view has no sources of its own. Its searches and listings fall through to `data` with maps
// skipped, so the mod overlay and ordinary layers still answer.
Vfs withoutMaps(const Vfs& data) {
    Vfs view;
    view.base = &data;
    view.skipsMaps = true;
    return view;
}

}  // namespace vh::hpi
