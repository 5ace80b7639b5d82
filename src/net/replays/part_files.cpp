/*
 * Ends a recording's pair of files, either by sealing and publishing the replay or by discarding
 * both; seal must succeed before publish, which only renames.
 */
#include "net/replays/part_files.h"

namespace vh::net {

namespace {

namespace fs = std::filesystem;

constexpr int mostNamesakes = 999;

void removeSideFile(const fs::path& part) {
    std::error_code ignored;
    fs::remove(sideFileOf(part), ignored);
}

}  // namespace

fs::path sideFileOf(const fs::path& part) { return fs::path(part) += sideExtension; }

bool seal(const platform::LockedFile& part, const TickSpan& span, std::span<const ReplayCheck> checks) {
    Writer count;
    count.u32(span.ticks);
    // Truncating first drops a torn record behind the last whole tick, and the checks then begin
    // at that very place. Each step runs only if the one before it succeeded.
    return part.truncate(span.end) && part.write(span.end, checksSection(checks)) &&
           part.write(span.countAt, count.payload) && part.sync();
}

fs::path publish(platform::LockedFile& part) {
    const fs::path unfinished = part.path();
    // Two extensions go: "game-1-5.vhrep.part" becomes "game-1-5".
    const fs::path stem = fs::path(unfinished).replace_extension().replace_extension();
    for (int namesakes = 0; namesakes <= mostNamesakes; ++namesakes) {
        fs::path name = stem;
        if (namesakes > 0) name.concat("-").concat(std::to_string(namesakes));
        // Refusing a taken name makes the rename itself the test, so no other replay is
        // overwritten.
        const platform::Renamed outcome = part.rename(name += replayExtension, platform::IfTaken::Refuse);
        if (outcome == platform::Renamed::Failed) break;
        if (outcome == platform::Renamed::NameTaken) continue;
        removeSideFile(unfinished);
        return name;
    }
    return {};
}

void discard(platform::LockedFile& part) {
    removeSideFile(part.path());
    part.remove();
}

}  // namespace vh::net
