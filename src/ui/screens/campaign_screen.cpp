/*
 * Lets the player pick a side, one of its campaigns, a mission and a difficulty. The game's own
 * screen draws the frame and buttons, while the two lists are drawn and handled here. Choices run
 * downwards: a new side refills the campaigns, and a new campaign refills the missions and selects
 * the first one not yet won. `input` returns true when the screen is finished, with `chosenStem`
 * set for a start and empty for a return to the menu.
 */
#include "ui/screens/campaign_screen.h"

#include "base/ascii.h"
#include "base/strings.h"
#include "data/archives/sides.h"
#include "data/archives/vfs.h"
#include "ui/classic/stand_in.h"
#include "ui/gfx/shapes.h"
#include "ui/settings/settings.h"
#include "ui/widgets/menu_sounds.h"

namespace vh {
namespace {

constexpr SDL_Color grey{220, 220, 220, 255}, green{120, 220, 120, 255}, gold{255, 232, 64, 255};
constexpr SDL_Color selectedColour{60, 60, 160, 160}, nextColour{120, 100, 20, 110};
constexpr float textLeft = 37, textEnd = 342, rowWidth = 312;
constexpr int widestName = 264;

vhgui::Screen screenOrStandIn(const hpi::Vfs& data) {
    if (vhgui::exists(data, "newgame")) return vhgui::load(data, "newgame");
    return vhgui::standIn(
        "newgame", {{"Start", "Start", 460, 400, SDLK_RETURN}, {"PrevMenu", "Back", 460, 428, SDLK_ESCAPE}});
}

// Keeps as many letters as fit together with the dots, and at least one. If each letter and dot
// were 10 wide, 26 letters would pass whole and 27 would become 23 and the dots.
std::string shortened(const VhFont& font, std::string_view name) {
    if (font.width(name) <= widestName) return std::string(name);
    std::size_t length = 1;
    while (length < name.size() && font.width(name.substr(0, length + 1)) + font.width("...") <= widestName)
        ++length;
    return std::string(name.substr(0, length)) + "...";
}

void drawScrollBar(Gpu& gpu, const GuiLayout& layout, const RowList& list) {
    if (!list.scrolls()) return;
    const Rect track(348, list.area.y + 1, 3, list.area.h - 2);
    // The part of the track that one row takes: 20 rows on a track of 100 get 5 each, so with 10
    // in view from row 4 the bar starts 20 down and is 50 long.
    const float perRow = track.h / list.count;
    fill(gpu, layout.toWindow(track), {60, 70, 50, 200});
    fill(gpu, layout.toWindow({track.x, track.y + list.top * perRow, track.w, list.rowsInView() * perRow}),
         {170, 190, 150, 230});
}

void highlight(Gpu& gpu, const GuiLayout& layout, const RowList& list, int row, SDL_Color colour) {
    fill(gpu, layout.toWindow(Rect(list.area.x, list.topOf(row), rowWidth, list.rowHeight)), colour);
}

}  // namespace

CampaignScreen::CampaignScreen(Gpu& device, const hpi::Vfs& data, const Settings& current, int startSide,
                               std::function<void(const std::string&)> playSound)
    : gpu(device),
      settings(current),
      campaigns(loadCampaigns(data)),
      view(device, data, screenOrStandIn(data), GuiPalette::Interface),
      onSound(std::move(playSound)) {
    // Must come before `selectSide`, which keeps pointers into this vector; sorting or growing it
    // later would leave them on the wrong campaigns or on none.
    std::ranges::stable_sort(campaigns, {}, &Campaign::name);
    view.setBackdrop("bitmaps/playanygame4.pcx");
    // Hides the screen's own lists and knobs, in whose place this class draws.
    for (const char* replaced : {"Campaign", "Missions", "MissionsKnob", "CampaignKnob"})
        view.setVisible(replaced, false);
    // The second font is tried only if the first does not load. It takes its colours from the
    // view, which the initialiser list has built by now.
    if (!font.loadFnt(gpu, data, "fonts/hatt12.fnt"))
        font.loadGaf(gpu, data, "hattfont12", view.art.palette());
    // Needs the loaded font, and has to be set before the lists are filled below. The minimum of
    // 10 keeps rows usable with a font of little or no height.
    campaignRows.rowHeight = missionRows.rowHeight = std::max(10, font.height() + 1);
    setDifficulty(difficulty);
    selectSide(std::clamp(startSide, 0, sides::count() - 1));
}

// Holds the value in 0 to 2 and shows it on the button, so 5 becomes 2.
void CampaignScreen::setDifficulty(int value) {
    difficulty = std::clamp(value, 0, 2);
    view.setStage("Difficulty", difficulty);
}

// Null when the side has no campaign; the callers test for that before they use it.
const Campaign* CampaignScreen::campaign() const {
    return sideCampaigns.empty() ? nullptr : sideCampaigns[campaignRows.selected];
}

// Wins are stored by the mission's position in the campaign, not by its name, so the order of the
// missions matters to saved progress.
bool CampaignScreen::won(const Campaign& of, int mission) const {
    const auto progress = settings.campaignDone.find(campaignProgressKey(of.name));
    return progress != settings.campaignDone.end() && progress->second.contains(mission);
}

int CampaignScreen::wonCount(const Campaign& of) const {
    int count = 0;
    for (int mission = 0; mission < std::ssize(of.missions); ++mission) count += won(of, mission);
    return count;
}

// The first one that is not won yet, or -1.
int CampaignScreen::nextMission() const {
    for (int mission = 0; mission < missionRows.count; ++mission)
        if (!won(*campaign(), mission)) return mission;
    return -1;
}

void CampaignScreen::selectSide(int index) {
    side = index;
    const std::string name = sides::at(side).name;
    view.setPressed("Arm", side == 0);
    view.setPressed("Core", side == 1);
    view.setText("SIDENAME", name);
    sideCampaigns.clear();
    int preferred = 0;
    for (const Campaign& candidate : campaigns) {
        if (!candidate.isFor(name)) continue;
        // The size before the push is the index that this candidate is about to get. If no name
        // matches, the first campaign in the sorted order is selected.
        if (sameName(candidate.name, name + " campaign")) preferred = static_cast<int>(sideCampaigns.size());
        sideCampaigns.push_back(&candidate);
    }
    campaignRows.refill(static_cast<int>(sideCampaigns.size()));
    selectCampaign(preferred);
}

// The order matters: `campaign()` reads the selected row, and `nextMission` reads the count set by
// the refill. With every mission won, -1 is passed on, and `RowList::select` has to deal with it.
void CampaignScreen::selectCampaign(int row) {
    campaignRows.select(row);
    missionRows.refill(campaign() ? static_cast<int>(campaign()->missions.size()) : 0);
    missionRows.select(nextMission());
}

// Acts on a gadget by its upper-case name and returns whether the screen is finished. START
// finishes it only if there is a campaign to choose.
bool CampaignScreen::hit(std::string_view gadget) {
    const std::string name = raised(gadget);
    if (const std::string sound = guisound::frontEnd("NEWGAME", name); onSound && !sound.empty())
        onSound(sound);
    if (name == "ARM" || name == "SIDE0") selectSide(0);
    if ((name == "CORE" || name == "SIDE1") && sides::count() > 1) selectSide(1);
    // Takes the value over from the button, the opposite direction to `setDifficulty`.
    if (name == "DIFFICULTY") difficulty = view.stage(name);
    if (name == "PREVMENU") chosenStem.clear();  // a choice that the owner refused no longer counts
    return name == "PREVMENU" || (name == "START" && choose());
}

bool CampaignScreen::choose() {
    if (!campaign()) return false;
    chosenCampaign = "vh:" + campaign()->name;
    // Joins the mission's file and the difficulty: "m01" at difficulty 2 gives "m01:2".
    chosenStem = campaign()->missions[missionRows.selected].file + ':' + std::to_string(difficulty);
    return true;
}

// Uses the pointer that `input` has just updated. `input` calls it only with the pointer over one
// of the lists, so what is not on the campaigns is on the missions.
bool CampaignScreen::clickList(int clicks) {
    const bool onCampaigns = campaignRows.area.touches(pointer);
    RowList& list = onCampaigns ? campaignRows : missionRows;
    const int row = list.rowAt(pointer.y);
    // A click below the last row changes nothing.
    if (row >= list.count) return false;
    if (!onCampaigns) list.select(row);
    else if (row != list.selected) selectCampaign(row);
    // A double click starts a mission, but on a campaign it only selects.
    return !onCampaigns && clicks > 1 && choose();
}

// Returns whether the key was used. The arrow and page keys move through the missions; Tab steps
// through the campaigns.
bool CampaignScreen::moveSelection(SDL_Keycode key) {
    RowList& list = missionRows;
    switch (key) {
        case SDLK_UP:
            list.select(list.selected - 1);
            return true;
        case SDLK_DOWN:
            list.select(list.selected + 1);
            return true;
        case SDLK_PAGEUP:
            list.select(list.selected - list.rowsInView());
            return true;
        case SDLK_PAGEDOWN:
            list.select(list.selected + list.rowsInView());
            return true;
        case SDLK_HOME:
            list.select(0);
            return true;
        case SDLK_END:
            list.select(list.count);
            return true;
        case SDLK_TAB:
            // Wraps round: from the last of three, (2 + 1) % 3 is 0. The test for a campaign also
            // keeps the count from being zero here.
            if (campaign()) selectCampaign((campaignRows.selected + 1) % campaignRows.count);
            return campaign() != nullptr;
        default:
            return false;
    }
}

bool CampaignScreen::input(const SDL_Event& event, PixelSize window) {
    const GuiLayout layout = GuiLayout::fitted(window);
    // Remembered between events, because the wheel is matched to a list by the last known place of
    // the pointer.
    if (event.type == SDL_MOUSEMOTION) pointer = layout.toGui(event.motion.x, event.motion.y);
    if (event.type == SDL_MOUSEBUTTONDOWN) pointer = layout.toGui(event.button.x, event.button.y);
    for (RowList* list : {&campaignRows, &missionRows}) {
        if (!list->area.touches(pointer)) continue;
        if (event.type == SDL_MOUSEBUTTONDOWN && event.button.button == SDL_BUTTON_LEFT)
            return clickList(event.button.clicks);
        if (event.type == SDL_MOUSEWHEEL) list->scrollBy(-event.wheel.y);
    }
    // False means that the screen stays open; the used key is kept from the view, which could give
    // it another meaning.
    if (event.type == SDL_KEYDOWN && moveSelection(event.key.keysym.sym)) return false;
    return hit(view.handle(event, layout));
}

void CampaignScreen::textRight(const GuiLayout& layout, float y, const std::string& text, SDL_Color colour) {
    font.draw(gpu, layout, textEnd - font.width(text), y, text, colour);
}

void CampaignScreen::render(PixelSize window) {
    const GuiLayout layout = GuiLayout::fitted(window);
    gpu.clear({0, 0, 0, 255});
    // The view comes first, so that the lists lie on top of its backdrop.
    view.draw(layout);
    drawCampaigns(layout);
    if (campaign()) drawMissions(layout);
    else font.draw(gpu, layout, 38, 389, "No campaign for this side.", {255, 220, 120, 255});
}

void CampaignScreen::drawCampaigns(const GuiLayout& layout) {
    const RowList& list = campaignRows;
    for (int row = list.top; row < list.endInView(); ++row) {
        const Campaign& shown = *sideCampaigns[row];
        const float y = list.topOf(row) + 1;
        if (row == list.selected) highlight(gpu, layout, list, row, selectedColour);
        font.draw(gpu, layout, textLeft, y, shortened(font, withoutBlanks(shown.name)), grey);
        if (wonCount(shown) == std::ssize(shown.missions)) textRight(layout, y, "DONE", green);
    }
    drawScrollBar(gpu, layout, list);
    if (list.scrolls())
        textRight(layout, 290, std::to_string(list.selected + 1) + " of " + std::to_string(list.count), grey);
}

void CampaignScreen::drawMissions(const GuiLayout& layout) {
    const RowList& list = missionRows;
    // Worked out once for the whole list, since both go through the missions and look up the saved
    // progress.
    const int next = nextMission(), done = wonCount(*campaign());
    for (int row = list.top; row < list.endInView(); ++row) {
        const float y = list.topOf(row) + 1;
        // The selected row's colour wins over that of the next mission, but the gold text still
        // marks the next one when it is selected.
        if (row == list.selected || row == next)
            highlight(gpu, layout, list, row, row == list.selected ? selectedColour : nextColour);
        font.draw(gpu, layout, textLeft, y, shortened(font, withoutBlanks(campaign()->missions[row].name)),
                  row == next ? gold : grey);
        if (won(*campaign(), row)) textRight(layout, y, "DONE", green);
        else if (row == next) textRight(layout, y, "PLAY", gold);
    }
    textRight(layout, 368, std::to_string(done) + " of " + std::to_string(list.count) + " done",
              done > 0 ? green : grey);
    drawScrollBar(gpu, layout, list);
}

}  // namespace vh
