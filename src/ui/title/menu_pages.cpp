/*
 * Makes three pages of the title screen: the main menu, the single player menu and the choice of a
 * server. Each loads its screen in its constructor and turns the name of an activated gadget into
 * a page to open, a result that ends the run, or Stay. Only the main menu catches a failed load
 * and uses a built-in screen; the others let the error reach the code that opens pages.
 */
#include "base/ascii.h"
#include "platform/wall_clock.h"
#include "ui/classic/stand_in.h"
#include "ui/title/page.h"

#include <stdexcept>

namespace vh::title {
namespace {

// The data's main menu has no buttons for the campaign and the options; they are made in the likeness of its
// first.
vhgui::Screen withOurButtons(vhgui::Screen screen) {
    // A copy and not a pointer, since push_back below may move the gadgets.
    std::optional<vhgui::Gadget> model;
    for (vhgui::Gadget& gadget : screen.gadgets)
        if (sameName(gadget.name, "SINGLE")) {
            gadget.text = "SKIRMISH";
            model = gadget;
        }
    if (!model) return screen;
    // The copies count on from the highest number, so they share none: if that is 7, CAMPAIGN gets
    // 8 and OPTIONS 9.
    model->number = std::ranges::max(screen.gadgets, {}, &vhgui::Gadget::number).number;
    model->xpos = (guiWidth - model->width) / 2;
    for (const auto& [name, y] : {std::pair{"CAMPAIGN", 426}, {"OPTIONS", 452}}) {
        model->name = model->text = name;
        model->quickkey = name[0];
        model->ypos = y;
        ++model->number;
        screen.gadgets.push_back(*model);
    }
    return screen;
}

// Every other page falls back on this one, so it has to open whatever the data lacks.
vhgui::Screen mainMenuScreen(Visit& visit) try {
    return vhgui::load(visit.data, "mainmenu");
} catch (const std::runtime_error& fault) {
    visit.reportScreen(fault.what());
    return vhgui::standIn("mainmenu", {{"SINGLE", "SKIRMISH", 260, 374, 'S'},
                                       {"MULTI", "MULTIPLAYER", 260, 400, 'M'},
                                       {"EXIT", "EXIT", 500, 452, 'E'}});
}

class MainMenuPage final : public GuiPage {
  public:
    explicit MainMenuPage(Visit& shared)
        : GuiPage(shared, withOurButtons(mainMenuScreen(shared)), "frontendx"),
          lastFrameMs(shared.clock.ms()) {}

  private:
    Next activated(const std::string& name) override {
        if (name == "SINGLE" || name == "SKIRMISH") return TitleResult::SinglePlay;
        if (name == "MULTI") return TitleResult::Multiplayer;
        if (name == "OPTIONS") return TitleResult::Options;
        if (name == "CAMPAIGN") return TitlePage::CampaignSelect;
        if (name == "INTRO") return TitleResult::Intro;
        if (name == "EXIT") return TitleResult::Quit;
        return Stay{};
    }

    void drawOver(const GuiLayout& layout, const Held& held) override {
        constexpr float fadeMs = 400, longestFrameMs = 100;
        const std::uint64_t now = visit.clock.ms();
        // A full fade takes 400 ms, so a frame of 20 ms changes it by 0.05. A longer gap counts as
        // 100 ms, or 0.25, so that a stall does not make the title jump.
        const float change = std::min<float>(now - std::exchange(lastFrameMs, now), longestFrameMs) / fadeMs;
        // The title gives way to a notice, whose band would cover part of the same place.
        fade = std::clamp(fade + (held.ctrl && visit.notice.empty() ? change : -change), 0.0F, 1.0F);
        if (fade > 0) drawHiddenTitle(layout);
        drawNotice(visit, layout, 360);
    }

    void drawHiddenTitle(const GuiLayout& layout) {
        constexpr std::string_view words = "DETERMINISTIC IRON TIDES";
        constexpr float size = 2.5F;
        const VhFont& font = view.primaryFont;
        const Rect place = layout.toWindow({(guiWidth - size * font.width(words)) / 2, 336, 0, 0});
        // A layout with its origin at the title's corner and a unit 2.5 times as large, so the
        // text is drawn at 0, 0. The shadow's offset is divided by the size to stay at 2 units of
        // the normal layout: 2 / 2.5 * 2.5.
        const GuiLayout large{size * layout.scale, place.x, place.y};
        const auto alpha = static_cast<Uint8>(255 * fade);
        font.draw(visit.gpu, large, 2 / size, 2 / size, words, pureWhite, static_cast<Uint8>(alpha * 4 / 5),
                  VhFont::Pass::Shadow);
        font.draw(visit.gpu, large, 0, 0, words, pureWhite, alpha);
    }

    std::uint64_t lastFrameMs;
    float fade = 0;
};

class SinglePlayerPage final : public GuiPage {
  public:
    explicit SinglePlayerPage(Visit& shared)
        : GuiPage(shared, vhgui::load(shared.data, "single"), "singlebg") {}

  private:
    Next activated(const std::string& name) override {
        if (name == "SKIRMISH") return TitlePage::Skirmish;
        if (name == "NEWCAMP") return TitlePage::NewCampaign;
        if (name == "OPTIONS") return TitleResult::Options;
        if (name == "PREVMENU") return TitlePage::MainMenu;
        return Stay{};
    }
};

class ConnectionPage final : public GuiPage {
  public:
    explicit ConnectionPage(Visit& shared)
        : GuiPage(shared, vhgui::load(shared.data, "selprov"), "selconnect2") {
        view.setList("DPLAY", {"ZE Ruzeze server (TCP/IP)"});
        view.setSelection("DPLAY", 0);
        view.setVisible("SERVICEX", false);
    }

  private:
    Next activated(const std::string& name) override {
        if (name == "PREVMENU") return TitlePage::MainMenu;
        if (name == "SELECT" || name == "DPLAY") {
            openDialog("tcp");
            // The dialog starts with the last address, and OK writes the new one back through the
            // visit to the front end, where it outlasts this page.
            dialog->setText("ADDRESS", visit.address);
        }
        return Stay{};
    }

    Next activatedInDialog(const std::string& name) override {
        if (name == "PREV") dialog.reset();
        if (name != "OK") return Stay{};
        visit.address = dialog->text("ADDRESS");
        return TitleResult::Connect;
    }
};

}  // namespace

std::unique_ptr<Page> mainMenuPage(Visit& visit) { return std::make_unique<MainMenuPage>(visit); }
std::unique_ptr<Page> singlePlayerPage(Visit& visit) { return std::make_unique<SinglePlayerPage>(visit); }
std::unique_ptr<Page> connectionPage(Visit& visit) { return std::make_unique<ConnectionPage>(visit); }

}  // namespace vh::title
