#include "platform/large_results.h"

namespace vh::platform {

// Large pages need a privilege here that players do not have.
void reserveLarge(Bytes& bytes, std::size_t size) { bytes.reserve(size); }
void reserveLarge(std::vector<std::int16_t>& samples, std::size_t count) { samples.reserve(count); }

}  // namespace vh::platform
