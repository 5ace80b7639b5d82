#include "ui/screens/briefing_screen.h"

#include "base/strings.h"
#include "platform/quit.h"
#include "ui/classic/gui_layout.h"
#include "ui/gfx/shapes.h"
#include "ui/screens/screen_loop.h"
#include "ui/text/text.h"

namespace vh {
namespace {

constexpr int kBodyRows = 9;
constexpr float kLineWidth = 440, kLineLeft = 100, kRowStep = 23;
constexpr Rect kTitleBand(65, 70.5F, 510, 63);
constexpr float kFirstRow = 205.5F;
constexpr SDL_Color kPlate{26, 28, 36, 235}, kPlateEdge{120, 130, 160, 255}, kHint{235, 225, 180, 255};

// A blank line comes first. A word is never cut: one that is too wide is drawn smaller.
std::vector<std::string> bodyLines(std::string notice) {
    if (notice.empty()) return {};
    std::ranges::replace_if(
        notice, [](char c) { return c >= '\t' && c <= '\r'; }, ' ');
    std::vector<std::string> lines{""};
    for (const std::string_view word : piecesOf(notice, ' ')) {
        const std::string longer = (lines.back() + ' ').append(word);
        if (lines.size() > 1 && uiTextWidth(longer, 1) <= kLineWidth) lines.back() = longer;
        else lines.emplace_back(word);
    }
    return lines;
}

}  // namespace

bool BriefingScreen::run(const ScreenContext& context, Content content,
                         const std::function<bool()>& keepAlive) {
    ScreenLoop loop(context);
    BriefingScreen page(std::move(content));
    while (!platform::quitRequested() && (!keepAlive || keepAlive())) {
        for (SDL_Event event; loop.poll(event);)
            if (page.input(event)) return true;
        page.draw(context.gpu, loop.beginFrame());
        if (headlessVideo()) return true;
        loop.endFrame(std::chrono::milliseconds(8));
    }
    return false;
}

BriefingScreen::BriefingScreen(Content shown) : content(std::move(shown)), lines(bodyLines(content.notice)) {}

void BriefingScreen::scrollBy(int count) {
    scroll = std::clamp(scroll + count, 0, std::max(0, static_cast<int>(lines.size()) - kBodyRows));
}

bool BriefingScreen::input(const SDL_Event& event) {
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

    const int rows = std::min(kBodyRows, static_cast<int>(lines.size()));
    const Rect hint(kTitleBand.x, kFirstRow + kRowStep * rows, kTitleBand.w, 20);
    const Rect plate =
        layout.toWindow({kTitleBand.x, kTitleBand.y, kTitleBand.w, hint.bottom() + 16 - kTitleBand.y});
    fill(gpu, plate, kPlate);
    outline(gpu, plate, kPlateEdge);
    uiTextCentred(gpu, "CLICK TO CONTINUE", layout.toWindow(hint), layout.scale, kHint);

    uiTextCentred(gpu, "Paused", layout.toWindow(kTitleBand), layout.scale, kWhite);
    fill(gpu, layout.toWindow({kLineLeft, kTitleBand.bottom(), kLineWidth, 1}), kPlateEdge);
    const auto line = [&](const std::string& text, float top) {
        const float size = uiTextFitPx(text, 1, kLineWidth, 0);
        uiTextCentred(gpu, text, layout.toWindow({kLineLeft, top, uiTextWidth(text, size), 20}),
                      size * layout.scale, kWhite);
    };
    if (content.chapter >= 1) line("Chapter " + std::to_string(content.chapter), 149.5F);
    line(content.heading, 169.5F);
    for (int row = 0; row < rows; ++row) line(lines[scroll + row], kFirstRow + kRowStep * row);
}

}  // namespace vh
