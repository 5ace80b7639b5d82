#pragma once

#include <stdexcept>
#include <string>

namespace vh::app {

// Ends the program before its first screen, with exit code 1. The text is one line for the error stream. With
// a title, the details are also shown in a message box, for those who have no such stream.
struct StartFailure : std::runtime_error {
    explicit StartFailure(const std::string& line, std::string title = {}, std::string details = {})
        : std::runtime_error(line), boxTitle(std::move(title)), boxText(std::move(details)) {}

    std::string boxTitle, boxText;
};

}  // namespace vh::app
