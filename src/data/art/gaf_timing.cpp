#include "data/archives/vfs.h"
#include "data/art/gaf.h"
#include "data/text/tdf.h"

#include <algorithm>

namespace vh::gaf {
namespace {

std::string keyed(const tdf::Node& feature, std::string_view key) {
    return hpi::MountSet::key(feature.valueOr(key, ""));
}

std::string artPath(const std::string& name) { return "anims/" + name + ".gaf"; }

// A frame without a duration is shown for one tick.
std::uint32_t ticks(std::uint16_t rawDuration) { return std::max<std::uint32_t>(rawDuration, 1); }

}  // namespace

std::vector<std::uint16_t> animationTiming(const hpi::Vfs& data, const std::string& name) {
    if (name.empty()) return {};
    try {
        const std::optional<Bytes> file = data.tryRead(artPath(name));
        if (!file) return {};
        for (const Sequence& sequence : outline(*file, name)) {
            if (sequence.frames.empty() || hpi::MountSet::key(sequence.name) != name) continue;
            std::vector<std::uint16_t> durations;
            for (const Frame& frame : sequence.frames) durations.push_back(frame.rawDuration);
            return durations;
        }
    } catch (const std::exception&) {
        // Art that cannot be read is not drawn and lasts no time, the same on every machine.
    }
    return {};
}

std::uint32_t FeatureBurnTiming::body(const tdf::Node& feature, std::string_view key) {
    const std::string file = keyed(feature, "filename"), name = keyed(feature, key);
    if (file.empty() || name.empty()) return 0;
    const auto [known, isNew] = sequenceTiming.try_emplace(file);
    auto& timing = known->second;
    if (isNew) {
        try {
            for (const Sequence& sequence : outline(vfs->read(artPath(file)), file)) {
                std::uint32_t total = 0;
                for (const Frame& frame : sequence.frames) total += ticks(frame.rawDuration);
                timing[hpi::MountSet::key(sequence.name)] = total;
            }
        } catch (const std::exception&) {
            // The empty entry stays, so a missing file is looked for once.
        }
    }
    const auto found = timing.find(name);
    return found == timing.end() ? 0 : found->second;
}

std::uint32_t FeatureBurnTiming::burn(const tdf::Node& feature) {
    const std::uint32_t bodyTicks = body(feature, "seqnameburn");
    if (bodyTicks == 0) return 0;
    std::uint32_t flames = 0;
    for (const char* key : {"seqnamefrontflame", "seqnamebackflame"}) {
        const std::string name = keyed(feature, key);
        if (name.empty()) continue;
        const auto [flame, isNew] = flameTiming.try_emplace(name, 0);
        if (isNew)
            for (const std::uint16_t duration : animationTiming(*vfs, name)) flame->second += ticks(duration);
        flames = std::max(flames, flame->second);
    }
    return flames != 0 ? flames : bodyTicks;
}

}  // namespace vh::gaf
