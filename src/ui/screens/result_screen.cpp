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

constexpr const char* backdropFile = "bitmaps/outcome0.pcx";
constexpr const char* click = "butmain1.wav";
constexpr Rect backBox(359, 414, 100, 40), offerBox(479, 414, 115, 40), hintBand(21, 412, 320, 22);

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
        case ResultChoice::Retry:
            break;
    }
    return "Retry";
}

void drawButton(const ResultPen& pen, const Rect& box, std::string_view label, bool lit) {
    pen.box(box, lit ? SDL_Color{74, 66, 42, 235} : SDL_Color{52, 48, 32, 235});
    outline(pen.gpu, pen.layout.toWindow(box), {150, 132, 84, 255});
    uiTextCentred(pen.gpu, label, pen.layout.toWindow(box), std::max(1.0F, 1.2F * pen.layout.scale),
                  ResultPen::bright);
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
    if (content.stats && !content.stats->players.empty()) table.emplace(lent, content.stats->players);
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
    if (table) table->draw(layout);
    else ResultPen{context.gpu, layout}.fromLeft(content.note, {34, 64, 70, 20}, ResultPen::bright);
    drawWords(layout);
    if (!view) drawButtons(layout, pointer);
}

void ResultScreen::drawWords(const GuiLayout& layout) {
    const ResultPen pen{context.gpu, layout};
    const char* const usual = content.victory ? "Victory" : "Defeat";
    if (!content.stats) return pen.verdict(usual, "");
    const auto& [players, line, headline] = *content.stats;
    pen.verdict(headline.empty() ? usual : headline, line.empty() ? content.note : line);
}

void ResultScreen::drawButtons(const GuiLayout& layout, WindowPoint pointer) {
    const ResultPen pen{context.gpu, layout};
    const SDL_FPoint at = layout.toGui(pointer.x, pointer.y);
    const bool onBack = backBox.touches(at), onOffer = offered && offerBox.touches(at);
    const std::string& hint = onBack ? content.backLabel : content.offerLabel;
    if (onBack || onOffer)
        pen.centred(hint.empty() ? usualLabel(onBack ? ResultChoice::Title : primary) : hint, hintBand,
                    ResultPen::dim);
    drawButton(pen, backBox, "TITLE", onBack);
    drawButton(pen, offerBox, "GO", onOffer);
}

}  // namespace vh
