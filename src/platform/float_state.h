#pragma once

#include <cstdint>

namespace vh::platform {

// Rounds to nearest, keeps denormals and traps nothing while it lives, then gives the thread back its own
// state. Drivers and codecs loaded into a client change that state, and a tick computed under it would not
// match the other peers'.
class FloatState {
  public:
    FloatState();
    ~FloatState();
    FloatState(const FloatState&) = delete;
    FloatState& operator=(const FloatState&) = delete;

  private:
    std::uint64_t before;
};

}  // namespace vh::platform
