#pragma once

#include "base/ascii.h"

#include <string>
#include <string_view>

namespace vh::tdo {

// True for ground plates and markers, whose own faces are never drawn. Model makers tell them by their names.
inline bool isAuxiliaryPiece(std::string_view name) {
    const std::string lower = lowered(name);
    const auto contains = [&](std::string_view part) { return lower.find(part) != std::string::npos; };
    return lower.ends_with("gp") || lower.ends_with("null") || lower.ends_with("off") || contains("ground") ||
           contains("gpoly") || contains("gpoint");
}

}  // namespace vh::tdo
