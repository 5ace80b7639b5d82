/*
 * Writes the text to a draft, forces it to disk and only then renames it over the old file.
 */
#include "platform/replace_file.h"

#include <cstdio>
#include <string>
#include <unistd.h>

namespace vh::platform {

bool replaceTextFile(const std::filesystem::path& file, std::string_view text) {
    // Lies in the same directory because rename() cannot cross file systems. The process id keeps
    // the drafts of two programs apart.
    const std::string draft = file.native() + "." + std::to_string(getpid()) + ".tmp";
    std::FILE* const out = std::fopen(draft.c_str(), "we");
    if (!out) return false;
    const bool written = std::fwrite(text.data(), 1, text.size(), out) == text.size() &&
                         std::fflush(out) == 0 && fsync(fileno(out)) == 0;
    if (std::fclose(out) == 0 && written && std::rename(draft.c_str(), file.c_str()) == 0) return true;
    std::remove(draft.c_str());
    return false;
}

}  // namespace vh::platform
