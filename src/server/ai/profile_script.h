#pragma once

#include "data/archives/vfs.h"

#include <cstdint>
#include <string>

// A profile is a text in the folder "ai" that tunes which types a computer player builds, and how many.
namespace vh::ai {

struct ClassicProfileScript {
    std::string name;  // The path that the text came from; empty when no profile was found.
    std::string text;
};

enum class ClassicProfileLayer : std::uint8_t { None, BaseData, GameMods, MapPackage };
// Words a layer for the log, such as "the game mods".
const char* describe(ClassicProfileLayer layer);

using PackageFiles = hpi::FileMap;

// Returns the name of the profile that the map asks for. It is empty when the map names none, or when its
// scenario file cannot be read.
std::string classicMapAiProfile(const hpi::Vfs& data, const std::string& mapName, int playerCount);

// Looks for the named profile in the mods, the map package and the base data, in this order, and then for
// the default profile in the same places. The two packages and `layer` may be null.
ClassicProfileScript classicProfileScript(const hpi::Vfs& data, const std::string& name,
                                          const PackageFiles* modFiles = nullptr,
                                          const PackageFiles* mapFiles = nullptr,
                                          ClassicProfileLayer* layer = nullptr);

}  // namespace vh::ai
