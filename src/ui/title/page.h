#pragma once

#include "ui/classic/gui_view.h"
#include "ui/gfx/events.h"
#include "ui/screens/result_stats.h"
#include "ui/screens/screen_context.h"
#include "ui/title/campaign_record.h"
#include "ui/title/skirmish_setup.h"
#include "ui/title/title_result.h"
#include "ui/widgets/menu_sounds.h"

#include <variant>

namespace vh::title {

// What the pages of one run of the title screen share.
struct Visit : ScreenContext {
    Visit(const ScreenContext& lent, SkirmishSetup& skirmish, VhCampaign& played, std::string& serverAddress);

    // Tells the player and the log why a screen of the data cannot be shown. An earlier notice stays.
    void reportScreen(std::string_view fault);

    SkirmishSetup& setup;
    VhCampaign& campaign;
    std::string& address;
    bool missionWon = false;
    std::vector<ResultStats::Player> scores;  // of the mission that has just ended; may be empty
    // The run began between two missions, so there is no main menu behind it.
    bool enteredForCampaign = false;
    std::string notice;  // shown until the next gadget is activated
    MenuSfx sounds;
    VhFont tableFont;
};

// A page stays, hands over to another, or ends the run.
struct Stay {};
using Next = std::variant<Stay, TitlePage, TitleResult>;

class Page {
  public:
    virtual ~Page() = default;
    virtual Next input(const SDL_Event& event, PixelSize window) = 0;
    virtual void draw(PixelSize window, const Held& held) = 0;
    // The view that events go to now.
    virtual VhGuiView& front() = 0;
};

// A page that is one screen of the game data, at times with a dialog over it. Gadget names arrive in
// capitals.
class GuiPage : public Page {
  public:
    Next input(const SDL_Event& event, PixelSize window) override;
    void draw(PixelSize window, const Held& held) override;
    VhGuiView& front() override { return dialog ? *dialog : view; }

  protected:
    // `backdrop` is the name of a picture under "bitmaps".
    GuiPage(Visit& shared, vhgui::Screen screen, const std::string& backdrop);

    virtual Next activated(const std::string& name) = 0;
    virtual Next activatedInDialog(const std::string&) { return Stay{}; }
    // Draws what the page adds to its screen. By default that is the notice, on the bottom edge.
    virtual void drawOver(const GuiLayout& layout, const Held& held);

    void openDialog(const char* screen);
    void click(std::string_view screen, std::string_view gadget);

    Visit& visit;
    VhGuiView view;
    std::optional<VhGuiView> dialog;
};

constexpr SDL_Color noticeColour{255, 220, 120, 255};

// Draws the notice, if there is one, in a dark band whose lower edge is at `bottom`.
void drawNotice(Visit& visit, const GuiLayout& layout, float bottom);

// All but the main menu throw when the page's screen is broken, and most when the data lacks it.
std::unique_ptr<Page> mainMenuPage(Visit& visit);
std::unique_ptr<Page> singlePlayerPage(Visit& visit);
std::unique_ptr<Page> connectionPage(Visit& visit);
std::unique_ptr<Page> skirmishPage(Visit& visit);
std::unique_ptr<Page> briefingPage(Visit& visit);
std::unique_ptr<Page> newCampaignPage(Visit& visit);
std::unique_ptr<Page> campaignSelectPage(Visit& visit);
std::unique_ptr<Page> missionEndPage(Visit& visit);

}  // namespace vh::title
