#include "platform/secure_random.h"

#define WIN32_LEAN_AND_MEAN
#include <windows.h>
// The next header needs the one above.
#include <bcrypt.h>

namespace vh::platform {

bool secureRandom(std::span<std::uint8_t> into) {
    if (into.empty()) return true;
    if (into.size() > MAXDWORD) return false;
    return BCryptGenRandom(nullptr, into.data(), static_cast<ULONG>(into.size()),
                           BCRYPT_USE_SYSTEM_PREFERRED_RNG) == 0;
}

}  // namespace vh::platform
