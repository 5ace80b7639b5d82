#pragma once

#include "data/generator/harvest/library.h"

#include <memory>

namespace vh::tnt {
struct Map;
}

// Cutting a library reads every map of its world, so the process keeps what it has cut, and the maps that it
// has used last. Any thread may ask. No lock is held while a file is read.
namespace vh::mapgen::harvest {

std::shared_ptr<const Candidates> candidates(const GameFiles& files);
bool hasSourceMaps(std::uint8_t world, const GameFiles& files);

// Threads that ask for the same library at once wait for one cut.
std::shared_ptr<const Library> library(std::uint8_t world, const GameFiles& files, Edition edition);

// Throws when the map is no longer the one that the library was cut from.
std::shared_ptr<const tnt::Map> donorMap(const GameFiles& files, const Library& library, const Donor& donor);

// Empties the cache. Libraries, candidates and maps that callers still hold stay valid.
void clearCache();

}  // namespace vh::mapgen::harvest
