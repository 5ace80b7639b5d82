#include "server/game/thread_share.h"

#include "base/report.h"
#include "platform/cpus.h"

#include <algorithm>

namespace vh::srv {

ThreadShare threadShare(const SimThreads& threads, std::size_t games, std::size_t index) {
    constexpr std::size_t most = 64;
    const std::size_t least = threads.total < 2 ? 1 : 2;
    const std::size_t count = std::clamp(threads.total / std::max<std::size_t>(games, 1), least, most);

    ThreadShare share{static_cast<unsigned>(count), !threads.cpus.empty(), {}};
    for (std::size_t i = index * count; i < std::min((index + 1) * count, threads.cpus.size()); ++i)
        share.cpus.push_back(threads.cpus[i]);
    return share;
}

std::string describeShares(const SimThreads& threads, std::size_t games) {
    std::string pinned;
    unsigned unpinned = 0;
    for (std::size_t index = 0; index < games && !threads.cpus.empty(); ++index) {
        ThreadShare share = threadShare(threads, games, index);
        std::erase(share.cpus, -1);
        pinned +=
            (index > 0 ? " / " : "") + (share.cpus.empty() ? "none" : platform::cpuListText(share.cpus));
        unpinned += share.threads - static_cast<unsigned>(share.cpus.size());
    }
    return formatted("sim threads: %u (%s%u over %zu game%s)%s", threadShare(threads, games, 0).threads,
                     threads.automatic ? "auto: " : "", threads.total, games, games == 1 ? "" : "s",
                     platform::pinnedText(pinned, unpinned).c_str());
}

}  // namespace vh::srv
