#pragma once

#include "base/stop_token.h"
#include "server/certificates/dates.h"

// When to order: what the authority advises (ACME renewal information, RFC 9773), and how long a failure
// waits.
namespace vh::srv::acme {

constexpr int hour = 3600, day = 24 * hour;
constexpr int usualPollInterval = 6 * hour;

struct Advice {
    bool offered = false;             // The authority gives advice at all.
    int status = 0;                   // This is the HTTP status of its answer.
    std::optional<UnixTime> renewAt;  // It is missing when the answer was of no use.
    std::string explanation;          // The address of a page that says why, or empty.
    int askAgainIn = day;             // In seconds.
};

// Asks the authority about the certificate with this `certId`. Throws when it cannot be asked.
Advice askAdvice(const std::string& directory, const std::string& id, UnixTime expiry, UnixTime now,
                 const StopToken& stop);

// Picks a moment in the window that the answer suggests, not before now. It depends on the id alone, so that
// a restart picks the same one and the authority's customers spread out. Returns nothing for an unusable
// answer.
std::optional<UnixTime> ariTime(std::string_view body, const std::string& id, UnixTime expiry, UnixTime now);

// Returns the seconds to wait after a failure: a minute after the first, a day from the fourth on, at least
// what the authority `asked` for, and up to a tenth more by chance.
UnixTime backoff(unsigned earlierFailures, int asked);

}  // namespace vh::srv::acme
