/*
 * Saves the thread's MXCSR register, loads fixed settings and restores the saved value on
 * destruction.
 */
#include "platform/float_state.h"

#include <xmmintrin.h>

namespace vh::platform {

FloatState::FloatState() : before(_mm_getcsr()) { _mm_setcsr(0x1F80); }
FloatState::~FloatState() { _mm_setcsr(static_cast<unsigned>(before)); }

}  // namespace vh::platform
