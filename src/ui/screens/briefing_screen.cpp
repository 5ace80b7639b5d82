/*
 * Shows a page with a heading and a wrapped notice over a dimmed picture, and waits for the
 * player. The constructor breaks the notice into lines once; after that `input` only moves the
 * scroll position and `draw` shows the lines in view. `run` ties these together in a loop of
 * events, drawing and a short wait. Places are given in layout units and turned into window pixels
 * by GuiLayout.
 */
#include "ui/screens/briefing_screen.h"

#include "base/strings.h"
#include "platform/quit.h"
#include "ui/classic/gui_layout.h"
#include "ui/gfx/shapes.h"
#include "ui/screens/screen_loop.h"
#include "ui/text/text.h"

namespace vh {
namespace {

constexpr int bodyRows = 9;
constexpr float lineWidth = 440, lineLeft = 100, rowStep = 23;
constexpr Rect titleBand(65, 70.5F, 510, 63);
constexpr float firstRow = 205.5F;
constexpr SDL_Color plateColour{26, 28, 36, 235}, plateEdge{120, 130, 160, 255},
    hintColour{235, 225, 180, 255};

// A blank line comes first. A word is never cut: one that is too wide is drawn smaller.
std::vector<std::string> bodyLines(std::string notice) {
    // Without a notice there is not even the blank line, and the plate shrinks to match.
    if (notice.empty()) return {};
    // Tabs and line breaks become blanks, so the notice is wrapped as one paragraph.
    std::ranges::replace_if(
        notice, [](char c) { return c >= '\t' && c <= '\r'; }, ' ');
    std::vector<std::string> lines{""};
    for (const std::string_view word : piecesOf(notice, ' ')) {
        const std::string longer = (lines.back() + ' ').append(word);
        // While only the blank line exists, the first word must open a new one: "GO NOW" gives ""
        // and "GO NOW". A word too wide for a line gets one to itself.
        if (lines.size() > 1 && uiTextWidth(longer, 1) <= lineWidth) lines.back() = longer;
        else lines.emplace_back(word);
    }
    return lines;
}

}  // namespace

bool BriefingScreen::run(const ScreenContext& context, Content content,
                         const std::function<bool()>& keepAlive) {
    ScreenLoop loop(context);
    BriefingScreen page(std::move(content));
    // An empty `keepAlive` means that only a quit request ends the wait from outside.
    while (!platform::quitRequested() && (!keepAlive || keepAlive())) {
        for (SDL_Event event; loop.poll(event);)
            if (page.input(event)) return true;
        page.draw(context.gpu, loop.beginFrame());
        // Draws one frame and counts as dismissed, so a headless run does not wait for input.
        if (headlessVideo()) return true;
        loop.endFrame(std::chrono::milliseconds(8));
    }
    return false;
}

// `content` must be declared before `lines`, which reads the notice from it after `shown` has been
// moved from.
BriefingScreen::BriefingScreen(Content shown) : content(std::move(shown)), lines(bodyLines(content.notice)) {}

void BriefingScreen::scrollBy(int count) {
    // The last position still fills the view: 12 lines allow 0 to 3, and 9 or fewer do not scroll.
    scroll = std::clamp(scroll + count, 0, std::max(0, static_cast<int>(lines.size()) - bodyRows));
}

bool BriefingScreen::input(const SDL_Event& event) {
    // Turning the wheel up gives a positive y, which has to lower the position.
    if (event.type == SDL_MOUSEWHEEL) scrollBy(-event.wheel.y);
    if (event.type == SDL_MOUSEBUTTONDOWN) return event.button.button == SDL_BUTTON_LEFT;
    if (event.type != SDL_KEYDOWN) return false;
    const SDL_Keycode key = event.key.keysym.sym;
    if (key == SDLK_DOWN || key == SDLK_PAGEDOWN) scrollBy(1);
    if (key == SDLK_UP || key == SDLK_PAGEUP) scrollBy(-1);
    return key == SDLK_RETURN || key == SDLK_KP_ENTER || key == SDLK_ESCAPE || key == SDLK_SPACE;
}

void BriefingScreen::draw(Gpu& gpu, PixelSize window) const {
    const GuiLayout layout = GuiLayout::fitted(window);
    const Rect whole(0, 0, window.w, window.h);
    drawTexture(gpu, content.background, whole);
    fill(gpu, whole, {0, 0, 0, 170});

    const int rows = std::min(bodyRows, static_cast<int>(lines.size()));
    // Follows the last row, so the plate grows with the notice: nine rows put the hint at 412.5
    // and end the plate at 448.5.
    const Rect hint(titleBand.x, firstRow + rowStep * rows, titleBand.w, 20);
    const Rect plate =
        layout.toWindow({titleBand.x, titleBand.y, titleBand.w, hint.bottom() + 16 - titleBand.y});
    fill(gpu, plate, plateColour);
    outline(gpu, plate, plateEdge);
    uiTextCentred(gpu, "CLICK TO CONTINUE", layout.toWindow(hint), layout.scale, hintColour);

    uiTextCentred(gpu, "Paused", layout.toWindow(titleBand), layout.scale, pureWhite);
    fill(gpu, layout.toWindow({lineLeft, titleBand.bottom(), lineWidth, 1}), plateEdge);
    const auto line = [&](const std::string& text, float top) {
        // The size is found in layout units and scaled only for drawing. As the rectangle is just
        // as wide as the text, centring leaves each line starting at `lineLeft`.
        const float size = uiTextFitPx(text, 1, lineWidth, 0);
        uiTextCentred(gpu, text, layout.toWindow({lineLeft, top, uiTextWidth(text, size), 20}),
                      size * layout.scale, pureWhite);
    };
    if (content.chapter >= 1) line("Chapter " + std::to_string(content.chapter), 149.5F);
    line(content.heading, 169.5F);
    // `scrollBy` keeps `scroll + row` inside the lines.
    for (int row = 0; row < rows; ++row) line(lines[scroll + row], firstRow + rowStep * row);
}

}  // namespace vh
