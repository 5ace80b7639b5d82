#pragma once

#include <string>

#if defined(__MINGW32__)
#define VH_PRINTF [[gnu::format(gnu_printf, 1, 2)]]
#else
#define VH_PRINTF [[gnu::format(printf, 1, 2)]]
#endif

namespace vh::srv {

VH_PRINTF std::string formatted(const char* format, ...);

// Prints one line to the error stream, from any thread. Bytes outside printable ASCII are escaped, so that no
// name that a stranger chose can forge a line.
VH_PRINTF void logLine(const char* format, ...);

}  // namespace vh::srv
