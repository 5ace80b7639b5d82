#pragma once

#include <atomic>
#include <memory>

namespace vh {

// Set by one thread to end the work of another. Empty = the work cannot be cancelled.
using StopToken = std::shared_ptr<const std::atomic<bool>>;

inline bool isStopped(const StopToken& stop) { return stop && stop->load(); }

}  // namespace vh
