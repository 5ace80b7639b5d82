#pragma once

#include <cstdint>

namespace vh::test {

// A port of this machine on which nobody listens, for a program that is about to start.
std::uint16_t freePort();

}  // namespace vh::test
