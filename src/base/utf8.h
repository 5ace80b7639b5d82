#pragma once

#include <string>
#include <string_view>

namespace vh {

constexpr char32_t replacementCharacter = 0xFFFD;

// Takes the first character off a text that is not empty. A byte that begins no proper character is taken
// alone and reads as the replacement character.
constexpr char32_t takeCharacter(std::string_view& text) {
    const auto lead = static_cast<unsigned char>(text.front());
    text.remove_prefix(1);
    if (lead < 0x80) return lead;
    const std::size_t more = lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : 1;
    if (lead < 0xC2 || lead > 0xF4 || text.size() < more) return replacementCharacter;
    char32_t code = lead & (0x3FU >> more);
    for (const char byte : text.substr(0, more)) {
        if ((byte & 0xC0) != 0x80) return replacementCharacter;
        code = code << 6 | static_cast<char32_t>(byte & 0x3F);
    }
    constexpr char32_t least[] = {0, 0x80, 0x800, 0x10000};
    if (code < least[more] || code > 0x10FFFF || (code >= 0xD800 && code < 0xE000))
        return replacementCharacter;
    text.remove_prefix(more);
    return code;
}

// Returns the place of the first byte of the last character, and 0 for an empty text.
constexpr std::size_t lastCharacterAt(std::string_view text) {
    std::size_t last = 0;
    for (std::string_view rest = text; !rest.empty(); takeCharacter(rest)) last = text.size() - rest.size();
    return last;
}

// Removes the last character with all its bytes.
inline void dropLastCharacter(std::string& text) { text.resize(lastCharacterAt(text)); }

}  // namespace vh
