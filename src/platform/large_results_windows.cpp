#include "platform/large_results.h"

namespace vh::platform {

// Large pages need a privilege here that players do not have.
void reserveLarge(Bytes& bytes, std::size_t size) { bytes.reserve(size); }

}  // namespace vh::platform
