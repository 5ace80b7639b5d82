/*
 * Lets the player set up a skirmish: the slots, the options, the level of the computer and the
 * map. The table and the level write to the shared setup directly, while the option buttons keep
 * their state in the view until an activated gadget has it read back. The map dialog lists the
 * maps in the order of the page's own list, so a row of one is an index into the other. START
 * checks the setup against the seats of the chosen map, and a refusal becomes the notice.
 */
#include "base/ascii.h"
#include "data/archives/optional_file.h"
#include "data/generator/map_id.h"
#include "data/maps/map_picture.h"
#include "data/maps/minimap.h"
#include "data/maps/start_count.h"
#include "data/text/tdf.h"
#include "net/wire/seat_plan.h"
#include "ui/title/page.h"
#include "ui/title/player_table.h"

namespace vh::title {
namespace {

constexpr int levels = static_cast<int>(net::levelCycle.size());
// By the number of the level, not by its place in the cycle.
constexpr std::string_view levelNames[levels] = {
    "Defensive",          "Easy",          "Normal",  "Hard",        "Absurd",
    "Absurdly Defensive", "Retail Medium", "Passive", "Retail Easy", "Retail Hard"};
// In characters: "Retail Medium" with 13 keeps the large font, "Absurdly Defensive" with 18 gets
// the other.
constexpr std::size_t longestInLargeFont = 14;

// The part of a map's own small picture that the map covers.
struct MapPicture {
    Sprite sprite;
    // Stays empty when the map has no picture, which tells drawPreview to draw nothing.
    SDL_Rect used{};
};

MapPicture minimapPicture(Gpu& gpu, const hpi::Vfs& data, const std::string& path) {
    const auto map = tnt::loadPicture(data, path);
    if (!map) return {};
    const gaf::Palette palette = terrain::loadGamePalette(data);
    gaf::Image image{map->minimapWidth, map->minimapHeight, {}};
    for (const std::uint8_t index : map->minimap) {
        const gaf::Color colour = palette.colors[index];
        image.pixels.insert(image.pixels.end(), {colour.red, colour.green, colour.blue, 255});
    }
    const auto [width, height] = terrain::minimapContent(*map);
    return {Sprite(gpu, image), {0, 0, width, height}};
}

std::string scenarioPathOf(const std::string& mapPath) {
    // Turns "maps/a.tnt" into "maps/a.ota"; a path without a dot just gets the ending.
    return mapPath.substr(0, mapPath.rfind('.')) + ".ota";
}

// A map may have a schema for each number of players, so the largest counts. One that does not say refuses
// nobody here.
int seatsOn(const hpi::Vfs& data, const std::string& mapPath) {
    int seats = 0;
    const tdf::Node file = hpi::readOptionalText(data, scenarioPathOf(mapPath));
    if (const tdf::Node* header = file.child("globalheader"))
        for (const auto& schema : header->orderedChildren())
            seats = std::max(seats, tnt::startCount(*schema.second));
    // Schemas with 2, 4 and 3 starts give 4, a single start counts as 2, and none at all gives
    // slotCount.
    return seats == 0 ? SkirmishSetup::slotCount : std::max(2, seats);
}

class SkirmishPage final : public GuiPage {
  public:
    explicit SkirmishPage(Visit& shared)
        : GuiPage(shared, vhgui::load(shared.data, "skirmish"), "skirmsetup4x"),
          setup(shared.setup),
          maps(skirmishMaps(shared.data)) {
        // Our computer has more levels than the data's button has stages.
        if (vhgui::Gadget* button = view.screen.find("Difficulty")) button->stages = 0;
        showSetup();
    }

    Next input(const SDL_Event& event, PixelSize window) override {
        // The table is found by position and is unknown to GuiPage::input, so the press is looked
        // at here first. While a dialog is open the table must not react.
        if (!dialog && event.type == SDL_MOUSEBUTTONDOWN) mouseDown(event.button, GuiLayout::fitted(window));
        return GuiPage::input(event, window);
    }

  private:
    void showSetup() {
        // Commander death and start location are on at stage 0, but mapping is on at stage 1.
        // readOptions has to mirror this.
        view.setStage("CommanderDeath", setup.commanderDeath ? 0 : 1);
        view.setStage("StartLocation", setup.startLocation ? 0 : 1);
        view.setStage("Mapping", setup.mapping ? 1 : 0);
        view.setStage("LineOfSight", setup.lineOfSight);
        view.setText("MapName", std::string(mapgen::shownMapName(setup.mapName)));
        // Takes no step, but clamps the level and writes its name on the button.
        stepDifficulty(0);
    }

    void readOptions() {
        setup.commanderDeath = view.stage("CommanderDeath") == 0;
        setup.startLocation = view.stage("StartLocation") == 0;
        setup.mapping = view.stage("Mapping") == 1;
        setup.lineOfSight = view.stage("LineOfSight");
    }

