#include "base/files.h"
#include "platform/private_file.h"
#include "platform/sync_folder_linux.h"

#include <cerrno>
#include <fcntl.h>
#include <system_error>
#include <unistd.h>

namespace vh::platform {

namespace {

// Returns 0 or the number of the error.
int writeAndClose(int file, ByteView content) {
    int error = 0;
    while (!content.empty() && error == 0) {
        const ssize_t written = write(file, content.data(), content.size());
        if (written >= 0) content = content.subspan(static_cast<std::size_t>(written));
        else if (errno != EINTR) error = errno;
    }
    if (error == 0 && fsync(file) != 0) error = errno;
    if (close(file) != 0 && error == 0) error = errno;
    return error;
}

}  // namespace

void replacePrivateFile(const std::filesystem::path& file, ByteView content) {
    const std::filesystem::path temporary = std::filesystem::path(file) += ".tmp";
    const auto fail = [&](const std::string& step, const std::filesystem::path& path, int error) {
        unlink(temporary.c_str());
        throw std::runtime_error(step + " '" + utf8(path) + "': " + std::generic_category().message(error));
    };
    unlink(temporary.c_str());
    const int opened = open(temporary.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_NOFOLLOW | O_CLOEXEC, 0600);
    if (opened < 0) fail("cannot write", temporary, errno);
    if (const int error = writeAndClose(opened, content)) fail("error writing", temporary, error);
    if (rename(temporary.c_str(), file.c_str()) != 0) fail("cannot replace", file, errno);
    syncFolderOf(file);
}

}  // namespace vh::platform
