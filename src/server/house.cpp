#include "server/house.h"

#include "data/archives/virtual_path.h"

namespace vh::srv {

House::House(const Options& serverOptions, std::shared_ptr<const DataSet> data, Runner& runner)
    : options(serverOptions),
      uploads(options, runner),
      replays(options, runner),
      rooms(options, std::move(data), runner) {
    if (options.requireAuth) accounts.emplace(u8path(options.accountsFile), runner);
}

}  // namespace vh::srv
