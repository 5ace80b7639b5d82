#pragma once

#include "demo/content/worlds.h"
#include "demo/installation.h"
#include "demo/writers/land.h"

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

}  // namespace vh::demo
