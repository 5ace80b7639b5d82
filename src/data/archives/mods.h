#pragma once

#include "data/archives/vfs.h"

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

// Mod packs are folders below the data folder: mods/game/<pack> and mods/cosmetic/<pack>. Those below
// mods/<kind>/always_enabled are not for choice.
namespace vh::hpi {

// A game pack may change anything, and all players of a match use the same. A cosmetic pack changes only what
// its own player sees and hears.
enum class ModKind : std::uint8_t { Cosmetic, Game };

// Which kinds a view of the game may list and mount.
struct ModUse {
    bool game = false;
    bool cosmetic = false;
};

std::vector<std::string> modPacks(const std::filesystem::path& root, ModKind kind);
std::vector<std::string> alwaysEnabledPacks(const std::filesystem::path& root, ModKind kind);

// The files of the named packs of either list. Of two that hold the same file, a chosen pack wins over an
// always-enabled one, then the later name.
FileMap modFiles(const std::filesystem::path& root, ModKind kind, const std::vector<std::string>& names);

// All that one pack holds, also what is no file of the game.
std::vector<std::string> namesInPack(const std::filesystem::path& root, ModKind kind,
                                     const std::string& pack);
// The archives in the folder of a pack that cannot be read, or lack a part of what they list.
std::vector<std::string> damagedInPack(const std::filesystem::path& root, ModKind kind,
                                       const std::string& pack);

// What one selection may hold in memory.
constexpr std::size_t mostModPacks = 64;
constexpr std::size_t mostModFiles = 65536;
constexpr std::uint64_t mostModBytes = 256 << 20;

// Whether the simulation reads files of this name for what they say. Neither cosmetic packs nor map folders
// may supply them. Whatever match setup newly reads must be added here.
bool affectsGameplay(const std::string& name);

}  // namespace vh::hpi
