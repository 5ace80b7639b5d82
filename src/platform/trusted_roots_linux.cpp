#include "platform/trusted_roots.h"

namespace vh::platform {

// Distributions keep theirs in the TLS library's default locations.
std::vector<Bytes> trustedRoots() { return {}; }

}  // namespace vh::platform
