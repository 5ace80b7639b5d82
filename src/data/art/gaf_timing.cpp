/*
 * Works out how long animations last from the stored frame durations, without decoding a pixel.
 * Sequence names are compared through hpi::MountSet::key. FeatureBurnTiming sums whole sequences
 * and keeps the sums per art file and per flame, so a file shared by many features is read once in
 * each role.
 */
#include "data/archives/optional_file.h"
#include "data/art/gaf.h"
#include "data/text/tdf.h"

#include <algorithm>

namespace vh::gaf {
namespace {

std::string keyed(const tdf::Node& feature, std::string_view key) {
    return hpi::MountSet::key(feature.valueOr(key, ""));
}

// Art that cannot be read is not drawn and lasts no time, the same on every machine.
std::vector<Sequence> outlineOf(const hpi::Vfs& data, const std::string& name) {
    const std::string path = "anims/" + name + ".gaf";
    return hpi::readOptional(data, path, [&](const Bytes& file) { return outline(file, path); })
        .value_or(std::vector<Sequence>());
}

// A frame without a duration is shown for one tick.
std::uint32_t ticks(std::uint16_t rawDuration) { return std::max<std::uint32_t>(rawDuration, 1); }

}  // namespace

std::vector<std::uint16_t> animationTiming(const hpi::Vfs& data, const std::string& name) {
    // The name must already be in key form, because it is compared as it stands with the key of
    // each sequence. Durations come back as stored, zeros included; whoever adds them up applies
    // ticks().
    if (name.empty()) return {};
    for (const Sequence& sequence : outlineOf(data, name)) {
        if (sequence.frames.empty() || hpi::MountSet::key(sequence.name) != name) continue;
        std::vector<std::uint16_t> durations;
        for (const Frame& frame : sequence.frames) durations.push_back(frame.rawDuration);
        return durations;
    }
    return {};
}

std::uint32_t FeatureBurnTiming::body(const tdf::Node& feature, std::string_view key) {
    const std::string file = keyed(feature, "filename"), name = keyed(feature, key);
    if (file.empty() || name.empty()) return 0;
    // The entry is made before the file is read, so art that is missing or broken leaves an empty
    // map and is not tried again.
    const auto [known, isNew] = sequenceTiming.try_emplace(file);
    auto& timing = known->second;
    if (isNew) {
        for (const Sequence& sequence : outlineOf(*vfs, file)) {
            std::uint32_t total = 0;
            // Stored durations of 0, 3 and 2 add up to 1 + 3 + 2 = 6 ticks.
            for (const Frame& frame : sequence.frames) total += ticks(frame.rawDuration);
            timing[hpi::MountSet::key(sequence.name)] = total;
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
        // The flames overlap, so the longer one counts, and it replaces the time of the body: a
        // body of 90 with flames of 40 and 60 gives 60.
        flames = std::max(flames, flame->second);
    }
    return flames != 0 ? flames : bodyTicks;
}

}  // namespace vh::gaf
