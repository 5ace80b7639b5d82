/*
 * Turns SDL events into edits of a string and switches SDL's text input with the focus. Letters
 * arrive as text events and pass the filter, while Backspace, Return and Escape arrive as key
 * events.
 */
#include "ui/widgets/text_entry.h"

#include "base/ascii.h"
#include "base/utf8.h"

namespace vh {

std::string TextFilter::admitted(std::string_view typed, std::size_t length) const {
    // Typed text is taken whole or not at all, which keeps a character of several bytes intact.
    // With a limit of 24, a two-byte letter typed at length 23 gives 25.
    if (characters == Characters::Any) return std::string(length < limit ? typed : "");
    constexpr std::string_view inFileNames = "abcdefghijklmnopqrstuvwxyz0123456789 -_";
    std::string result;
    for (const char c : typed) {
        // Letters are compared in lower case but kept as they were typed.
        const bool allowed = characters == Characters::Printable
                                 ? c >= ' ' && c <= '~'
                                 : inFileNames.find(lowered(c)) != std::string_view::npos;
        if (allowed && length + result.size() < limit) result += c;
    }
    return result;
}

TextEdit editText(std::string& text, const TextFilter& filter, const SDL_Event& event) {
    if (event.type == SDL_TEXTINPUT) {
        text += filter.admitted(event.text.text, text.size());
        // Reported even when the filter admitted nothing.
        return TextEdit::Changed;
    }
    if (event.type != SDL_KEYDOWN) return TextEdit::None;
    switch (event.key.keysym.sym) {
        case SDLK_BACKSPACE:
            dropLastCharacter(text);
            return TextEdit::Changed;
        case SDLK_RETURN:
        case SDLK_KP_ENTER:
            return TextEdit::Submitted;
        case SDLK_ESCAPE:
            return TextEdit::Cancelled;
        default:
            return TextEdit::None;
    }
}

void TextFocus::set(int fieldId) {
    focused = fieldId;
    if (focused == none) SDL_StopTextInput();
    else SDL_StartTextInput();
}

}  // namespace vh
