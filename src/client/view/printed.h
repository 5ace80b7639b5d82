#pragma once

#include <cstdio>
#include <string>

namespace vh::client {

// For numbers and short labels: the result is cut after 63 bytes.
template <class... Values>
std::string printed(const char* format, Values... values) {
    char text[64];
    std::snprintf(text, sizeof text, format, values...);
    return text;
}

}  // namespace vh::client
