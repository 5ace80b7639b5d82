/*
 * Generates preview maps on one background thread and keeps the last finished result, be it a map
 * or an error. The caller polls with roll, which collects a finished thread, answers from the
 * stored result or starts the next thread. A cancelled thread must end before another begins.
 */
#include "client/room/map_roller.h"

#include "data/art/palette.h"
#include "data/generator/generate.h"
#include "data/generator/map_id.h"
#include "data/maps/minimap.h"

#include <chrono>

namespace vh::client {

namespace {

// An id that cannot be parsed is its own key, so its failure can be stored and found again.
std::string keyOf(const std::string& mapId) try {
    mapgen::Params recipe = mapgen::parseMapId(mapId);
    recipe.name.clear();
    return mapgen::encodeMapId(recipe);
} catch (const std::runtime_error&) {
    return mapId;
}

MapRoller::Rolled rollGenPreview(const std::string& mapId, const hpi::Vfs& data, const StopToken& stop) try {
    tnt::Map map = mapgen::generate(mapgen::parseMapId(mapId), data, stop).map;
    terrain::generateMinimap(map, terrain::loadGamePalette(data), stop);
    return {std::make_shared<const tnt::Map>(std::move(map)), {}};
} catch (const std::exception& fault) {
    return {nullptr, fault.what()};
}

}  // namespace

const MapRoller::Rolled* MapRoller::roll(const std::string& mapId) {
    const std::string key = keyOf(mapId);
    // Cancelling comes before collecting, so that an outdated result is dropped below even if its
    // thread has just finished.
    if (key != runningKey) cancel();
    if (running.valid() && running.wait_for(std::chrono::seconds(0)) == std::future_status::ready) {
        Rolled rolled = running.get();
        if (!*cancelled) {
            done = std::move(rolled);
            doneKey = runningKey;
        }
    }
    if (key == doneKey) return &done;
    if (!running.valid()) {
        runningKey = key;
        cancelled = std::make_shared<std::atomic<bool>>(false);
        running = std::async(std::launch::async, rollGenPreview, key, std::cref(data), StopToken(cancelled));
    }
    return nullptr;
}

std::string MapRoller::errorOf(const std::string& mapId) const {
    return !done.map && keyOf(mapId) == doneKey ? done.error : "";
}

void MapRoller::cancel() {
    if (cancelled) *cancelled = true;
}

void MapRoller::stop() {
    cancel();
    if (running.valid()) running.wait();
}

}  // namespace vh::client
