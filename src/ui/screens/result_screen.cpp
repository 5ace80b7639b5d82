#include "ui/screens/result_screen.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/archives/optional_file.h"
#include "data/maps/minimap.h"
#include "platform/quit.h"
#include "platform/wall_clock.h"
#include "ui/gfx/events.h"
#include "ui/gfx/shapes.h"
#include "ui/screens/screen_loop.h"
#include "ui/settings/settings_store.h"
#include "ui/text/text.h"

namespace vh {
namespace {

using Player = ResultStats::Player;

constexpr const char* backdropFile = "bitmaps/outcome0.pcx";
constexpr const char* click = "butmain1.wav";
constexpr Rect backBox(359, 414, 100, 40), offerBox(479, 414, 115, 40), hintBand(21, 412, 320, 22);
constexpr SDL_Color bright{236, 214, 160, 255}, dim{196, 178, 138, 255};
constexpr SDL_Color slotColours[] = {{70, 110, 230, 255}, {220, 70, 60, 255},  {250, 250, 250, 255},
                                     {70, 190, 90, 255},  {40, 40, 46, 255},   {230, 160, 50, 255},
                                     {150, 90, 200, 255}, {80, 205, 210, 255}, {200, 110, 170, 255},
                                     {150, 140, 110, 255}};
constexpr float textSize = 1.6F;
constexpr int mostRows = 10, countingTicks = 15;

struct Column {
    int Player::*value;
    int leastScale;  // a full bar stands for at least this much
};
constexpr Column columns[] = {{&Player::kills, 10},           {&Player::losses, 10},
                              {&Player::energyProduced, 100}, {&Player::metalProduced, 100},
                              {&Player::energyExcess, 100},   {&Player::metalExcess, 100},
                              {&Player::score, 100}};

ResultChoice primaryOf(const ResultScreen::Content& content) {
    if (content.offer != ResultChoice::Title) return content.offer;
    if (!content.victory) return ResultChoice::Retry;
    return content.nextMission ? ResultChoice::NextMission : ResultChoice::Title;
}

const char* usualLabel(ResultChoice choice) {
    switch (choice) {
        case ResultChoice::Title:
            return "Title Screen";
        case ResultChoice::NextMission:
            return "Next Mission";
        case ResultChoice::NewGame:
            return "New Game";
        case ResultChoice::GameSelect:
            return "Game Select";
        default:
            return "Retry";
    }
}

// Draws in the space of the screen. Texts shrink until they fit their band.
struct Pen {
    Gpu& gpu;
    const GuiLayout& layout;

