/*
 * The pages for starting a campaign, picking one in the campaign screen, and going on after a
 * mission. All three work on the campaign record in the shared visit, which the briefing page
 * reads next. The first two load a fresh record and put it in place only once loading has
 * succeeded, so a failure leaves the old campaign as it was and shows a notice. The last one
 * changes the record directly.
 */
#include "data/archives/sides.h"
#include "ui/screens/campaign_screen.h"
#include "ui/screens/score_table.h"
#include "ui/settings/settings_store.h"
#include "ui/title/page.h"

namespace vh::title {
namespace {

class NewCampaignPage final : public GuiPage {
  public:
    explicit NewCampaignPage(Visit& shared)
        : GuiPage(shared, vhgui::load(shared.data, "newgame"), "newcampaign4x"),
          chosenName(shared.campaign.name) {
        view.setVisible("Missions", false);
        view.setVisible("MissionsKnob", false);
        view.setStage("Difficulty", visit.campaign.difficulty);
        showSide(visit.campaign.side);
    }

  private:
    void showSide(int side) {
        // Takes effect at once, so the side stays chosen even if the page is left without
        // starting.
        visit.campaign.side = side;
        view.setPressed("Arm", side == 0);
        view.setPressed("Core", side == 1);
        view.setText("SIDENAME", sides::at(side).name);
        names = vhCampaignList(visit.data, sides::at(side).name);
        view.setList("Campaign", names);
        // Keeps the campaign selected if this side has it too. Otherwise the first is shown, or -1
        // for an empty list.
        const auto before = std::ranges::find(names, chosenName);
        view.showItem("Campaign", names.empty()           ? -1
                                  : before == names.end() ? 0
                                                          : static_cast<int>(before - names.begin()));
    }

    Next activated(const std::string& name) override {
        if (name == "PREVMENU") return TitlePage::SinglePlayer;
        if (name == "ARM" || name == "SIDE0") showSide(0);
        // With a single side this falls back to index 0, which keeps the side within the list.
        if (name == "CORE" || name == "SIDE1") showSide(std::min(1, sides::count() - 1));
        // Must come after showSide, since names then holds the new side's list and the selection
        // belongs to it.
        chosenName = names.empty() ? "" : names[view.selection("Campaign")];
        return name == "START" ? start() : Stay{};
    }

    Next start() {
        VhCampaign fresh;
        if (names.empty() || !loadVhCampaign(visit.data, chosenName, fresh)) {
            visit.notice = "No campaign for this side.";
            return Stay{};
        }
        // Loading fills in only the name and the missions, so the choices made on the page are
        // added here.
        fresh.side = visit.campaign.side;
        fresh.difficulty = view.stage("Difficulty");
        visit.campaign = std::move(fresh);
        return TitlePage::Briefing;
    }

    std::string chosenName;
    std::vector<std::string> names;
};

class CampaignSelectPage final : public Page {
  public:
    explicit CampaignSelectPage(Visit& shared)
        : visit(shared),
          screen(shared.gpu, shared.data, shared.settings.value, shared.campaign.side,
                 [this](const std::string& key) {
                     // A notice stays on view until the screen next makes a sound.
                     visit.notice.clear();
                     visit.sounds.play(key, "campaign picker", "NEWGAME");
                 }) {
        screen.setDifficulty(visit.campaign.difficulty);
        if (!vhgui::exists(visit.data, "newgame")) visit.reportScreen("guis/newgame.gui: not found");
    }

    Next input(const SDL_Event& event, PixelSize window) override {
        // The screen answers true once the player is done with it, by a choice or by leaving.
        if (!screen.input(event, window)) return Stay{};
        if (screen.picked()) return takeChoice();
        return visit.enteredForCampaign ? Next(TitleResult::Restart) : TitlePage::MainMenu;
    }

    void draw(PixelSize window, const Held&) override {
        screen.render(window);
        drawNotice(visit, GuiLayout::fitted(window), guiHeight);
    }

    VhGuiView& front() override { return screen.vhView(); }

