/*
 * Builds program names, lists the folders of PATH and normalises folder names, with the
 * differences between systems taken from system::fileNames.
 */
#include "platform/desktop.h"

#include "base/ascii.h"
#include "platform/desktop_system.h"
#include "platform/this_process.h"

#include <sstream>

namespace vh::platform {

namespace {

// The detour over u8string makes the path read the bytes as UTF-8 on each system.
std::filesystem::path pathOf(const std::string& text) { return std::u8string(text.begin(), text.end()); }

}  // namespace

std::string programFileName(const std::string& name) {
    return name + std::string(system::fileNames.programEnding);
}

std::vector<std::filesystem::path> programFolders() {
    std::vector<std::filesystem::path> folders;
    std::istringstream list(environmentValue("PATH").value_or(""));
    for (std::string entry; std::getline(list, entry, system::fileNames.pathListSeparator);)
        if (pathOf(entry).is_absolute()) folders.push_back(pathOf(entry));
    return folders;
}

std::string comparableFolder(const std::string& folder) {
    // Works on the text alone, so links are not resolved. "/a/b/../c/" becomes "/a/c/" and then
    // loses its last slash, while "/" stays.
    const std::u8string normal = pathOf(folder).lexically_normal().generic_u8string();
    std::string text(normal.begin(), normal.end());
    while (text.size() > 1 && text.back() == '/') text.pop_back();
    return system::fileNames.ignoresCase ? lowered(text) : text;
}

}  // namespace vh::platform
