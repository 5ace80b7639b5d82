#include "platform/this_process.h"
#include "platform/windows_api.h"

#include <cstdio>
// These need the types of windows_api.h.
#include <mmsystem.h>
#include <shellapi.h>

namespace vh::platform {

namespace {

std::optional<std::string> toUtf8(const wchar_t* wide) {
    const int size =
        WideCharToMultiByte(CP_UTF8, WC_ERR_INVALID_CHARS, wide, -1, nullptr, 0, nullptr, nullptr);
    if (size <= 0) return {};
    std::string text(static_cast<std::size_t>(size), '\0');
    WideCharToMultiByte(CP_UTF8, WC_ERR_INVALID_CHARS, wide, -1, text.data(), size, nullptr, nullptr);
    text.pop_back();
    return text;
}

}  // namespace

// The narrow arguments of `main` have lost whatever the system's code page cannot spell.
std::optional<std::vector<std::string>> programArguments(int, char**) {
    int count = 0;
    wchar_t** const wide = CommandLineToArgvW(GetCommandLineW(), &count);
    if (!wide) return {};
    std::optional<std::vector<std::string>> arguments(std::in_place);
    for (int i = 1; i < count && arguments; ++i) {
        if (const auto text = toUtf8(wide[i])) arguments->push_back(*text);
        else arguments.reset();
    }
    LocalFree(wide);
    return arguments;
}

std::optional<std::string> environmentValue(const std::string& name) {
    const wchar_t* const value = _wgetenv(std::wstring(name.begin(), name.end()).c_str());
    if (!value) return {};
    return toUtf8(value);
}

std::uint32_t thisProcessId() { return GetCurrentProcessId(); }

void prepareToServe() {
    // Without this every wait is rounded up to 16 ms, which is half a tick.
    timeBeginPeriod(1);
    // Windows holds back a log that goes to a file, and loses it when the server is ended.
    std::setvbuf(stderr, nullptr, _IONBF, 0);
}

}  // namespace vh::platform
