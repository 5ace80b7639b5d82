#pragma once

#include "data/scenarios/campaign.h"
#include "ui/classic/gui_view.h"
#include "ui/screens/row_list.h"

namespace vh {

struct Settings;

// Lets the player choose a side, a campaign, a mission and a difficulty, and shows which missions are won.
// Its owner forwards events and draws it; once `input` returns true, `picked` says whether to play or to go
// back.
class CampaignScreen {
  public:
    // The callback, which may be empty, gets the key of each interface sound. The data and the settings must
    // outlive the screen.
    CampaignScreen(Gpu& device, const hpi::Vfs& data, const Settings& current, int startSide,
                   std::function<void(const std::string&)> playSound);

    void setDifficulty(int value);
    bool input(const SDL_Event& event, PixelSize window);
    // Acts as a click on that gadget would.
    bool press(std::string_view name) { return hit(view.activate(name)); }
    void render(PixelSize window);

    bool picked() const { return !chosenStem.empty(); }
    // The mission's file, ":" and the difficulty.
    const std::string& pickedStem() const { return chosenStem; }
    // "vh:" and the campaign's name.
    const std::string& pickedCampaign() const { return chosenCampaign; }
    int pickedMission() const { return missionRows.selected; }
    int pickedSide() const { return side; }
    int pickedDifficulty() const { return difficulty; }
    VhGuiView& vhView() { return view; }

  private:
    const Campaign* campaign() const;
    bool won(const Campaign& of, int mission) const;
    int wonCount(const Campaign& of) const;
    int nextMission() const;
    void selectSide(int index);
    void selectCampaign(int row);
    bool hit(std::string_view name);
    bool choose();
    bool clickList(int clicks);
    bool moveSelection(SDL_Keycode key);

    void textRight(const GuiLayout& layout, float y, const std::string& text, SDL_Color colour);
    void drawCampaigns(const GuiLayout& layout);
    void drawMissions(const GuiLayout& layout);

    Gpu& gpu;
    const Settings& settings;
    std::vector<Campaign> campaigns;
    std::vector<const Campaign*> sideCampaigns;
    VhGuiView view;
    VhFont font;
    RowList campaignRows{{34, 307, 318, 46}}, missionRows{{34, 387, 318, 62}};
    int side = 0, difficulty = 1;
    SDL_FPoint pointer{};
    std::string chosenStem, chosenCampaign;
    std::function<void(const std::string&)> onSound;
};

}  // namespace vh
