#include "platform/this_process.h"

#include <csignal>
#include <cstdlib>
#include <malloc.h>
#include <sys/resource.h>
#include <unistd.h>

namespace vh::platform {

std::optional<std::vector<std::string>> programArguments(int argc, char** argv) {
    return std::vector<std::string>(argv + (argc > 0), argv + argc);
}

std::optional<std::string> environmentValue(const std::string& name) {
    const char* const value = std::getenv(name.c_str());
    if (!value) return {};
    return value;
}

std::uint32_t thisProcessId() { return static_cast<std::uint32_t>(getpid()); }

void prepareToServe() {
    if (rlimit files{}; getrlimit(RLIMIT_NOFILE, &files) == 0) {
        files.rlim_cur = files.rlim_max;
        setrlimit(RLIMIT_NOFILE, &files);
    }
    std::signal(SIGPIPE, SIG_IGN);
    std::signal(SIGXFSZ, SIG_IGN);
    // Left alone, these follow the largest block ever freed: after one large upload, the heap of every thread
    // would keep up to 64 MiB for good.
    constexpr int largeBlock = 1 << 20;
    mallopt(M_MMAP_THRESHOLD, largeBlock);
    mallopt(M_TRIM_THRESHOLD, largeBlock);
}

}  // namespace vh::platform
