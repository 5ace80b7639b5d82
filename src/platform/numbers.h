#pragma once

namespace vh {

// strtod that no process locale can change: "1.5" is the same number for every player.
double numberAt(const char* text, const char** end);

}  // namespace vh
