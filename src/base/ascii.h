#pragma once

#include <string>
#include <string_view>

namespace vh {

// Names in game data are compared without regard to the case of A to Z, and of nothing else: the locale of a
// machine must never decide whether two peers see the same file.
constexpr char lowered(char c) { return c >= 'A' && c <= 'Z' ? static_cast<char>(c + ('a' - 'A')) : c; }

inline std::string lowered(std::string_view text) {
    std::string result(text);
    for (char& c : result) c = lowered(c);
    return result;
}

constexpr bool isPrintable(char c) { return c >= ' ' && c <= '~'; }

inline bool sameName(std::string_view a, std::string_view b) {
    if (a.size() != b.size()) return false;
    for (std::size_t i = 0; i < a.size(); ++i)
        if (lowered(a[i]) != lowered(b[i])) return false;
    return true;
}

}  // namespace vh
