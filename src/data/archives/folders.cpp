#include "data/archives/folders.h"

#include "base/ascii.h"
#include "base/files.h"

namespace vh::hpi {

namespace fs = std::filesystem;

fs::path subfolderNamed(const fs::path& parent, std::string_view name, Links links) {
    std::error_code closed;
    if (parent.empty()) return {};
    for (const fs::directory_entry& entry : fs::directory_iterator(parent, closed)) {
        std::error_code unknown;
        if (!sameName(utf8(entry.path().filename()), name) || !entry.is_directory(unknown)) continue;
        if (links == Links::Follow || !entry.is_symlink(unknown)) return entry.path();
    }
    return {};
}

}  // namespace vh::hpi