  private:
    Next takeChoice() {
        VhCampaign fresh;
        // The picked name carries a prefix that the files do not have: "vh:Alpha" is loaded as
        // "Alpha".
        if (!loadVhCampaign(visit.data, screen.pickedCampaign().substr(std::string_view("vh:").size()),
                            fresh)) {
            visit.notice = "That campaign could not be loaded.";
            return Stay{};
        }
        fresh.side = screen.pickedSide();
        fresh.mission = screen.pickedMission();
        fresh.difficulty = screen.pickedDifficulty();
        // Remembered so that the briefing and the mission end lead back to the picker and not to
        // the other menus.
        fresh.fromPicker = true;
        visit.campaign = std::move(fresh);
        return TitlePage::Briefing;
    }

    Visit& visit;
    CampaignScreen screen;
};

bool isComplete(const Visit& visit) {
    // Missions count from 0: with five of them, winning mission 4 completes the campaign, while
    // losing it does not.
    return visit.missionWon && visit.campaign.mission + 1 >= std::ssize(visit.campaign.missions);
}

// One row for each mission in the campaign's order, so a selected row is also the mission's index.
std::vector<std::string> missionsWithOutcomes(const VhCampaign& campaign) {
    std::vector<std::string> rows;
    for (std::size_t i = 0; i < campaign.missions.size(); ++i) {
        // There may be fewer outcomes than missions; those without one count as unplayed.
        const char outcome = i < campaign.outcomes.size() ? campaign.outcomes[i] : VhCampaign::unplayed;
        rows.push_back((outcome == VhCampaign::won    ? "Won   "
                        : outcome == VhCampaign::lost ? "Lost  "
                                                      : "      ") +
                       campaign.missions[i].name);
    }
    return rows;
}

class MissionEndPage final : public GuiPage {
  public:
    explicit MissionEndPage(Visit& shared)
        : GuiPage(shared, vhgui::load(shared.data, "endmsn"), isComplete(shared) ? "outcome0" : "outcome1"),
          campaign(shared.campaign) {
        // After the last mission there is nothing left to choose, so these make way for the
        // scores.
        for (const char* name :
             {"Start", "LoadGame", "SaveGame", "Missions", "KNOB", "Difficulty", "AdjustDiff"})
            view.setVisible(name, !isComplete(visit));
        view.setGrayed("Start", isComplete(visit));  // or Enter would press it unseen
        view.setGrayed("LoadGame", true);
        view.setGrayed("SaveGame", true);
        view.setList("Missions", missionsWithOutcomes(campaign));
        // A win adds 1 and selects the next mission, and a loss selects the same one again. The
        // clamp keeps to the last row, or to 0 when there are no missions.
        view.showItem("Missions", std::clamp(campaign.mission + visit.missionWon, 0,
                                             std::max(0, int(campaign.missions.size()) - 1)));
        view.setStage("Difficulty", campaign.difficulty);
        if (isComplete(visit)) scores.emplace(visit, visit.scores);
    }

  private:
    void drawOver(const GuiLayout& layout, const Held& held) override {
        if (scores) {
            scores->draw(layout);
            ResultPen{visit.gpu, layout}.verdict("Victory", campaign.name);
        }
        GuiPage::drawOver(layout, held);
    }

    Next activated(const std::string& name) override {
        // Stored for each button, so a changed difficulty is kept on the way out too.
        campaign.difficulty = view.stage("Difficulty");
        if (name == "MAINMENU")
            return campaign.fromPicker ? Next(TitlePage::CampaignSelect) : TitleResult::Restart;
        if (name != "START" || campaign.missions.empty()) return Stay{};
        // The player may pick any row, so missions can be repeated or skipped.
        campaign.mission = view.selection("Missions");
        return TitlePage::Briefing;
    }

    // Refers to the visit's own record, so what is set here reaches the briefing without being
    // copied back.
    VhCampaign& campaign;
    std::optional<ScoreTable> scores;  // after the last mission, whose backdrop has the headings for them
};

}  // namespace

std::unique_ptr<Page> newCampaignPage(Visit& visit) { return std::make_unique<NewCampaignPage>(visit); }
std::unique_ptr<Page> campaignSelectPage(Visit& visit) { return std::make_unique<CampaignSelectPage>(visit); }
std::unique_ptr<Page> missionEndPage(Visit& visit) { return std::make_unique<MissionEndPage>(visit); }

}  // namespace vh::title
