#include "ui/settings/settings.h"

#include "base/ascii.h"
#include "base/strings.h"

#include <algorithm>
#include <charconv>
#include <cstdlib>

namespace vh {

Settings gameDefaults(const Settings& settings) {
    const Settings fresh;
    Settings result = settings;
    result.simThreads = fresh.simThreads;
    result.simPin = fresh.simPin;
    result.ccdPin = fresh.ccdPin;
    result.ccdGame = fresh.ccdGame;
    result.ccdServer = fresh.ccdServer;
    return result;
}

int snapGpuMemoryLimit(int mebibytes) {
    if (mebibytes == Settings::unlimitedGpuMemory) return mebibytes;
    if (mebibytes <= 0) return Settings::defaultGpuMemory;
    return std::ranges::min(Settings::gpuMemoryLimits, {},
                            [&](int limit) { return std::abs(limit - mebibytes); });
}

int parseGpuMemoryLimit(std::string_view text) {
    if (sameName(text, "unlimited")) return Settings::unlimitedGpuMemory;
    int value = 0;
    const char* const end = text.data() + text.size();
    const auto [stop, fault] = std::from_chars(text.data(), end, value);
    return fault == std::errc{} && stop == end ? snapGpuMemoryLimit(value) : Settings::defaultGpuMemory;
}

int hiddenunits::parse(std::string_view text) {
    if (text == "off" || text == "0") return off;
    if (text == "dots" || text == "1") return dots;
    return fade;
}

std::string renderdriver::normalize(std::string_view text) {
    constexpr std::size_t longestName = 32;
    const std::string name = lowered(withoutBlanks(text));
    const bool usable = name.size() <= longestName &&
                        name.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_") == std::string::npos;
    return usable && name != "auto" ? name : std::string();
}

}  // namespace vh
