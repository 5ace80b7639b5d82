#pragma once

#include "data/archives/pack.h"

#include <filesystem>
#include <span>
#include <string_view>

// The demo as many hands would have left it over the years: every file has something wrong that once did no
// harm. A game on it must be as good as on the demo itself.
namespace vh::test {

struct Edit {
    // A data path in small letters, where "*" stands for any letters.
    std::string_view files;
    // What somebody did there, for whoever reads the list.
    std::string_view deed;
    // A file that loses its name is left out.
    void (*apply)(hpi::PackFile& file);
};
std::span<const Edit> roughEdits();

// Writes the installation into an existing folder. Throws when an edit finds no file: the list must not rot.
void writeRoughInstallation(const std::filesystem::path& folder);

}  // namespace vh::test
