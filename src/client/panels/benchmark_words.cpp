#include "client/panels/benchmark_words.h"

#include "client/flow/benchmark.h"
#include "client/flow/net_match.h"
#include "client/view/messages.h"
#include "client/view/moment.h"
#include "client/view/printed.h"
#include "net/session/mp_client.h"
#include "ui/gfx/gpu.h"
#include "ui/gfx/render_driver.h"
#include "ui/settings/settings_store.h"

#include <algorithm>
#include <cctype>
#include <cmath>

namespace vh::client {
namespace {

std::string megabytes(std::uint64_t bytes) { return std::to_string(bytes / TextureBudget::mib) + "MB"; }
std::string percentText(std::optional<double> percent) {
    return percent ? printed("%.0f%%", *percent) : "N/A";
}
std::string memoryText(const ProcessLoad& load) {
    return load.memoryBytes != 0 ? megabytes(load.memoryBytes) : "N/A";
}
const char* onOff(bool on) { return on ? "ON" : "OFF"; }

void addThreadLines(std::vector<BenchSetting>& lines, const PanelLinks& links) {
    const NetStatus& status = links.messages.status;
    const SimDriver::ThreadUse use = links.driver.threadUse();
    std::string threads = printed("CLIENT %u", use.own);
    if (const unsigned server = use.server + status.ccdServerThreads; server != 0)
        threads += printed("  SERVER %u", server);
    if (status.ccdGameShown.empty()) {
        lines.push_back(
            {"SIM THREADS", threads + (use.automatic ? "  (AUTO)" : printed("  (%u)", use.total))});
        lines.push_back({"PIN SIM THREADS", onOff(use.pinned)});
        return;
    }
    const bool withServer = !status.ccdServerShown.empty();
    lines.push_back({"SIM THREADS", threads + (withServer ? "  (CCDS)" : "  (CCD)")});
    lines.push_back({"PIN TO CCDS", "GAME CCD " + status.ccdGameShown +
                                        (withServer ? "  SERVER CCD " + status.ccdServerShown : "")});
}

void addPictureLines(std::vector<BenchSetting>& lines, const Settings& settings, PixelSize window) {
    const renderdriver::ActiveDriver& driver = renderdriver::active();
    const std::string cap = settings.maxFps > 0 ? std::to_string(settings.maxFps) : "UNLIMITED";
    const int filter = settings.textureFilter;
    lines.push_back({"RESOLUTION", printed("%d X %d", window.w, window.h)});
    lines.push_back(
        {"RENDERER", renderdriver::label(driver.name) + (driver.requested.empty() ? " (AUTO)" : "")});
    lines.push_back({"FULLSCREEN", onOff(settings.fullscreen)});
    lines.push_back({"VSYNC", onOff(settings.vsync)});
    lines.push_back({"MAX FPS", settings.vsync ? "(VSYNC)" : cap});
    lines.push_back({"TEXFILTER", filter > 1 ? "EVERYTHING" : filter == 1 ? "UNITS" : "OFF"});
}

void addMemoryLines(std::vector<BenchSetting>& lines, const std::vector<BenchSample>& samples,
                    std::uint64_t cap) {
    std::uint64_t ownPeak = 0, cardPeak = 0, cardTotal = 0;
    for (const BenchSample& sample : samples) {
        ownPeak = std::max(ownPeak, sample.textureBytes);
        cardPeak = std::max(cardPeak, sample.gpu.memoryUsed);
        cardTotal = std::max(cardTotal, sample.gpu.memoryTotal);
    }
    lines.push_back({"GPU TEX CAP", cap == TextureBudget::noLimit ? "UNLIMITED" : megabytes(cap)});
    lines.push_back({"GPU PEAK", megabytes(ownPeak)});
    if (cardPeak == 0) return;
    const std::string used =
        cardTotal == 0 ? megabytes(cardPeak)
                       : std::to_string(cardPeak / TextureBudget::mib) + " / " + megabytes(cardTotal);
    lines.push_back({"SYS VRAM", used + " PEAK"});
}

}  // namespace

BenchRow benchHeadings() {
    return {"TIME", "UNITS", "CLI CPU", "CLI MEM", "GPU MEM", "GPU%", "SRV CPU", "SRV MEM", "FPS", "SIM"};
}

BenchRow benchRow(const BenchSample& s) {
    return {printed("%dS", s.second),
            std::to_string(s.units),
            percentText(s.client.cpuPercent),
            memoryText(s.client),
            megabytes(s.textureBytes),
            percentText(s.gpu.utilization),
            percentText(s.server.cpuPercent),
            memoryText(s.server),
            printed("%.0f", static_cast<double>(s.fps)),
            speedLevelText(static_cast<int>(std::lround(10 * s.simSpeed)) - 10)};
}

std::string benchTestLine(const Benchmark& benchmark) {
    constexpr const char* names[] = {"LOW", "MEDIUM", "HIGH", "VERY HIGH", "ABSURD", "EXTRA ABSURD"};
    const int index = std::clamp(benchmark.level, 1, 6) - 1;
    std::string arena = benchmark.arena;
    for (char& letter : arena) letter = static_cast<char>(std::toupper(static_cast<unsigned char>(letter)));
    return "10-AI FFA -- " + arena +
           printed(" -- %s: 1 UNIT/FACTION EVERY %gS FOR 60S", names[index], 1.0 / (1 << index));
}

std::vector<BenchSetting> benchSettings(const PanelLinks& links, const Moment& m) {
    const bool retail = m.facts.pathfindingMode == net::Retail;
    std::vector<BenchSetting> lines{{"PATHFINDING", retail ? "RETAIL" : "RIROZO"}};
    if (links.session) lines.push_back({"SPEED", speedLevelText(links.session->gameSpeed() - 10)});
    addThreadLines(lines, links);
    const std::vector<BenchSample>& samples = links.benchmark->samples();
    const auto named =
        std::ranges::find_if(samples, [](const BenchSample& s) { return !s.gpu.name.empty(); });
    if (named != samples.end()) lines.push_back({"GPU", named->gpu.name});
    addPictureLines(lines, links.settings.value, links.benchmark->window());

    addMemoryLines(lines, samples, links.gpu.budget.cap());
    return lines;
}

}  // namespace vh::client
