/*
 * Keeps three kinds of results for the whole process, under one mutex: candidate lists, cut
 * libraries and loaded maps. A request for a library first gets the candidates, whose manifest is
 * part of the library's key, so changed game data leads to a new entry. Libraries are stored as
 * shared futures, which lets later threads wait for the first one's cut. The mutex is released
 * before files are read and taken again to store what came of it.
 */
#include "data/generator/harvest/cache.h"

#include "data/generator/worlds.h"
#include "data/maps/tnt.h"
#include "platform/alloc_count.h"

#include <algorithm>
#include <future>
#include <list>
#include <map>
#include <mutex>
#include <tuple>

namespace vh::mapgen::harvest {

namespace {

using SharedLibrary = std::shared_ptr<const Library>;

struct KeptMap {
    std::uint64_t manifest;
    std::string path;
    std::shared_ptr<const tnt::Map> map;

    // An estimate for the budget, from three of the map's arrays: a million heights count as four
    // million bytes.
    std::size_t bytes() const {
        return map->tileGfx.size() + 4 * map->heights.size() + 2 * map->tileMap.size();
    }
};

struct Cache {
    std::mutex mutex;
    std::map<std::uint64_t, std::shared_ptr<const Candidates>> candidates;  // By fingerprint.
    // The entry is made before the library is cut, so a future in here may still be pending.
    std::map<std::tuple<std::uint8_t, Edition, std::uint64_t>, std::shared_future<SharedLibrary>> libraries;
    std::list<KeptMap> maps;  // The one that was used last comes first.
} cache;

std::shared_ptr<const tnt::Map> findKept(std::uint64_t manifest, const std::string& path) {
    const std::lock_guard lock(cache.mutex);
    const auto kept = std::ranges::find_if(
        cache.maps, [&](const KeptMap& map) { return map.manifest == manifest && map.path == path; });
    if (kept == cache.maps.end()) return nullptr;
    // Moves the entry to the front without copying it. The iterator stays valid, so it can still
    // be read below.
    cache.maps.splice(cache.maps.begin(), cache.maps, kept);
    return kept->map;
}

// The newest map stays, however large it is.
void keep(KeptMap map) {
    constexpr std::size_t budget = 128 << 20;
    const std::lock_guard lock(cache.mutex);
    cache.maps.push_front(std::move(map));
    std::size_t bytes = 0;
    for (const KeptMap& kept : cache.maps) bytes += kept.bytes();
    // Drops maps from the back, taking off the size of each before it goes. Three maps of 60 MiB
    // make 180, over the budget of 128; one is dropped, and 120 stays.
    for (; bytes > budget && cache.maps.size() > 1; cache.maps.pop_back()) bytes -= cache.maps.back().bytes();
}

}  // namespace

std::shared_ptr<const Candidates> candidates(const GameFiles& files) {
    // Reads the sizes of files, so it runs before the lock is taken.
    const std::uint64_t fingerprint = fingerprintOf(files);
    std::unique_lock lock(cache.mutex);
    if (const auto known = cache.candidates.find(fingerprint); known != cache.candidates.end())
        return known->second;
    lock.unlock();
    auto found = std::make_shared<const Candidates>(findCandidates(files));
    lock.lock();
    // Two threads may both have searched. The first to return stores its list, and the other gets
    // that one too, so both share a single object.
    return cache.candidates.try_emplace(fingerprint, std::move(found)).first->second;
}

// Counts maps that name this world. Those without a planet do not count here, though the cut tries
// them as well.
bool hasSourceMaps(std::uint8_t world, const GameFiles& files) {
    return rules(world) &&
           std::ranges::count(candidates(files)->maps, worldKey(world), &CandidateMap::world) > 0;
}

SharedLibrary library(std::uint8_t world, const GameFiles& files, Edition edition) {
    if (!rules(world)) throw std::runtime_error("not a harvested world");
    const std::shared_ptr<const Candidates> maps = candidates(files);
    const std::tuple key(world, edition, maps->manifest);
    std::promise<SharedLibrary> promise;
    std::unique_lock lock(cache.mutex);
    // Either puts our pending future in or finds that of another thread. In the second case our
    // promise is simply dropped.
    const auto [entry, isOurs] = cache.libraries.try_emplace(key, promise.get_future().share());
    // A copy, so the result can still be fetched after the entry is erased.
    const std::shared_future<SharedLibrary> result = entry->second;
    lock.unlock();
    if (!isOurs) return result.get();
    try {
        // All matches share it, so none of them pays for it, and no limit on one makes the others fail.
        const platform::AllocCount::Scope apart(nullptr);
        promise.set_value(std::make_shared<const Library>(cutLibrary(world, edition, files, *maps)));
    } catch (const NoPieces&) {
        // The entry stays, so later requests with the same key fail at once with the same error
        // instead of reading all the maps again.
        promise.set_exception(std::current_exception());
    } catch (...) {
        // Any other failure, such as a lack of memory, may pass: the next request cuts again.
        promise.set_exception(std::current_exception());
        // Waiting threads already have the error through their own futures. The lock is then held
        // until the return, where get cannot block because the promise is filled.
        lock.lock();
        cache.libraries.erase(key);
    }
    return result.get();
}

std::shared_ptr<const tnt::Map> donorMap(const GameFiles& files, const Library& library, const Donor& donor) {
    if (auto kept = findKept(library.manifest, donor.path)) return kept;
    std::optional<Bytes> file = files.tryRead(donor.path);
    if (!file) throw std::runtime_error("a random map's source map is gone: " + donor.path);
    auto map = std::make_shared<const tnt::Map>(tnt::Map::load(std::move(*file), donor.path));
    // Pieces refer to tiles by number and to places by cell, so a map with another tile count or
    // size cannot serve them.
    if (map->tileCount != donor.tileCount || map->width != donor.width || map->height != donor.height)
        throw std::runtime_error("a random map's source map changed: " + donor.path);
    // Stored after the check, which is why a kept map can be returned without one.
    keep({library.manifest, donor.path, map});
    return map;
}

// A cut in progress is not disturbed: its thread owns the promise, and those who wait hold their
// own futures.
void clearCache() {
    const std::lock_guard lock(cache.mutex);
    cache.candidates.clear();
    cache.libraries.clear();
    cache.maps.clear();
}

}  // namespace vh::mapgen::harvest
