#pragma once

#include "demo/installation.h"

#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace vh::demo {

// Each is a piece of work that can be done beside the others, and adds one file.
using FileJob = std::function<std::pair<std::string, Bytes>()>;
void addSectionJobs(std::vector<FileJob>& jobs);

}  // namespace vh::demo
