#include "base/files.h"
#include "platform/open_file.h"

#include <cerrno>
#include <fcntl.h>
#include <stdexcept>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

namespace vh::platform {

namespace {

// The usual limit of 1,024 open files is a default for programs that call select(); a large collection of
// maps passes it, and every process may raise it by itself.
bool raiseFileLimit() {
    rlimit limit{};
    if (getrlimit(RLIMIT_NOFILE, &limit) != 0 || limit.rlim_cur == limit.rlim_max) return false;
    limit.rlim_cur = limit.rlim_max;
    return setrlimit(RLIMIT_NOFILE, &limit) == 0;
}

// Not blocking: a pipe that carries the name of an archive would keep us waiting for its writer.
int openForReading(const std::filesystem::path& file) {
    return ::open(file.c_str(), O_RDONLY | O_CLOEXEC | O_NONBLOCK);
}

}  // namespace

OpenFile::OpenFile(const std::filesystem::path& file) {
    int descriptor = openForReading(file);
    if (descriptor < 0 && errno == EMFILE && raiseFileLimit()) descriptor = openForReading(file);
    struct stat status {};
    if (descriptor < 0 || ::fstat(descriptor, &status) != 0 || !S_ISREG(status.st_mode)) {
        if (descriptor >= 0) ::close(descriptor);
        throw std::runtime_error("cannot open " + utf8(file));
    }
    handle = descriptor;
    bytes = static_cast<std::uint64_t>(status.st_size);
}

OpenFile::~OpenFile() {
    if (handle != closed) ::close(static_cast<int>(handle));
}

bool OpenFile::read(std::uint64_t offset, std::span<std::uint8_t> into) const {
    while (!into.empty()) {
        const ssize_t got =
            ::pread(static_cast<int>(handle), into.data(), into.size(), static_cast<off_t>(offset));
        if (got < 0 && errno == EINTR) continue;
        if (got <= 0) return false;
        offset += static_cast<std::uint64_t>(got);
        into = into.subspan(static_cast<std::size_t>(got));
    }
    return true;
}

}  // namespace vh::platform
