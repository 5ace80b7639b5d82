#pragma once

#include <string_view>

// How each system writes the names of its files.
namespace vh::platform::system {

struct FileNames {
    std::string_view programEnding;
    char pathListSeparator;
    bool ignoresCase;
};
extern const FileNames fileNames;

}  // namespace vh::platform::system
