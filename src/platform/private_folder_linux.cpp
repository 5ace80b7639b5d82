#include "platform/private_folder.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace vh::platform {

Protection protectFolder(const std::filesystem::path& folder) {
    const int opened = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (opened < 0) return Protection::Refused;
    struct stat status {};
    const bool done = fstat(opened, &status) == 0 && status.st_uid == geteuid() && fchmod(opened, 0700) == 0;
    close(opened);
    return done ? Protection::Done : Protection::Refused;
}

}  // namespace vh::platform
