#pragma once

#include "data/archives/vfs.h"

#include <string_view>
#include <utility>
#include <vector>

namespace vh::test {

struct DataFile {
    std::string_view path;
    Bytes bytes;

    DataFile(std::string_view name, std::string_view text) : path(name), bytes(text.begin(), text.end()) {}
    DataFile(std::string_view name, Bytes content) : path(name), bytes(std::move(content)) {}
};

// A data set of these files alone. They lie where the files of game mods do, so that everything sees them:
// the type loaders and the gameplay digest, too.
hpi::Vfs dataSet(const std::vector<DataFile>& files);

// The folder of the demo installation, written once for a whole run of the tests.
const std::filesystem::path& demoInstallation();

}  // namespace vh::test
