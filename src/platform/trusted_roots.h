#pragma once

#include "base/bytes.h"

namespace vh::platform {

// The root certificates (DER) that the system keeps where the TLS library does not look by itself.
std::vector<Bytes> trustedRoots();

}  // namespace vh::platform
