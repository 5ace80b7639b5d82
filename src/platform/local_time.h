#pragma once

#include <string>

namespace vh::platform {

// The time on the user's wall, written by a format of strftime. Unlike std::localtime, any thread may call
// it.
std::string localTimeText(const char* format);

}  // namespace vh::platform
