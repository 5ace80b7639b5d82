/*
 * Decides which group of cores the game and its local server run on, and with how many threads.
 * The shorter `planCcds` asks the machine for its groups and passes them to the longer one, which
 * works on its arguments alone.
 */
#include "app/cpu_plan.h"

#include "ui/settings/settings.h"

#include <algorithm>

namespace vh::app {

std::optional<CcdPlan> planCcds(const Settings& settings, std::span<const platform::Ccd> groups,
                                bool withLocalServer) {
    if (!settings.ccdPin || groups.size() < 2) return std::nullopt;
    // A wish outside the list, such as -1 or a group that this machine lacks, gives way to the
    // default.
    const auto chosen = [&](int wish, int otherwise) {
        return wish >= 0 && wish < std::ssize(groups) ? wish : otherwise;
    };
    CcdPlan plan;
    plan.gameCcd = chosen(settings.ccdGame, std::max(platform::largestL3({groups.begin(), groups.end()}), 0));
    plan.serverCcd = chosen(settings.ccdServer, plan.gameCcd == 0 ? 1 : 0);

    const platform::Ccd &game = groups[plan.gameCcd], &server = groups[plan.serverCcd];
    const bool shared = withLocalServer && plan.gameCcd == plan.serverCcd;
    plan.gameCpus = game.cpus;
    plan.serverCpus = server.cpus;
    // In a shared group the game gets the odd core: seven become four and three. Neither side
    // drops below one thread.
    plan.gameThreads = std::max(shared ? (game.performanceCores + 1) / 2 : game.performanceCores, 1U);
    plan.serverThreads = std::max(shared ? server.performanceCores / 2 : server.performanceCores, 1U);
    return plan;
}

std::optional<CcdPlan> planCcds(const Settings& settings, bool withLocalServer) {
    if (!settings.ccdPin || !platform::detectCpus().pinnable) return std::nullopt;
    return planCcds(settings, platform::detectCcds(), withLocalServer);
}

}  // namespace vh::app
