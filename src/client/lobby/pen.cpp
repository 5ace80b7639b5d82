/*
 * Draws text and boxes for the lobby and passes input to the controls of the last frame. Between
 * beginFrame() and endFrame(), drawing code registers text fields, wheel areas and drag areas
 * along with their callbacks; input() then looks for the one concerned. The lists are rebuilt in
 * each frame, while the focus and a held drag last across frames. Whatever a callback refers to
 * must live until the lists are cleared again.
 */
#include "client/lobby/pen.h"

#include "base/secret.h"

#include <algorithm>
#include <numbers>
#include <utility>

namespace vh::client {

void Pen::beginFrame(CanvasPoint pointer, std::uint64_t timeMs) {
    now = timeMs;
    ui.beginFrame(pointer);
    forgetControls();
}

// Leaves the focus and a held drag alone, as the same controls are usually registered again before
// endFrame() checks them.
void Pen::forgetControls() {
    ui.hots.clear();
    ui.hoverOff = false;
    fields.clear();
    wheelAreas.clear();
    dragAreas.clear();
}

// Call it before the controls of an overlay are added, for it forgets those registered so far.
void Pen::cover() {
    forgetControls();
    fill(gpu, {0, 0, canvasWidth, canvasHeight}, {0, 0, 0, 160});
}

void Pen::endFrame() {
    // A field that was not registered in this frame can't take keys, so it may not keep the focus.
    // A drag is given up only once no drag area is left, and its end callback does not run.
    if (std::ranges::none_of(fields, [&](const auto& field) { return hasFocus(field.first); }))
        focus(Field::None);
    if (dragAreas.empty()) held.reset();
}

void Pen::text(std::string_view words, float x, float y, float size, SDL_Color colour) {
    uiText(gpu, words, x, y, size, colour);
}

void Pen::centred(std::string_view words, float middle, float y, float size, SDL_Color colour) {
    text(words, middle - uiTextWidth(words, size) / 2, y, size, colour);
}

void Pen::rightAligned(std::string_view words, float right, float y, float size, SDL_Color colour) {
    text(words, right - uiTextWidth(words, size), y, size, colour);
}

float Pen::fitted(std::string_view words, float x, float y, float width, float size, float least,
                  SDL_Color colour) {
    // Letters snap to pixels, so a text that fits to the hair would still be shortened.
    const float actual = uiTextFitPx(words, size, 0.97F * width, least);
    // The letters shrink first, down to the least size, and only then are words cut. The shift
    // below is half the lost capital height, which keeps small text on the same middle line as
    // full-sized text.
    const std::string shown = uiTextFit(words, actual, width, true);
    text(shown, x, y + (size - actual) * capitalHeight / 2, actual, colour);
    return uiTextWidth(shown, actual);
}

void Pen::box(const Rect& area, SDL_Color inside, SDL_Color edge) {
    fill(gpu, area, inside);
    outline(gpu, area, edge);
}

Rect Pen::dialog(float width, float height) {
    cover();
    const Rect panel((canvasWidth - width) / 2, (canvasHeight - height) / 2, width, height);
    box(panel, {28, 30, 40, 250}, {190, 160, 110, 255});
    return panel;
}

void Pen::pulse(const Rect& area, std::uint64_t untilMs) {
    // Also keeps the unsigned subtraction below from wrapping round.
    if (now >= untilMs) return;
    constexpr float beatsPerSecond = 2;
    const float angle =
        static_cast<float>(untilMs - now) / 1000 * beatsPerSecond * 2 * std::numbers::pi_v<float>;
    // The opacity swings between 40 and 120, twice a second. With 500 ms left it is 120, with 250
    // ms left it is 40, and it ends on a peak.
    fill(gpu, area, withAlpha(amber, static_cast<Uint8>(80 + 40 * std::cos(angle))));
}

// Only shows the words and takes the focus on a click. Keys need typesInto() for the same field in
// the same frame; without it endFrame() removes the focus.
void Pen::lineBox(const Rect& area, Field field, std::string_view words, float size,
                  std::string_view placeholder) {
    const bool focused = hasFocus(field);
    box(area, well, focused ? SDL_Color{200, 210, 130, 255} : controlEdge);
    const float x = area.x + 6, y = area.y + (area.h - capitalHeight * size) / 2;
    if (words.empty() && !focused) text(placeholder, x, y, size, {110, 116, 132, 255});
    else
        text(uiTextFitStart(std::string(words) + (focused ? "_" : ""), size, area.w - 12), x, y, size,
             bright);
    ui.hots.addClick(area, [this, field] { focus(field); });
}

void Pen::typesInto(Field field, std::string& words, TextFilter filter,
                    std::function<void(TextEdit)> edited) {
    // Holds the words by reference, so edits land in the caller's string, which must not move or
    // end before the next frame.
    fields.emplace_back(field, [&words, filter, edited = std::move(edited)](const SDL_Event& event) {
        const TextEdit edit = editText(words, filter, event);
        if (edited && edit != TextEdit::None) edited(edit);
        return edit;
    });
}

void Pen::typesInto(Field field, Secret& password, TextFilter filter) {
    fields.emplace_back(field, [&password, filter](const SDL_Event& event) {
        // With all the room that it can need, the copy never moves and is wiped whole.
        std::string copy;
        copy.reserve(filter.limit);
        copy = password.view();
        const TextEdit edit = editText(copy, filter, event);
        // The new secret is made from the copy, so this has to come before the wipe.
        password = Secret(copy);
        wipe(copy);
        return edit;
    });
}

void Pen::focus(Field field) {
    if (!hasFocus(field)) ui.focus.set(static_cast<int>(field));
}

void Pen::scrolls(const Rect& area, std::function<void(int)> turned) {
    wheelAreas.emplace_back(area, std::move(turned));
}

void Pen::input(const SDL_Event& event, CanvasPoint at) {
    switch (event.type) {
        case SDL_KEYDOWN:
        case SDL_TEXTINPUT:
            return type(event);
        case SDL_MOUSEBUTTONDOWN:
            return press(event.button.button, at);
        case SDL_MOUSEMOTION:
            if (held) held->move(at);
            return;
        case SDL_MOUSEBUTTONUP:
            if (event.button.button == SDL_BUTTON_LEFT) release();
            return;
        case SDL_WINDOWEVENT:
            // The release of the button may go to another window once the focus is lost, so a drag
            // ends here.
            if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST) release();
            return;
        case SDL_MOUSEWHEEL:
            for (const auto& [area, turned] : wheelAreas)
                if (area.touches(at)) turned(event.wheel.y);
            return;
        default:
            return;
    }
}

