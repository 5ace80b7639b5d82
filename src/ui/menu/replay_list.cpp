/*
 * Finds the recordings in a folder and turns them into the entries of a replay menu. A scan first
 * has unfinished recordings recovered, then lists the files by date and peeks into each one, so a
 * recording completed by the first step can show up in the same scan.
 */
#include "ui/menu/replay_list.h"

#include "base/files.h"
#include "net/replays/recovery.h"
#include "net/replays/replay_file.h"
#include "sim/core/ticks.h"

#include <algorithm>
#include <cstdio>
#include <functional>
#include <utility>

namespace vh::menu {

namespace {

namespace fs = std::filesystem;

using DatedFile = std::pair<fs::file_time_type, fs::path>;

std::vector<DatedFile> newestFirst(const fs::path& folder) {
    std::vector<DatedFile> files;
    std::error_code error, ignored;
    // File errors land in codes and do not throw: a folder that cannot be opened gives an empty
    // list, and a failed step ends the walk with the files found so far.
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        if (entry->path().extension() == net::replayExtension && entry->is_regular_file(ignored))
            files.emplace_back(entry->last_write_time(ignored), entry->path());
    std::ranges::sort(files, std::greater{}, &DatedFile::first);
    return files;
}

}  // namespace

ReplayList scanReplays(const fs::path& folder) {
    ReplayList list;
    if (folder.empty()) return list;
    net::recoverReplayParts(folder);
    for (const auto& [written, file] : newestFirst(folder)) {
        net::ReplayPeek peek;
        if (!net::peekReplayFile(file, peek)) continue;
        if (peek.playable) list.playable.push_back({utf8(file), utf8(file.stem()), playingTime(peek.ticks)});
        else ++list.otherVersions;
    }
    return list;
}

std::string playingTime(std::uint32_t ticks) {
    constexpr unsigned ticksPerSecond = sim::ticksPerSecond;
    if (ticks == 0) return {};
    // Part seconds are dropped, so a count below one second still reads 0:00, and 3661 seconds
    // read 1:01:01.
    const unsigned seconds = ticks / ticksPerSecond, minutes = seconds / 60;
    char text[32];
    if (minutes < 60) std::snprintf(text, sizeof text, "%u:%02u", minutes, seconds % 60);
    else std::snprintf(text, sizeof text, "%u:%02u:%02u", minutes / 60, minutes % 60, seconds % 60);
    return text;
}

}  // namespace vh::menu
