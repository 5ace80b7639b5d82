#include "sim/setup/sight_data.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/archives/optional_file.h"
#include "data/art/gaf.h"
#include "data/text/tdf.h"
#include "sim/world/sight_tables.h"

#include <algorithm>
#include <charconv>
#include <stdexcept>
#include <string>

namespace vh::sim {
namespace {

constexpr const char* raysPath = "gamedata/los.tdf";
constexpr const char* masksPath = "anims/vismasks.gaf";
constexpr int longestRange = 17;  // sight cells

void loadMasks(const hpi::Vfs& data, RetailSightTables& tables) {
    gaf::Palette grey;
    for (std::size_t i = 0; i < 256; ++i) {
        const auto shade = static_cast<std::uint8_t>(i);
        grey.colors[i] = {shade, shade, shade, 255};
    }
    constexpr int background = 9;
    const auto art = hpi::readOptional(
        data, masksPath, [&](const Bytes& file) { return gaf::load(file, grey, background, masksPath); });
    if (!art) return;
    for (const gaf::Sequence& sequence : *art) {
        if (!sameName(sequence.name, "vismask")) continue;
        for (std::size_t i = 0; i < std::min(sequence.frames.size(), tables.masks.size()); ++i) {
            const gaf::Frame& frame = sequence.frames[i];
            constexpr std::int32_t largest = 255;
            if (frame.width < 1 || frame.height < 1 || frame.width > largest || frame.height > largest)
                continue;
            RetailVisMask& mask = tables.masks[i];
            mask.width = static_cast<std::int16_t>(frame.width);
            mask.height = static_cast<std::int16_t>(frame.height);
            mask.originX = static_cast<std::int16_t>(frame.xOffset);
            mask.originY = static_cast<std::int16_t>(frame.yOffset);
            mask.bits.clear();
            for (std::size_t pixel = 3; pixel < frame.pixels.size(); pixel += 4)
                mask.bits.push_back(frame.pixels[pixel] != 0);
        }
    }
}

std::vector<std::int32_t> numbersOf(const std::string& list) {
    std::vector<std::int32_t> numbers;
    for (const char *at = list.data(), *end = at + list.size(); at < end;) {
        const char* const comma = std::find(at, end, ',');
        while (at != comma && (*at == ' ' || *at == '\t' || *at == '+')) ++at;
        std::int32_t number = 0;
        std::from_chars(at, comma, number);
        numbers.push_back(number);
        at = comma + (comma != end);
    }
    return numbers;
}

// The file has one quarter of each table. A ray turned three times makes the other quarters, each after the
// last.
class RayFile {
  public:
    std::vector<RaySet> read(const tdf::Node& root) {
        std::vector<RaySet> tables;
        const tdf::Node* const info = root.child("tableinfo");
        const std::int32_t count = info ? info->intOr("numtables", 0) : 0;
        for (std::int32_t i = 1; i <= count; ++i) {
            take(1);
            readTable(root.child("table" + std::to_string(i)), tables.emplace_back());
        }
        return tables;
    }

  private:
    // Counts are what a mod writes there; real files have some thousand steps.
    void take(std::int64_t parts) {
        left -= std::max<std::int64_t>(parts, 0);
        if (left < 0) throw std::runtime_error(std::string(raysPath) + ": too many sight rays");
    }

    void readTable(const tdf::Node* table, RaySet& set) {
        if (!table) return;
        const std::int32_t lines = table->intOr("numlines", 0);
        take(lines);
        std::vector<std::vector<RaySet::Step>> quarter;
        for (std::int32_t i = 1; i <= lines; ++i) {
            const std::vector<std::int32_t> numbers =
                numbersOf(table->valueOr("line" + std::to_string(i), ""));
            const std::int32_t pairs = numbers.empty() ? 0 : std::max(numbers[0], 0);
            take(pairs);
            const auto number = [&](std::size_t at) {
                return static_cast<std::int8_t>(at < numbers.size() ? numbers[at] : 0);
            };
            std::vector<RaySet::Step>& ray = quarter.emplace_back();
            for (std::size_t k = 1; k <= static_cast<std::size_t>(pairs); ++k)
                ray.push_back({number(2 * k - 1), negated(number(2 * k))});
        }
        for (int turn = 0; turn < 4; ++turn)
            for (std::vector<RaySet::Step>& ray : quarter) {
                set.add(ray);
                for (RaySet::Step& step : ray) step = {negated(step.dz), step.dx};
            }
    }

    static std::int8_t negated(std::int8_t value) { return static_cast<std::int8_t>(-value); }

    std::int64_t left = 1'000'000;
};

}  // namespace

std::shared_ptr<const RetailSightTables> loadSightTables(const hpi::Vfs& data) {
    auto tables = std::make_shared<RetailSightTables>(*retailDefaultSightTables());
    loadMasks(data, *tables);
    if (auto rays = hpi::readOptional(
            data, raysPath, [](const Bytes& text) { return RayFile().read(tdf::parseText(text, raysPath)); }))
        tables->rayTables = std::move(*rays);
    if (tables->rayTables.empty()) {
        logLine("setup: no rays in %s; units see along those of the engine", raysPath);
        for (int range = 1; range <= longestRange + 1; ++range)
            tables->rayTables.push_back(retailRimRays(range));
    }
    return tables;
}

}  // namespace vh::sim
