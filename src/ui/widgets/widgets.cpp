/*
 * Draws the widgets and records what a press on them does. A frame begins by emptying the hot
 * list; each drawing call then paints from the state it is given and adds an action if the widget
 * is enabled and has one. Since a press goes to the first entry under it, the order of drawing
 * matters where areas overlap. The focus and the pointer are the state that lasts between calls.
 */
#include "ui/widgets/widgets.h"

#include "base/ascii.h"
#include "ui/gfx/shapes.h"
#include "ui/text/text.h"

#include <algorithm>

namespace vh {
namespace {

constexpr SDL_Color textColour{225, 230, 240, 255}, disabledText{110, 115, 125, 255},
    captionColour{150, 155, 170, 255};
constexpr SDL_Color edge{90, 100, 130, 255}, hotEdge{180, 200, 240, 255};
constexpr SDL_Color hotFill{90, 110, 150, 255}, disabledFill{40, 42, 50, 255};
constexpr SDL_Color fieldFill{24, 26, 34, 255}, focusedEdge{200, 210, 130, 255},
    disabledEdge{56, 60, 74, 255}, selected{60, 84, 130, 255};
constexpr float smallText = 1.6F, padding = 6, pipAdvance = 6;

// Picks the sound by the wording of the label, in any letter case, so renaming a button can change
// its sound. Labels that are not listed get "MULTI".
const char* soundOf(std::string_view label) {
    const auto isOneOf = [&](std::initializer_list<std::string_view> words) {
        return std::ranges::any_of(words, [&](std::string_view word) { return sameName(word, label); });
    };
    if (isOneOf({"START", "CREATE", "JOIN", "PICK", "YES"})) return "BIGBUTTON";
    if (isOneOf({"BACK", "CANCEL", "NO", "QUIT", "LEAVE", "HIDE"})) return "PREVIOUS";
    return isOneOf({"DONE"}) ? "SMLBUTTON" : "MULTI";
}

// Takes the smaller of the size that fits the width and the size that fits the height with 4 units
// to spare. What hangs below the line counts in the height, and the area is shortened by it, so
// that the ink as a whole is centred.
void drawLabel(Gpu& gpu, const Rect& area, std::string_view label, const ButtonStyle& style,
               SDL_Color colour) {
    const float descent = style.capsOnly ? 0 : uiTextInkDescent(label, 1);
    const float size = std::min(uiTextFitPx(label, style.textScale, area.w - 2 * padding, 1),
                                (area.h - 4) / (capitalHeight + descent));
    uiTextCentred(gpu, label, {area.x, area.y, area.w, area.h - descent * size}, size, colour);
}

void drawFieldText(Gpu& gpu, const Rect& box, std::string_view text, std::string_view caret, FieldText kind,
                   SDL_Color colour) {
    const bool blocks = uiFontStyle() == UiFontStyle::Blocks;
    const float size = blocks ? 1.8F : smallText, spare = box.h - capitalHeight * size;
    const float left = box.x + padding, room = box.w - 2 * padding;
    const float top = box.y + (blocks ? 6 : (spare - uiTextDescent(size)) / 2);
    if (kind != FieldText::Hidden) {
        // The caret is added before fitting, so that it has its share of the room.
        const std::string shown = uiTextFitStart(std::string(text).append(caret), size, room);
        if (kind == FieldText::Selected)
            fill(gpu, {left - 2, box.y + 3, uiTextWidth(shown, size) + 4, box.h - 6}, selected);
        return uiText(gpu, shown, left, top, size, colour);
    }
    // In a box 120 wide the room is 108. At size 1.6 a square advances 9.6, so without a caret 11
    // squares fit and a longer password shows no more than that. The lower bound keeps a narrow
    // box from turning a negative number into a huge count.
    const auto fitting =
        static_cast<std::size_t>(std::max(0.0F, (room - uiTextWidth(caret, size)) / (pipAdvance * size)));
    const float width = drawPips(gpu, left, box.y + spare / 2, std::min(text.size(), fitting), size, colour);
    uiText(gpu, caret, left + width, top, size, colour);
}

}  // namespace

// Must come before the first widget of a frame: hover is judged by this pointer, and entries of
// the last frame would otherwise still take presses.
void Widgets::beginFrame(CanvasPoint pointerNow) {
    hots.clear();
    pointer = pointerNow;
}

void Widgets::button(const Rect& area, const std::string& label, bool enabled, std::function<void()> onClick,
                     const ButtonStyle& style) {
    const bool lit = enabled && hot(area);
    fill(gpu, area, lit ? hotFill : enabled ? withAlpha(style.fill, 255) : disabledFill);
    outline(gpu, area, lit ? hotEdge : edge);
    drawLabel(gpu, area, label, style, enabled ? textColour : disabledText);
    // A disabled button is drawn but not entered, so a press passes to whatever else lies there.
    if (!enabled || !onClick) return;
    // The label is captured by value, since the action runs after this call has returned.
    hots.addClick(area, [this, label, action = std::move(onClick)] {
        if (sound) sound(soundOf(label), label);
        action();
    });
}

void Widgets::cycle(const Rect& area, const std::string& label, bool enabled, std::function<void(int)> onStep,
                    float textScale) {
    // No action is passed, so the button is just drawn. A click entry here would come first in the
    // list and swallow the press meant for the step.
    button(area, label, enabled, {}, {.textScale = textScale});
    if (!enabled || !onStep) return;
    hots.addStep(area, [this, label, action = std::move(onStep)](int direction) {
        if (sound) sound("MULTI", label);
        action(direction);
    });
}

void Widgets::field(float x, float y, float width, std::string_view caption, std::string_view text,
                    int fieldId, bool enabled, FieldText kind) {
    const UiFontStyle style = uiFontStyle();
    // The font style is global, so it is put back below, before the next widget is drawn.
    if (kind == FieldText::Revealed) setUiFontStyle(UiFontStyle::TrueType);
    const Rect box(x, y + 14, width, 22);
    const bool focused = enabled && fieldId != TextFocus::none && focus.field() == fieldId;
    uiText(gpu, caption, x, y - 0.6F * uiTextDescent(smallText), smallText, captionColour);
    fill(gpu, box, fieldFill);
    outline(gpu, box, focused ? focusedEdge : enabled ? edge : disabledEdge);
    drawFieldText(gpu, box, text, focused ? "_" : "", kind, enabled ? textColour : disabledText);
    setUiFontStyle(style);
    if (enabled) hots.addClick(box, [this, fieldId] { focus.set(fieldId); });
}

// Adds its step without a sound of its own, unlike a cycle button.
void Widgets::colorSwatch(float x, float y, float size, SDL_Color colour, std::function<void(int)> onStep) {
    const Rect square(x, y, size, size);
    fill(gpu, square, withAlpha(colour, 255));
    outline(gpu, square, hot(square) ? SDL_Color{255, 255, 30, 255} : SDL_Color{30, 30, 30, 255});
    if (onStep) hots.addStep(square, std::move(onStep));
}

// Only paints; the area needs an entry from another widget to react to a press.
void Widgets::clickHint(const Rect& area) {
    if (!hot(area)) return;
    const Rect band(area.x, area.y + area.h / 2 - 12, area.w, 24);
    fill(gpu, band, {12, 14, 20, 190});
    uiText(gpu, "CLICK", band.x + (band.w - uiTextWidth("CLICK", smallText)) / 2, band.y + padding, smallText,
           textColour);
}

float drawPips(Gpu& gpu, float x, float y, std::size_t count, float size, SDL_Color colour) {
    // A square is half a unit of size in from the left of its cell and three wide in an advance of
    // six, which leaves a gap between neighbours.
    for (std::size_t i = 0; i < count; ++i)
        fill(gpu, {x + pipAdvance * size * i + size / 2, y + 2 * size, 3 * size, 3 * size}, colour);
    return pipAdvance * size * count;
}

std::vector<std::string> packItems(const std::vector<std::vector<std::string>>& groups, float size,
                                   float width) {
    std::vector<std::string> lines;
    for (const std::vector<std::string>& names : groups)
        for (const std::string& name : names) {
            // Comparing addresses rather than text lets a name equal to the first still join its
            // line. The test also comes first so that `lines.back()` is not reached while there
            // are no lines.
            const bool joins =
                &name != &names.front() && uiTextWidth(lines.back() + "  " + name, size) <= width;
            if (joins) lines.back() += "  " + name;
            else lines.push_back(uiTextFit(name, size, width, true));
        }
    return lines;
}

}  // namespace vh
