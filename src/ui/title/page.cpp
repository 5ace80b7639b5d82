/*
 * Holds what the pages of one run share, and how a page made from a screen of the data behaves. An
 * event goes to the dialog if one is open, else to the page's own view. The gadget it activates
 * clears the notice, plays its sound and is handed to the page's handler, which returns what comes
 * next. Drawing goes from the view through the page's additions to the dialog on top.
 */
#include "ui/title/page.h"

#include "base/report.h"
#include "base/strings.h"
#include "ui/gfx/shapes.h"
#include "ui/settings/settings_store.h"
#include "ui/text/text.h"

namespace vh::title {

Visit::Visit(const ScreenContext& lent, SkirmishSetup& skirmish, VhCampaign& played,
             std::string& serverAddress)
    : ScreenContext(lent),
      setup(skirmish),
      campaign(played),
      address(serverAddress),
      sounds(lent.data, lent.settings.value) {
    // A setup without slots counts as not yet made.
    if (setup.slots.empty()) setup = defaultSkirmish(data);
    // Notices are written in this font, so it must not depend on one picture.
    for (const char* colours : {"bitmaps/skirmsetup4x.pcx", "palettes/guipal.pal"})
        if (const auto palette = loadPalette(data, colours);
            palette && tableFont.loadGaf(gpu, data, "hattfont12", *palette))
            break;
}

void Visit::reportScreen(std::string_view fault) {
    const std::string text = std::string("A screen of the game data cannot be shown: ").append(fault);
    logLine("front end: %s", text.c_str());
    if (!notice.empty()) notice += '\n';
    notice += text;
}

GuiPage::GuiPage(Visit& shared, vhgui::Screen screen, const std::string& backdrop)
    : visit(shared), view(shared.gpu, shared.data, std::move(screen), GuiPalette::Interface) {
    view.setBackdrop("bitmaps/" + backdrop + ".pcx");
}

void GuiPage::openDialog(const char* screen) {
    // The screen is loaded before the old dialog is replaced, so a load that throws leaves the
    // dialog as it was.
    dialog.emplace(visit.gpu, visit.data, vhgui::load(visit.data, screen), GuiPalette::Interface);
}

void GuiPage::click(std::string_view screen, std::string_view gadget) {
    visit.sounds.play(guisound::frontEnd(screen, gadget), "front end", (raised(screen) + ' ').append(gadget));
}

Next GuiPage::input(const SDL_Event& event, PixelSize window) {
    // The page's own copy, because a handler may destroy the dialog that the name came from.
    const std::string name = raised(front().handle(event, GuiLayout::fitted(window)));
    if (name.empty()) return Stay{};
    // Cleared before the handler runs, so that a notice set by the handler stays. An event that
    // activates nothing leaves the old one.
    visit.notice.clear();
    click(front().screen.name, name);
    return dialog ? activatedInDialog(name) : activated(name);
}

void GuiPage::draw(PixelSize window, const Held& held) {
    const GuiLayout layout = GuiLayout::fitted(window);
    view.draw(layout);
    drawOver(layout, held);
    if (dialog) dialog->draw(layout);
}

void GuiPage::drawOver(const GuiLayout& layout, const Held&) { drawNotice(visit, layout, guiHeight); }

void drawNotice(Visit& visit, const GuiLayout& layout, float bottom) {
    constexpr float margin = 8, width = guiWidth - 2 * margin;
    if (visit.notice.empty()) return;
    const VhFont& font = visit.tableFont;
    std::vector<std::string> lines = chatbox::wrap(
        visit.notice, width, width, [&](std::string_view text) { return float(font.width(text)); });
    std::erase(lines, "");
    // With two lines and a font 10 high the step is 12 and the band 30: for a lower edge at 360 it
    // starts at 330, with text at 333 and 345.
    const float step = std::max(font.height() + 2, 12), height = lines.size() * step + 6;
    fill(visit.gpu, layout.toWindow({0, bottom - height, guiWidth, height}), {0, 0, 0, 200});
    for (std::size_t i = 0; i < lines.size(); ++i)
        font.draw(visit.gpu, layout, margin, bottom - height + 3 + i * step, lines[i], noticeColour);
}

}  // namespace vh::title
