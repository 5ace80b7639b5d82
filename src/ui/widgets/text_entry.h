#pragma once

#include <SDL_events.h>
#include <string>
#include <string_view>

namespace vh {

// What a text field accepts.
struct TextFilter {
    enum class Characters {
        Any,        // whole characters, while the text is shorter than the limit; the last may pass it
        Printable,  // ASCII from the space to the tilde
        FileName    // letters, digits, space, "-" and "_"
    };

    Characters characters = Characters::Any;
    std::size_t limit = 24;  // in bytes

    // Returns what may be appended of `typed` to a text of this length.
    std::string admitted(std::string_view typed, std::size_t length) const;
};

enum class TextEdit { None, Changed, Submitted, Cancelled };

// Applies typing or Backspace to the text. After Return or Escape, the owner takes the focus away.
TextEdit editText(std::string& text, const TextFilter& filter, const SDL_Event& event);

// The field that typing goes to, by a number that its screen gives it. SDL's text input is on only meanwhile.
class TextFocus {
  public:
    static constexpr int none = 0;

    int field() const { return focused; }
    void set(int fieldId);
    void clear() { set(none); }

  private:
    int focused = none;
};

}  // namespace vh