    void box(const Rect& area, SDL_Color colour) const { fill(gpu, layout.toWindow(area), colour); }
    void centred(std::string_view text, const Rect& band, SDL_Color colour, float size = textSize) const {
        uiTextCentred(gpu, text, layout.toWindow(band), uiTextFitPx(text, size, band.w, 0) * layout.scale,
                      colour);
    }
    void fromLeft(std::string_view text, Rect band, SDL_Color colour) const {
        band.w = std::min(band.w, uiTextWidth(text, textSize));
        centred(text, band, colour);
    }
};

void drawCell(const Pen& pen, float x, float y, std::int64_t value, int scale, std::int64_t ticks) {
    const std::int64_t shown = std::min(value, std::max<std::int64_t>(1, value / countingTicks) * ticks);
    const Rect well(x + 2, y + 2, 63, 14);
    pen.box({x, y, 67, 18}, {0, 0, 0, 255});
    pen.box({x, well.bottom(), 67, 2}, {219, 219, 219, 255});
    pen.box({well.right(), y, 2, 18}, {219, 219, 219, 255});
    pen.box(well, {91, 91, 91, 255});
    pen.box(Rect(well.x, well.y, shown * 63 / scale, well.h), {171, 23, 0, 255});
    pen.centred(std::to_string(shown), well.inset(1), bright);
}

void drawButton(const Pen& pen, const Rect& box, std::string_view label, bool lit) {
    pen.box(box, lit ? SDL_Color{74, 66, 42, 235} : SDL_Color{52, 48, 32, 235});
    outline(pen.gpu, pen.layout.toWindow(box), {150, 132, 84, 255});
    uiTextCentred(pen.gpu, label, pen.layout.toWindow(box), std::max(1.0F, 1.2F * pen.layout.scale), bright);
}

}  // namespace

ResultChoice ResultScreen::run(const ScreenContext& context, Content content) {
    ScreenLoop loop(context);
    ResultScreen screen(context, std::move(content));
    while (!platform::quitRequested()) {
        const PixelSize window = loop.beginFrame();
        for (SDL_Event event; loop.poll(event);)
            if (const std::optional<ResultChoice> choice = screen.input(event, window)) return *choice;
        screen.draw(window, readPointer(context.gpu));
        if (headlessVideo()) break;
        loop.endFrame(std::chrono::milliseconds(8));
    }
    return ResultChoice::Title;
}

ResultScreen::ResultScreen(const ScreenContext& lent, Content shown)
    : context(lent),
      content(std::move(shown)),
      primary(primaryOf(content)),
      offered(content.offer != ResultChoice::Title ||
              (content.victory ? content.nextMission : !content.note.empty())),
      sounds(lent.data, lent.settings.value) {
    try {
        loadClassicLook();
    } catch (const std::exception& fault) {
        reportOnce(std::string("menu: ") + fault.what());
        view.reset();
    }
    if (const auto picture =
            view ? std::nullopt : hpi::readOptional(context.data, backdropFile, [](const Bytes& file) {
                return gaf::loadPcx(file, backdropFile);
            }))
        backdrop = Sprite(context.gpu, *picture);
    if (content.stats) loadLogos();
    startMs = context.clock.ms();
}

void ResultScreen::loadClassicLook() {
    vhgui::Screen screen = vhgui::load(context.data, "endmsn");
    vhgui::Gadget* const button = screen.find("MainMenu");
    if (!button) return;
    button->ypos = 416;
    view.emplace(context.gpu, context.data, std::move(screen), GuiPalette::Interface);
    for (const vhgui::Gadget& gadget : view->screen.gadgets)
        view->setVisible(gadget.name, sameName(gadget.name, "MainMenu"));
    view->setBackdrop(backdropFile);
}

void ResultScreen::loadLogos() {
    const std::string path = "textures/logos.gaf";
    const auto art = hpi::readOptional(context.data, path, [&](const Bytes& file) {
        return gaf::load(file, terrain::loadGamePalette(context.data), gaf::noKey, path);
    });
    if (!art) return;  // the plates get plain colours
    for (const gaf::Sequence& sequence : *art)
        if (logos.empty() && sameName(sequence.name, "32xlogos"))
            for (const gaf::Frame& frame : sequence.frames) logos.emplace_back(context.gpu, frame);
}

ResultChoice ResultScreen::back() {
    sounds.play(view ? guisound::frontEnd("ENDMSN", "MAINMENU") : click);
    return ResultChoice::Title;
}

ResultChoice ResultScreen::go(ResultChoice choice) {
    sounds.play(click);
    return choice;
}

std::optional<ResultChoice> ResultScreen::input(const SDL_Event& event, PixelSize window) {
    const GuiLayout layout = GuiLayout::fitted(window);
    if (event.type == SDL_KEYDOWN) {
        const SDL_Keycode key = event.key.keysym.sym;
        if (key == SDLK_ESCAPE) return back();
        if (key == SDLK_RETURN || key == SDLK_KP_ENTER) return view ? back() : go(primary);
        if (key == SDLK_r) return go(ResultChoice::Retry);
    } else if (view) {
        if (sameName(view->handle(event, layout), "MainMenu")) return back();
    } else if (event.type == SDL_MOUSEBUTTONDOWN && event.button.button == SDL_BUTTON_LEFT) {
        const SDL_FPoint at = layout.toGui(event.button.x, event.button.y);
        if (offered && offerBox.touches(at)) return go(primary);
        if (backBox.touches(at)) return back();
    }
    return std::nullopt;
}

void ResultScreen::draw(PixelSize window, WindowPoint pointer) {
    const GuiLayout layout = GuiLayout::fitted(window);
    context.gpu.clear(view || backdrop ? SDL_Color{0, 0, 0, 255} : SDL_Color{12, 13, 18, 255});
    if (view) view->draw(layout);
    backdrop.stretch(context.gpu, layout, Rect(0, 0, guiWidth, guiHeight));
    if (content.stats && !content.stats->players.empty()) drawTable(layout);
    else Pen{context.gpu, layout}.fromLeft(content.note, {34, 64, 70, 20}, bright);
    drawWords(layout);
    if (!view) drawButtons(layout, pointer);
}

void ResultScreen::drawTable(const GuiLayout& layout) {
    const Pen pen{context.gpu, layout};
    const std::vector<Player>& players = content.stats->players;
    const auto ticks = static_cast<std::int64_t>((context.clock.ms() - startMs) * 30 / 1000);
    for (int row = 0; row < std::min<int>(players.size(), mostRows); ++row) {
        const Player& player = players[row];
        const Rect plate(16, 93 + 20 * row, 91, 21);
        const SDL_Color colour = slotColours[std::clamp(player.colour, 0, 9)];
        const std::size_t logo = player.colour >= 0 && player.colour < std::ssize(logos) ? player.colour : 0;
        if (logo < logos.size() && logos[logo])
            logos[logo].drawPart(context.gpu, layout, {1, 1, 31, 31}, plate);
        else pen.box(plate, colour);
        const bool darkPlate = colour.r + colour.g + colour.b <= 500;
        pen.fromLeft(player.name, {plate.x + 4, plate.y, 83, 20},
                     darkPlate ? SDL_Color{250, 246, 230, 255} : SDL_Color{24, 20, 12, 255});
        float x = 112;
        for (const auto [value, leastScale] : columns) {
            const int scale = std::max(leastScale, (*std::ranges::max_element(players, {}, value)).*value);
            drawCell(pen, x, plate.y, std::max(0, player.*value), scale, ticks);
            x += 74;
        }
    }
}

void ResultScreen::drawWords(const GuiLayout& layout) {
    const Pen pen{context.gpu, layout};
    const bool ownHeadline = content.stats && !content.stats->headline.empty();
    const std::string headline = ownHeadline       ? content.stats->headline
                                 : content.victory ? "Victory"
                                                   : "Defeat";
    constexpr float headlineSize = 3.2F;
    pen.centred(headline, {20, 360, 322, capitalHeight * headlineSize}, bright, headlineSize);
    if (!content.stats) return;
    const std::string& line = content.stats->outcomeLine.empty() ? content.note : content.stats->outcomeLine;
    const float width = uiTextWidth(line, 1);
    if (!line.empty()) pen.fromLeft(line, {(guiWidth - width) / 2, 334, std::max(1.0F, width - 2), 20}, dim);
}

void ResultScreen::drawButtons(const GuiLayout& layout, WindowPoint pointer) {
    const Pen pen{context.gpu, layout};
    const SDL_FPoint at = layout.toGui(pointer.x, pointer.y);
    const bool onBack = backBox.touches(at), onOffer = offered && offerBox.touches(at);
    const std::string& hint = onBack ? content.backLabel : content.offerLabel;
    if (onBack || onOffer)
        pen.centred(hint.empty() ? usualLabel(onBack ? ResultChoice::Title : primary) : hint, hintBand, dim);
    drawButton(pen, backBox, "TITLE", onBack);
    drawButton(pen, offerBox, "GO", onOffer);
}

}  // namespace vh
