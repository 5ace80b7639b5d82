#pragma once

#include "demo/content/section_shapes.h"
#include "demo/content/worlds.h"
#include "demo/installation.h"
#include "demo/writers/land.h"

#include <cstdint>
#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace vh::demo {

// Each is a piece of work that can be done beside the others, and adds one file.
using FileJob = std::function<std::pair<std::string, Bytes>()>;
void addSectionJobs(std::vector<FileJob>& jobs);

// One piece as it looks, by its file's name without the ending.
TileMap paintSection(const World& world, std::string_view name);

// Its heights as its file has them.
std::vector<std::uint8_t> heightsInFile(const LandPiece& piece);

}  // namespace vh::demo