void Pen::type(const SDL_Event& event) {
    const auto field = std::ranges::find_if(fields, [&](const auto& drawn) { return hasFocus(drawn.first); });
    if (field == fields.end()) return;
    const TextEdit edit = field->second(event);
    if (edit == TextEdit::Submitted || edit == TextEdit::Cancelled) focus(Field::None);
}

void Pen::press(int button, CanvasPoint at) {
    if (button == SDL_BUTTON_LEFT) {
        // Takes the focus away first; a press on a line box gives it back through its click below.
        // In the other order, no field could be chosen.
        focus(Field::None);
        const auto drag = std::ranges::find_if(dragAreas, [&](const Drag& d) { return d.area.touches(at); });
        if (drag != dragAreas.end()) {
            // Keeps a copy, because the list of drag areas is cleared with the next frame while
            // the drag goes on. A press that starts a drag does not reach the click areas.
            held = *drag;
            if (held->movesOnPress) held->move(at);
            return;
        }
    }
    ui.hots.press(at.x, at.y, button);
}

void Pen::release() {
    // Empties the held drag before its end callback runs, so a nested release can't end it twice.
    if (const auto drag = std::exchange(held, std::nullopt); drag && drag->end) drag->end();
}

std::vector<std::string> twoLines(std::string_view text, float size, float width) {
    std::vector<std::string> lines = uiTextWrap(text, size, width);
    if (lines.size() <= 2) return lines;
    // Joins the surplus to the second line before shortening it, so that the line is filled as far
    // as it goes. Lines A, B and C become A and a fitted "B C".
    for (std::size_t i = 2; i < lines.size(); ++i) lines[1] += " " + lines[i];
    return {lines[0], uiTextFit(lines[1], size, width, true)};
}

// Needs more rows than are visible, or the divisor is zero. With 40 rows, 16 visible and a track
// of 370, the height is 148; at first = 24 the offset is 222 and the thumb touches the bottom. The
// least height shortens the travel to match.
Rect ListWindow::thumb(const Rect& track, int first, float leastHeight) const {
    const float height = std::max(leastHeight, track.h * visible / rows);
    return {track.x, track.y + (track.h - height) * first / (rows - visible), track.w, height};
}

}  // namespace vh::client
