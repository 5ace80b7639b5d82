/*
 * Swaps the thread's floating-point control register for fixed settings and puts the saved value
 * back on destruction: MXCSR on x86-64, FPCR on AArch64. Constructor and destructor must run on
 * the same thread.
 */
#include "platform/float_state.h"

#if defined(__x86_64__)

#include <xmmintrin.h>

namespace vh::platform {

FloatState::FloatState() : before(_mm_getcsr()) { _mm_setcsr(0x1F80); }
FloatState::~FloatState() { _mm_setcsr(static_cast<unsigned>(before)); }

}  // namespace vh::platform

#elif defined(__aarch64__)

namespace vh::platform {

FloatState::FloatState() {
    asm volatile("mrs %0, fpcr" : "=r"(before));
    asm volatile("msr fpcr, %0" : : "r"(std::uint64_t{0}));
}
FloatState::~FloatState() { asm volatile("msr fpcr, %0" : : "r"(before)); }

}  // namespace vh::platform

#else
#error "say how this processor keeps its rounding mode"
#endif
