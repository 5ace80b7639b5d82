/*
 * Formats the current local time in a buffer of its own; text longer than 127 characters comes
 * back empty.
 */
#include "platform/local_time.h"

#include <ctime>

namespace vh::platform {

std::string localTimeText(const char* format) {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_r(&now, &local);
    char text[128];
    return {text, std::strftime(text, sizeof text, format, &local)};
}

}  // namespace vh::platform
