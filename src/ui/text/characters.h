#pragma once

#include "base/utf8.h"

namespace vh {

// Takes the first character off a text as the interface font shows it: a control character is a space.
constexpr char32_t takeShownCharacter(std::string_view& text) {
    const char32_t character = takeCharacter(text);
    return character < ' ' || (character >= 0x7F && character < 0xA0) ? U' ' : character;
}

}  // namespace vh
