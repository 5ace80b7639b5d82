/*
 * Fills the span from getrandom(), which may give fewer bytes than asked, so the loop goes on with
 * the rest.
 */
#include "platform/secure_random.h"

#include <cerrno>
#include <sys/random.h>

namespace vh::platform {

bool secureRandom(std::span<std::uint8_t> into) {
    while (!into.empty()) {
        const ssize_t got = ::getrandom(into.data(), into.size(), 0);
        if (got < 0 && errno == EINTR) continue;
        if (got <= 0) return false;
        into = into.subspan(static_cast<std::size_t>(got));
    }
    return true;
}

}  // namespace vh::platform
