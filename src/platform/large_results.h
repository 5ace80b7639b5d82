#pragma once

#include "base/bytes.h"

namespace vh::platform {

// Gives `bytes` room for that many, in large pages where the system has them. Touching fresh memory page by
// page costs more than reading a file into it.
void reserveLarge(Bytes& bytes, std::size_t size);
void reserveLarge(std::vector<std::int16_t>& samples, std::size_t count);

}  // namespace vh::platform
