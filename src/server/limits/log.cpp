#include "server/limits/log.h"

#include "base/ascii.h"

#include <cstdarg>
#include <cstdio>

namespace vh::srv {

namespace {

std::string formattedList(const char* format, std::va_list values) {
    std::va_list again;
    va_copy(again, values);
    const int length = std::vsnprintf(nullptr, 0, format, again);
    va_end(again);
    std::string text(length > 0 ? static_cast<std::size_t>(length) : 0, '\0');
    std::vsnprintf(text.data(), text.size() + 1, format, values);
    return text;
}

}  // namespace

std::string formatted(const char* format, ...) {
    std::va_list values;
    va_start(values, format);
    std::string text = formattedList(format, values);
    va_end(values);
    return text;
}

void logLine(const char* format, ...) {
    std::va_list values;
    va_start(values, format);
    const std::string text = formattedList(format, values);
    va_end(values);

    std::string line;
    for (const char c : text) {
        if (isPrintable(c)) line += c;
        else line += formatted("\\x%02x", static_cast<unsigned char>(c));
    }
    line += '\n';
    std::fputs(line.c_str(), stderr);
}

}  // namespace vh::srv
