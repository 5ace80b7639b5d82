#include "platform/process.h"

namespace vh::platform {

// Backslashes mean themselves, except in front of a quotation mark, where each pair stands for one.
std::string quoteWindowsArgument(std::string_view text) {
    std::string quoted = "\"";
    std::size_t backslashes = 0;
    for (const char c : text) {
        if (c == '"') quoted.append(backslashes + 1, '\\');
        backslashes = c == '\\' ? backslashes + 1 : 0;
        quoted += c;
    }
    return quoted.append(backslashes, '\\') + '"';
}

}  // namespace vh::platform