    void stepDifficulty(int steps) {
        // levels is added so that the remainder is not negative: with 10 levels a step back from 0
        // gives (0 - 1 + 10) % 10 = 9.
        setup.difficulty = (std::clamp(setup.difficulty, 0, levels - 1) + steps + levels) % levels;
        vhgui::Gadget* const button = view.screen.find("Difficulty");
        if (!button) return;
        button->text = levelNames[static_cast<std::size_t>(net::levelCycle[setup.difficulty])];
        button->fontnumber = button->text.size() > longestInLargeFont ? 1 : 0;
    }

    void mouseDown(const SDL_MouseButtonEvent& press, const GuiLayout& layout) {
        if (press.button == SDL_BUTTON_LEFT && clickPlayerTable(setup, layout.toGui(press.x, press.y)))
            click("SKIRMISH", "PLAYERROW");
        const vhgui::Gadget* const gadget = view.at(press.x, press.y, layout);
        if (press.button != SDL_BUTTON_RIGHT || !gadget || !sameName(gadget->name, "Difficulty")) return;
        click("SKIRMISH", "DIFFICULTY");
        stepDifficulty(-1);
    }

    Next activated(const std::string& name) override {
        // Comes first, because the map dialog ends in showSetup, which sets the buttons from the
        // setup and would undo an option not yet read.
        readOptions();
        if (name == "PREVMENU") return TitlePage::SinglePlayer;
        if (name == "DIFFICULTY") stepDifficulty(1);
        if (name == "SELECTMAP") openMapDialog();
        if (name != "START") return Stay{};
        visit.notice = skirmishRefusal(setup, seats());
        return visit.notice.empty() ? Next(TitleResult::StartSkirmish) : Stay{};
    }

    // The row of the setup's map, or the first one.
    int mapRow() const {
        const auto found =
            std::ranges::find_if(maps, [&](const auto& map) { return sameName(map.first, setup.mapName); });
        // Also 0 for an empty list, so callers test for that before they use the row.
        return found == maps.end() ? 0 : static_cast<int>(found - maps.begin());
    }

    int seats() const {
        return maps.empty() ? SkirmishSetup::slotCount : seatsOn(visit.data, maps[mapRow()].second);
    }

    void openMapDialog() {
        openDialog("selmap");
        dialog->setBackdrop("bitmaps/dselectmap2.pcx");
        std::vector<std::string> names;
        for (const auto& map : maps) names.emplace_back(mapgen::shownMapName(map.first));
        dialog->setList("MAPNAMES", std::move(names));
        // The painter holds a pointer to this page, which owns the dialog and so outlives it.
        dialog->surfacePainter = [this](const vhgui::Gadget& gadget, const Rect& area) {
            if (sameName(gadget.name, "MAPPIC")) drawPreview(area);
        };
        if (maps.empty()) return;
        dialog->showItem("MAPNAMES", mapRow());
        describe(maps[mapRow()].second);
    }

    void describe(const std::string& mapPath) {
        preview = minimapPicture(visit.gpu, visit.data, mapPath);
        dialog->setText("SIZE", scenarioValue(visit.data, scenarioPathOf(mapPath), "size"));
        dialog->setText("DESCRIPTION",
                        scenarioValue(visit.data, scenarioPathOf(mapPath), "missiondescription"));
    }

    void drawPreview(const Rect& area) const {
        if (SDL_RectEmpty(&preview.used)) return;
        // The smaller ratio keeps the shape and fits both ways: 100 by 50 in an area of 120 by 120
        // is scaled by 1.2 to 120 by 60, with 30 left above and below.
        const float scale = std::min(area.w / preview.used.w, area.h / preview.used.h);
        const float width = preview.used.w * scale, height = preview.used.h * scale;
        preview.sprite.drawPart(
            visit.gpu, {}, preview.used,
            {area.x + (area.w - width) / 2, area.y + (area.h - height) / 2, width, height});
    }

    Next activatedInDialog(const std::string& name) override {
        const int row = dialog->selection("MAPNAMES");
        // The map is taken as soon as its row is activated, so it stays after PREVMENU too. A map
        // that is already set is not loaded again.
        if ((name == "MAPNAMES" || name == "LOAD") && row >= 0 && maps[row].first != setup.mapName) {
            setup.mapName = maps[row].first;
            describe(maps[row].second);
        }
        if (name == "LOAD" || name == "PREVMENU") {
            dialog.reset();
            showSetup();
        }
        return Stay{};
    }

    void drawOver(const GuiLayout& layout, const Held&) override {
        drawPlayerTable(visit.gpu, layout, visit.tableFont, setup);
        // The notice is drawn as plain text here, in place of the band that the base class draws.
        visit.tableFont.draw(visit.gpu, layout, 46, 335, visit.notice, noticeColour);
    }

    SkirmishSetup& setup;
    std::vector<std::pair<std::string, std::string>> maps;
    MapPicture preview;
};

}  // namespace

std::unique_ptr<Page> skirmishPage(Visit& visit) { return std::make_unique<SkirmishPage>(visit); }

}  // namespace vh::title
