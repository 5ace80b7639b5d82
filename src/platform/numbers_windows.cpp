#include "platform/numbers.h"

#include <cctype>
#include <charconv>
#include <cstdlib>
#include <cstring>

namespace vh {

// The system's strtod rounds long numbers wrongly, knows no hexadecimal ones and takes "1d2" for 100. A peer
// on Linux would read other numbers from the same file.
double numberAt(const char* text, const char** end) {
    const char* at = text + std::strspn(text, " \t\n\v\f\r");
    const bool isNegative = *at == '-';
    if (isNegative || *at == '+') ++at;
    const char* const last = at + std::strlen(at);

    double number = 0;
    std::from_chars_result read{at, std::errc::invalid_argument};
    if (at[0] == '0' && (at[1] == 'x' || at[1] == 'X') &&
        (at[2] == '.' || std::isxdigit(static_cast<unsigned char>(at[2]))))
        read = std::from_chars(at + 2, last, number, std::chars_format::hex);
    if (read.ec == std::errc::invalid_argument && *at != '-') read = std::from_chars(at, last, number);

    *end = read.ec == std::errc::invalid_argument ? text : read.ptr;
    if (*end == text) return 0;
    // Infinity or zero: this much the system can tell.
    if (read.ec == std::errc::result_out_of_range) number = std::strtod(at, nullptr);
    return isNegative ? -number : number;
}

}  // namespace vh
