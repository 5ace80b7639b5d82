#include "platform/process.h"

#include <cerrno>
#include <csignal>
#include <cstring>
#include <fcntl.h>
#include <spawn.h>
#include <stdexcept>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace vh::platform {

struct Process::Impl {
    pid_t pid = 0;
    int output = -1;
    ChildLife life = ChildLife::Tied;
    std::optional<int> code;

    ~Impl() {
        if (output >= 0) close(output);
    }

    // Once the child is collected its id may be anybody's, so no signal is sent after this has set `code`.
    void collect(int flags) {
        if (code) return;
        int status = 0;
        pid_t ended = 0;
        do ended = waitpid(pid, &status, flags);
        while (ended < 0 && errno == EINTR);
        if (ended != 0) code = WIFSIGNALED(status) ? 128 + WTERMSIG(status) : WEXITSTATUS(status);
    }
};

namespace {

// Returns 0 or the number of the error.
int spawn(pid_t& pid, const std::vector<char*>& argv, int output, Capture capture) {
    posix_spawn_file_actions_t files;
    posix_spawn_file_actions_init(&files);
    if (capture != Capture::Nothing) posix_spawn_file_actions_adddup2(&files, output, STDOUT_FILENO);
    if (capture == Capture::OutputAndErrors) posix_spawn_file_actions_adddup2(&files, output, STDERR_FILENO);
    posix_spawn_file_actions_addclosefrom_np(&files, STDERR_FILENO + 1);

    // Ignored and blocked signals would otherwise stay so in the child.
    sigset_t all, none;
    sigfillset(&all);
    sigemptyset(&none);
    posix_spawnattr_t signals;
    posix_spawnattr_init(&signals);
    posix_spawnattr_setsigdefault(&signals, &all);
    posix_spawnattr_setsigmask(&signals, &none);
    posix_spawnattr_setflags(&signals, POSIX_SPAWN_SETSIGDEF | POSIX_SPAWN_SETSIGMASK);

    const int error = posix_spawnp(&pid, argv[0], &files, &signals, argv.data(), environ);
    posix_spawnattr_destroy(&signals);
    posix_spawn_file_actions_destroy(&files);
    return error;
}

}  // namespace

Process::Process(const std::filesystem::path& program, const std::vector<std::string>& arguments,
                 SpawnOptions options)
    : impl(std::make_unique<Impl>()) {
    std::vector<char*> argv = {const_cast<char*>(program.c_str())};
    for (const std::string& argument : arguments) argv.push_back(const_cast<char*>(argument.c_str()));
    argv.push_back(nullptr);

    int ends[2] = {-1, -1};
    if (options.capture != Capture::Nothing) {
        if (pipe2(ends, O_CLOEXEC) != 0) throw std::runtime_error(std::strerror(errno));
        fcntl(ends[0], F_SETFL, O_NONBLOCK);
    }
    impl->output = ends[0];
    impl->life = options.life;
    const int error = spawn(impl->pid, argv, ends[1], options.capture);
    if (ends[1] >= 0) close(ends[1]);
    if (error != 0) throw std::runtime_error(std::strerror(error));
}

Process::Process(Process&&) noexcept = default;

Process::~Process() {
    if (impl && impl->life == ChildLife::Tied) stop();
}

std::uint32_t Process::id() const { return static_cast<std::uint32_t>(impl->pid); }

std::optional<int> Process::exitCode() {
    impl->collect(WNOHANG);
    return impl->code;
}

std::optional<int> Process::wait(std::chrono::milliseconds patience) {
    const auto deadline = std::chrono::steady_clock::now() + patience;
    while (!exitCode() && std::chrono::steady_clock::now() < deadline)
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
    return impl->code;
}

int Process::stop(std::chrono::milliseconds patience) {
    if (!exitCode()) ::kill(impl->pid, SIGTERM);
    wait(patience);
    return kill();
}

int Process::kill() {
    if (!exitCode()) ::kill(impl->pid, SIGKILL);
    impl->collect(0);
    return *impl->code;
}

std::string Process::readOutput() {
    std::string text;
    char part[4096];
    for (ssize_t got = 0; impl->output >= 0 && (got = read(impl->output, part, sizeof part)) > 0;)
        text.append(part, static_cast<std::size_t>(got));
    return text;
}

}  // namespace vh::platform
