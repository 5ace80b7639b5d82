#include "base/files.h"
#include "platform/process.h"
#include "platform/windows_api.h"

#include <array>
#include <stdexcept>
#include <system_error>

namespace vh::platform {

namespace {

using Handle = std::unique_ptr<void, decltype([](HANDLE handle) { CloseHandle(handle); })>;

[[noreturn]] void fail() {
    throw std::runtime_error(std::system_category().message(static_cast<int>(GetLastError())));
}

Handle inheritable(HANDLE handle) {
    HANDLE copy = nullptr;
    if (handle && handle != INVALID_HANDLE_VALUE)
        DuplicateHandle(GetCurrentProcess(), handle, GetCurrentProcess(), &copy, 0, TRUE,
                        DUPLICATE_SAME_ACCESS);
    return Handle(copy);
}

// Hands a child its three standard streams and no other handle. A program without a console has none.
class Startup {
  public:
    STARTUPINFOEXW info{};

    Startup(HANDLE output, HANDLE errors)
        : streams{inheritable(GetStdHandle(STD_INPUT_HANDLE)), inheritable(output), inheritable(errors)} {
        info.StartupInfo.cb = sizeof info;
        for (const Handle& stream : streams)
            if (stream) listed.push_back(stream.get());
        if (listed.empty() || !makeList()) return;
        info.StartupInfo.dwFlags = STARTF_USESTDHANDLES;
        info.StartupInfo.hStdInput = streams[0].get();
        info.StartupInfo.hStdOutput = streams[1].get();
        info.StartupInfo.hStdError = streams[2].get();
    }
    ~Startup() {
        if (info.lpAttributeList) DeleteProcThreadAttributeList(info.lpAttributeList);
    }

    bool inherits() const { return info.StartupInfo.dwFlags != 0; }

  private:
    std::array<Handle, 3> streams;
    std::vector<HANDLE> listed;
    std::vector<char> memory;

    bool makeList() {
        SIZE_T size = 0;
        InitializeProcThreadAttributeList(nullptr, 1, 0, &size);
        memory.resize(size);
        const auto list = reinterpret_cast<LPPROC_THREAD_ATTRIBUTE_LIST>(memory.data());
        if (!InitializeProcThreadAttributeList(list, 1, 0, &size)) return false;
        info.lpAttributeList = list;
        return UpdateProcThreadAttribute(list, 0, PROC_THREAD_ATTRIBUTE_HANDLE_LIST, listed.data(),
                                         listed.size() * sizeof(HANDLE), nullptr, nullptr);
    }
};

// The system closes the job's only handle when this process dies, which ends the child. Without a job the
// child still runs.
Handle tieToThisProcess(HANDLE child) {
    Handle job(CreateJobObjectW(nullptr, nullptr));
    JOBOBJECT_EXTENDED_LIMIT_INFORMATION limits{};
    limits.BasicLimitInformation.LimitFlags = JOB_OBJECT_LIMIT_KILL_ON_JOB_CLOSE;
    if (!job ||
        !SetInformationJobObject(job.get(), JobObjectExtendedLimitInformation, &limits, sizeof limits) ||
        !AssignProcessToJobObject(job.get(), child))
        job.reset();
    return job;
}

}  // namespace

struct Process::Impl {
    std::shared_ptr<void> process, job, output;
    DWORD id = 0;
    ChildLife life = ChildLife::Tied;
};

Process::Process(const std::filesystem::path& program, const std::vector<std::string>& arguments,
                 SpawnOptions options)
    : impl(std::make_unique<Impl>()) {
    std::string line = quoteWindowsArgument(utf8(program));
    for (const std::string& argument : arguments) line += ' ' + quoteWindowsArgument(argument);
    std::wstring wideLine = std::filesystem::path(std::u8string(line.begin(), line.end())).native();

    HANDLE readEnd = nullptr, writeEnd = nullptr;
    if (options.capture != Capture::Nothing && !CreatePipe(&readEnd, &writeEnd, nullptr, 1 << 16)) fail();
    impl->output = Handle(readEnd);
    const Handle pipe(writeEnd);
    Startup startup(
        pipe ? pipe.get() : GetStdHandle(STD_OUTPUT_HANDLE),
        options.capture == Capture::OutputAndErrors ? pipe.get() : GetStdHandle(STD_ERROR_HANDLE));

    PROCESS_INFORMATION child{};
    if (!CreateProcessW(program.has_parent_path() ? program.c_str() : nullptr, wideLine.data(), nullptr,
                        nullptr, startup.inherits(),
                        CREATE_SUSPENDED | EXTENDED_STARTUPINFO_PRESENT | CREATE_NO_WINDOW, nullptr, nullptr,
                        &startup.info.StartupInfo, &child))
        fail();
    impl->process = Handle(child.hProcess);
    impl->id = child.dwProcessId;
    impl->life = options.life;
    if (options.life == ChildLife::Tied) impl->job = tieToThisProcess(child.hProcess);
    ResumeThread(Handle(child.hThread).get());
}

Process::Process(Process&&) noexcept = default;

Process::~Process() {
    if (impl && impl->life == ChildLife::Tied) stop();
}

std::uint32_t Process::id() const { return impl->id; }

std::optional<int> Process::exitCode() { return wait({}); }

std::optional<int> Process::wait(std::chrono::milliseconds patience) {
    if (WaitForSingleObject(impl->process.get(), static_cast<DWORD>(patience.count())) != WAIT_OBJECT_0)
        return {};
    DWORD code = 0;
    GetExitCodeProcess(impl->process.get(), &code);
    return static_cast<int>(code);
}

int Process::stop(std::chrono::milliseconds patience) {
    if (!exitCode()) TerminateProcess(impl->process.get(), 0);
    return wait(patience).value_or(0);
}

int Process::kill() { return stop(); }

std::string Process::readOutput() {
    DWORD waiting = 0, got = 0;
    if (!impl->output || !PeekNamedPipe(impl->output.get(), nullptr, 0, nullptr, &waiting, nullptr))
        return {};
    std::string text(waiting, '\0');
    if (waiting > 0) ReadFile(impl->output.get(), text.data(), waiting, &got, nullptr);
    text.resize(got);
    return text;
}

}  // namespace vh::platform
