#pragma once

#include <string>

namespace vh {

// Prints a line to the error stream unless this process has printed it before: data sets are mounted and
// files are read again and again.
void reportOnce(const std::string& line);

}  // namespace vh
