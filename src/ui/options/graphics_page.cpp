#include "ui/gfx/render_driver.h"
#include "ui/gfx/texture_budget.h"
#include "ui/options/pages.h"
#include "ui/settings/fullscreen.h"

#include <algorithm>
#include <cstdio>

namespace vh::options {
namespace {

constexpr int lowestCap = 30, highestCap = 240;
constexpr int noCap = 250;  // the slider's last stretch means no limit

void addFrameCap(Rows& rows, Settings& s) {
    Control& row = rows.slider("MAX FPS", s.maxFps, lowestCap, noCap, [](float value) {
        return rounded(value) > highestCap ? "UNLIMITED" : plainNumber(value);
    });
    row.get = [&s] { return s.maxFps > 0 ? s.maxFps : noCap; };
    row.set = [&s](float value) { s.maxFps = rounded(value) > highestCap ? 0 : rounded(value); };
    row.enabled = [&s] { return !s.vsync; };
}

std::string rendererLabel(const std::string& name) {
    const renderdriver::ActiveDriver& running = renderdriver::active();
    if (!name.empty()) return renderdriver::label(name);
    const bool chosenForUs = running.requested.empty() && !running.name.empty();
    return chosenForUs ? "Auto (" + renderdriver::label(running.name) + ")" : "Auto";
}

void addRenderer(Rows& rows, Settings& s) {
    Lines names = renderdriver::available(), labels;
    names.insert(names.begin(), "");
    if (std::ranges::count(names, s.renderer) == 0) names.push_back(s.renderer);
    for (const std::string& name : names) labels.push_back(rendererLabel(name));
    Control& row = rows.add(Control::Kind::Choice, "RENDERER");
    row.choices = [labels] { return labels; };
    row.get = [&s, names] { return indexIn(names, s.renderer); };
    row.set = [&s, names](float index) { s.renderer = names.at(rounded(index)); };
    row.note = [&s] {
        const renderdriver::ActiveDriver& running = renderdriver::active();
        if (!s.renderer.empty() && s.renderer == running.unavailable) return "UNAVAILABLE";
        return s.renderer != running.requested ? "RESTART REQUIRED" : "";
    };
}

// A choice whose help has a line for each entry and marks the one in force.
void addExplainedChoice(Rows& rows, const char* label, int& field, Lines entries, Lines meanings) {
    rows.choice(label, field, std::move(entries)).help = [&field, meanings] {
        Lines lines;
        for (const std::string& line : meanings)
            lines.push_back((std::ssize(lines) == field ? "> " : "  ") + line);
        return lines;
    };
}

Lines memoryLimitLabels() {
    constexpr int gibibyte = 1024;
    Lines labels;
    for (const int limit : Settings::gpuMemoryLimits) {
        char text[32];
        const bool large = limit >= gibibyte;
        std::snprintf(text, sizeof text, "%g %s%s", large ? double(limit) / gibibyte : limit,
                      large ? "GB" : "MB", limit == Settings::defaultGpuMemory ? " (default)" : "");
        labels.push_back(text);
    }
    labels.push_back("Unlimited");
    return labels;
}

bool isLowered(TextureBudget& budget) {
    budget.relax();
    return budget.cap() < budget.configuredCap();
}

std::string memoryInUse(TextureBudget& budget) {
    const auto megabytes = [](std::uint64_t bytes) {
        return std::to_string(bytes / TextureBudget::mib) + " MB";
    };
    const char* const remark = isLowered(budget) ? " (LOWERED AFTER A GPU ERROR)." : ".";
    const std::string used = "IN USE NOW: " + megabytes(budget.bytes());
    return budget.cap() == TextureBudget::noLimit ? used + "."
                                                  : used + " OF " + megabytes(budget.cap()) + remark;
}

void addMemoryLimit(Rows& rows, Settings& s, TextureBudget& budget) {
    static constexpr const auto& limits = Settings::gpuMemoryLimits;
    Control& row = rows.add(Control::Kind::Choice, "GPU MEMORY LIMIT");
    row.choices = memoryLimitLabels;
    // "Unlimited" is the entry behind the last limit.
    row.get = [&s] {
        return std::ranges::find(limits, snapGpuMemoryLimit(s.gpuMemoryLimit)) - limits.begin();
    };
    row.set = [&s](float index) {
        s.gpuMemoryLimit = index < limits.size() ? limits[rounded(index)] : Settings::unlimitedGpuMemory;
    };
    row.note = [&budget] { return isLowered(budget) ? "LOWERED FOR NOW" : ""; };
    row.help = [&budget] {
        return Lines{
            "THE MOST VIDEO MEMORY THE GAME'S OWN TEXTURES MAY USE. 1.25 GB IS THE DEFAULT. TAKES EFFECT AT "
            "ONCE.",
            "LOWER: LESS OF THE MAP IS KEPT READY OFF-SCREEN, SO AFTER A PAN OR A MINIMAP JUMP THE TERRAIN "
            "CAN "
            "LOOK BLURRY FOR A MOMENT BEFORE IT SHARPENS, AND BIG BATTLES MAY DRAW A LITTLE SLOWER WITH "
            "SLIGHTLY "
            "FLATTER BUILDING SHADING. UNITS ARE NEVER HIDDEN.",
            "HIGHER OR UNLIMITED: ONLY HELPS IF YOUR CARD HAS MEMORY TO SPARE. NOTHING CHANGES UNTIL THE "
            "GAME "
            "ACTUALLY NEEDS MORE.",
            memoryInUse(budget)};
    };
}

}  // namespace

void addGraphicsRows(Rows& rows, Settings& s, TextureBudget& budget) {
    rows.heading("DISPLAY");
    rows.toggle("FULLSCREEN", s.fullscreen);
    rows.toggle("VSYNC", s.vsync);
    addFrameCap(rows, s);

    rows.heading("GRAPHICS");
    addRenderer(rows, s);
    rows.toggle("IGNORE WINDOWS DISPLAY SCALING", s.ignoreDpiScaling).note = [&s] {
        return s.ignoreDpiScaling != dpiIgnoredAtStartup() ? "RESTART REQUIRED" : "";
    };
    addExplainedChoice(
        rows, "TEXTURE FILTERING", s.textureFilter, {"Off", "Units", "Everything"},
        {"OFF: NOTHING IS SMOOTHED, AS IN THE ORIGINAL GAME.",
         "UNITS: SMOOTHS UNIT TEXTURES AND UNIT SHADOWS.",
         "EVERYTHING: UNITS, PLUS TERRAIN, TREES, ROCKS AND EFFECTS ONCE ZOOMED IN PAST 1.5X."});
    rows.toggle("SHADOWS", s.unitShadows);
    rows.toggle("SMOOTH GUI ART", s.smoothArt);
    rows.toggle("SMOOTH MOVIES", s.videoDeblock);
    rows.toggle("TREES SWAY IN WIND", s.treeSway);
    addExplainedChoice(
        rows, "HIDDEN UNITS", s.hiddenUnits, {"Off", "Dots", "Fade"},
        {"OFF: TREES, ROCKS AND BUILDINGS HIDE THE UNITS BEHIND THEM, AS IN THE ORIGINAL GAME.",
         "DOTS: A UNIT WHOSE CENTRE IS HIDDEN SHOWS ITS TACTICAL DOT ON TOP.",
         "FADE: A TREE, ROCK OR BUILDING OVER A UNIT FADES OUT."});
    rows.slider("FADE OPACITY", s.hiddenFadeOpacity, 0, 100, percent).enabled = [&s] {
        return s.hiddenUnits == hiddenunits::fade;
    };
    rows.toggle("SMOOTH MOTION", s.smoothMotion);
    addMemoryLimit(rows, s, budget);
}

}  // namespace vh::options
