#pragma once

#include <fcntl.h>
#include <filesystem>
#include <unistd.h>

namespace vh::platform {

// A file that has just got its name keeps it through a power failure only once its folder is on the disk too.
inline void syncFolderOf(const std::filesystem::path& file) {
    const std::filesystem::path folder = file.has_parent_path() ? file.parent_path() : ".";
    const int descriptor = ::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (descriptor < 0) return;
    ::fsync(descriptor);
    ::close(descriptor);
}

}  // namespace vh::platform
