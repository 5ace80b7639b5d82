#pragma once

#include "base/utf8.h"

namespace vh {

// The letters that Windows put between 0x80 and 0x9F; elsewhere its bytes are the characters of that number.
constexpr char32_t windowsLetter(unsigned char byte) {
    constexpr char32_t letters[] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                    0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                    0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                    0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};
    return byte >= 0x80 && byte < 0xA0 ? letters[byte - 0x80] : byte;
}

// Takes the first character off a text as the interface font shows it: a control character is a space. The
// game's texts are older than UTF-8, so a byte that begins no proper character is a letter of Windows. All
// texts on the screen come through here, and none has to be converted where it is read.
constexpr char32_t takeShownCharacter(std::string_view& text) {
    const auto lead = static_cast<unsigned char>(text.front());
    const std::size_t before = text.size();
    char32_t character = takeCharacter(text);
    if (lead >= 0x80 && before - text.size() == 1) character = windowsLetter(lead);
    return character < ' ' || (character >= 0x7F && character < 0xA0) ? U' ' : character;
}

}  // namespace vh
