/*
 * Formats the current local time through localtime_s, which takes its arguments in the opposite
 * order to localtime_r. Text longer than 127 characters comes back empty.
 */
#include "platform/local_time.h"

#include <ctime>

namespace vh::platform {

std::string localTimeText(const char* format) {
    const std::time_t now = std::time(nullptr);
    std::tm local{};
    localtime_s(&local, &now);
    char text[128];
    return {text, std::strftime(text, sizeof text, format, &local)};
}

}  // namespace vh::platform
