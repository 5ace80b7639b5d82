#pragma once

#include "base/stop_token.h"
#include "server/certificates/http.h"

#include <chrono>

namespace vh::srv::acme {

// No wait sleeps longer than this without looking whether it is to stop.
constexpr std::chrono::milliseconds stopLatency{100};
// Asking whether a certificate is revoked cannot be stopped, and takes at most this long.
constexpr int revocationLimitMs = 4000;

// Sends one request over a connection of its own, to a peer that the system's roots vouch for, and returns
// the answer whatever its status. It follows no redirect. Throws after 30 seconds, and "cancelled" when
// stopped.
Response https(const std::string& address, Method method, std::string_view body, const StopToken& stop);

}  // namespace vh::srv::acme
