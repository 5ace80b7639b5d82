/*
 * Paints the backgrounds of the menus and writes them as pictures with palettes. Four landscapes
 * are painted first and are then only read: a page copies or cuts one, darkens it and lays panels,
 * wells and captions over it. Most pages get a palette made for them alone, while the briefings
 * and planets are reduced together. The pages are made on several threads, each job returning its
 * own files, and the caller merges them at the end.
 */
#include "demo/content/units.h"
#include "demo/models/style.h"
#include "demo/parallel.h"
#include "demo/screens/parts.h"
#include "demo/screens/planets.h"
#include "demo/writers/pictures.h"

#include <functional>

namespace vh::demo {
namespace {

constexpr double centre = screenWidth / 2;

// All jobs read these at the same time, so the pages take them by constant reference and paint on
// copies.
struct Vistas {
    Painting dusk, night, red, lava;
};

// Half the width of the text is taken off x: a caption 101 wide around 514 begins at 464.
void paintCentred(Painting& painting, std::string_view text, int x, int top) {
    paintCaption(painting, text, x - captionWidth(text) / 2, top);
}

// A page: the landscape dimmed, under a heading.
Painting page(Painting painting, std::string_view heading, double dimming = 0.3) {
    // The landscape is darkened before the heading is painted, so the words keep their brightness.
    painting.wash({0, 0, screenWidth, screenHeight}, {8, 10, 18}, dimming);
    paintVignette(painting);
    paintHeading(painting, heading, centre, 18, 2.5);
    return painting;
}

// Works on its own copy, so the shared landscape stays without armies for the other pages.
Painting withArmies(Painting painting, const Mood& mood, std::initializer_list<std::size_t> armies) {
    for (const std::size_t side : armies) paintArmy(painting, mood, side);
    return painting;
}

Painting title(const Vistas& vistas) {
    Painting painting = withArmies(vistas.dusk, greenDusk, {tarn, scree});
    paintVignette(painting);
    paintHeading(painting, "VARNHOLT", centre, 42, 7.2);
    constexpr std::string_view motto = "B R A S S   A G A I N S T   S L A T E";
    paintCentred(painting, motto, centre, 120);
    // Two lines run outwards from the motto, beginning 12 pixels beyond its ends. They fade
    // evenly, from 1 at the inner end to 0.5 after 60 pixels and almost nothing at the last.
    for (int x = 0, from = captionWidth(motto) / 2 + 12; x < 120; ++x)
        for (const int way : {-1, 1})
            painting.blend(centre + way * (from + x), 124, {226, 192, 124}, 1 - x / 120.0);
    return painting;
}

Painting single(const Vistas& vistas) {
    // The armies are painted before the page is dimmed, so they darken together with the land.
    Painting painting = page(withArmies(vistas.dusk, greenDusk, {tarn, scree}), "SINGLE PLAYER", 0.15);
    paintPanel(painting, {236, 140, 168, 212});
    return painting;
}

Painting skirmish(const Vistas& vistas) {
    Painting painting = page(vistas.dusk, "SKIRMISH");
    paintPanel(painting, {30, 54, 372, 236});
    for (const auto& [text, x] : {std::pair{"Player", 52},
                                  {"Side", 166},
                                  {"Colour", 208},
                                  {"Team", 250},
                                  {"Metal", 292},
                                  {"Energy", 342}})
        paintCaption(painting, text, x, 64);
    paintWell(painting, {46, 79, 340, 200});
    // The well holds ten rows of 20 pixels, and every second one is tinted: the first tint lies at
    // 99, the last at 259.
    for (int row = 1; row < 10; row += 2) painting.wash({46, 79 + 20 * row, 340, 20}, {90, 100, 120}, 0.1);
    paintPanel(painting, {418, 54, 192, 236});
    // The captions stand 44 apart, at 67, 111, 155, 199 and 243, down the panel on the right.
    for (int y = 67;
         const char* text : {"Commander's death", "Start positions", "Terrain", "Sight", "Computer"})
        paintCentred(painting, text, 514, y), y += 44;
    paintPanel(painting, {30, 298, 580, 58});
    paintCaption(painting, "Map", 46, 311);
    paintWell(painting, {84, 307, 356, 18});
    return painting;
}

Painting mapDialog(const Vistas& vistas) {
    // From here on, places count from the corner of the dialog and not of the screen. The heading
    // is therefore centred at 300, half of the dialog's 600.
    Painting painting = vistas.night.cut({20, 50, 600, 420});
    paintPanel(painting, {0, 0, 600, 420});
    paintHeading(painting, "CHOOSE A MAP", 300, 17, 2);
    paintWell(painting, {20, 48, 260, 280});
    paintWell(painting, {300, 48, 280, 280});
    paintCaption(painting, "Size", 20, 339);
    return painting;
}

Painting connection(const Vistas& vistas) {
    Painting painting = page(vistas.night, "MULTIPLAYER", 0);
    paintPanel(painting, {150, 150, 340, 180});
    paintCaption(painting, "Connection", 170, 164);
    paintWell(painting, {170, 180, 300, 90});
    return painting;
}

// The figure is painted on a copy of the whole landscape, and then a window is cut out around it.
// The window's size of 272 by 172 must match the wells of newCampaign, into which it is pasted.
Painting portrait(const Painting& vista, const Mood& mood, std::size_t side) {
    Painting painting = vista;
    if (side == tarn) paintFigure(painting, mood, {"tarcmd", 190, 356, 200, 40});
    else paintFigure(painting, mood, {"scrcmd", 440, 330, 160, -40});
    return painting.cut({side == tarn ? 100 : 268, 146, 272, 172});
}

Painting newCampaign(const Vistas& vistas) {
    Painting painting = page(vistas.night, "CAMPAIGN");
    for (const std::size_t side : {tarn, scree}) {
        const Box window{side == tarn ? 34 : 334, 62, 272, 172};
        // The panel is 296 wide, the 272 of the window and a margin of 12 on either side.
        paintPanel(painting, {window.x - 12, 52, 296, 218});
        paintWell(painting, window);
        // Pasted after the well, whose area the picture fills. Each side is shown in the landscape
        // and mood that belong together.
        painting.paste(
            side == tarn ? portrait(vistas.dusk, greenDusk, side) : portrait(vistas.red, redNoon, side),
            window.x, window.y);
    }
    paintPanel(painting, {22, 280, 346, 182});
    paintCaption(painting, "Campaign", 36, 291);
    paintWell(painting, {34, 306, 320, 48});
    paintPanel(painting, {380, 280, 238, 182});
    paintCaption(painting, "Side", 400, 303);
    paintCaption(painting, "Difficulty", 400, 333);
    return painting;
}

Painting anyMission(const Vistas& vistas) {
    // The list of missions fits below the campaigns in the same panel: their well ends at 354,
    // this one runs from 386 to 450, and the panel ends at 462.
    Painting painting = newCampaign(vistas);
    paintCaption(painting, "Mission", 36, 369);
    paintWell(painting, {34, 386, 320, 64});
    return painting;
}

Painting loading(const Vistas& vistas) {
    // The page gets no heading of its own, because a larger one is painted next.
    Painting painting = page(vistas.dusk, "");
    paintHeading(painting, "VARNHOLT", centre, 48, 4);
    paintPanel(painting, {68, 116, 508, 270});
    // The foot of the screen is darkened line by line, so the shade grows in below the panel
    // without a hard edge.
    for (int y = 392; y < screenHeight; ++y)
        painting.wash({0, y, screenWidth, 1}, {6, 7, 12}, 0.6 * eased(y, 390, 400));
    return painting;
}

Painting results(const Vistas& vistas) {
    Painting painting = page(vistas.dusk, "THE RECKONING");
    paintPanel(painting, {6, 62, 628, 244});
    // Seven columns, 74 apart, from 145 to 589.
    for (int x = 145;
         const char* text : {"Kills", "Losses", "Energy", "Metal", "Energy lost", "Metal lost", "Score"})
        paintCentred(painting, text, x, 77), x += 74;
    paintPanel(painting, {6, 324, 628, 126});
    return painting;
}

Painting nextMission(const Vistas& vistas) {
    Painting painting = page(vistas.dusk, "THE CAMPAIGN", 0.1);
    paintPanel(painting, {30, 262, 368, 192});
    paintCaption(painting, "Missions", 44, 274);
    paintWell(painting, {44, 290, 340, 150});
    paintPanel(painting, {450, 262, 160, 192});
    return painting;
}

Painting briefing(const Painting& vista, const Side& side) {
    // Dimmed twice as much as a usual page, 0.6 against 0.3. The name of the side takes the place
    // of the heading.
    Painting painting = page(vista, "", 0.6);
    paintPanel(painting, {30, 12, 580, 254});
    paintHeading(painting, side.name, 290, 40, 3.6);
    paintCentred(painting, "M I S S I O N   B R I E F I N G", 290, 86);
    paintWell(painting, {45, 130, 550, 123});
    paintPanel(painting, {30, 272, 400, 188});
    paintWell(painting, {42, 282, 376, 154});
    paintCaption(painting, "The wheel scrolls the text", 46, 442, {120, 126, 134});
    paintPanel(painting, {446, 272, 164, 188});
    return painting;
}

// The mood must be the one in which the landscape was painted, since the army is painted by it.
Painting still(const Painting& vista, const Mood& mood, std::size_t side) {
    Painting painting = withArmies(vista, mood, {side});
    paintVignette(painting);
    paintHeading(painting, "VICTORY", centre, 60, 5);
    return painting;
}

// The palette is fitted to this painting alone. The padding is passed on to the writer, and only
// the map dialog asks for some.
Files backdrop(const std::string& name, const Painting& painting, int padding = 0) {
    Inks inks({&painting, 1});
    return {{"bitmaps/" + name + ".pcx", writePcx(inks.print(painting), padding, inks.colors())}};
}

// The loading screen takes the colours for its bars from its backdrop, as near as it can to three loud ones.
Files loadingBackdrop(const Painting& painting) {
    constexpr int waiting = 4, done = 10, working = 12;
    Inks inks({&painting, 1});
    // Printed before the three colours are replaced, so they have no part in the matching of
    // pixels. Their places are among the first 16 entries, which Inks does not refit.
    const Canvas picture = inks.print(painting);
    std::array<Rgb, 256> colors = inks.colors();
    colors[waiting] = {124, 18, 14};
    colors[done] = {72, 150, 86};
    colors[working] = {246, 124, 70};
    return {{"bitmaps/loadgame2bg.pcx", writePcx(picture, 0, colors)}};
}

// A planet is shown in the palette of either side's briefing, so all of them share one.
Files briefings(const Vistas& vistas) {
    const std::pair<Planet, const Painting&> planets[] = {
        {{"green", {34, 84, 130}, {92, 128, 66}, 1}, vistas.dusk},
        {{"mars", {112, 58, 44}, {196, 124, 80}, 2}, vistas.red},
        {{"lava", {250, 110, 30}, {62, 54, 58}, 0}, vistas.lava}};
    // The two briefings must come first and in the order of the sides, because they are printed
    // below as all[side].
    std::vector<Painting> all{briefing(vistas.night, sides[tarn]), briefing(vistas.red, sides[scree])};
    for (const auto& [planet, vista] : planets) {
        all.push_back(vista.cut({0, 190, screenWidth, 123}));
        // Five steps of the thirty, 0, 6, 12, 18 and 24, stand for the whole turn, as only their
        // colours are wanted here.
        for (int step = 0; step < 30; step += 6) all.push_back(paintGlobe(planet, step));
    }
    // With three planets of six pictures each and the two briefings, 20 paintings share this
    // palette. It must be made from all of them before the first is printed.
    Inks inks(all);
    Files files;
    for (const std::size_t side : {tarn, scree})
        files["bitmaps/mbrief" + std::string(sides[side].prefix) + ".pcx"] =
            writePcx(inks.print(all[side]), 0, inks.colors());
    for (const auto& [planet, vista] : planets)
        files["anims/" + std::string(planet.stem) + "brief.gaf"] =
            writeGaf(planetAnimations(planet, vista, inks));
    return files;
}

}  // namespace

void addBackdrops(Files& files) {
    // In the order of the fields of Vistas, which are filled by position below. A new mood needs
    // its place in both.
    const Mood* const moods[] = {&greenDusk, &greenNight, &redNoon, &lavaNight};
    std::vector<Painting> painted =
        onAllProcessors(std::size(moods), [&](std::size_t i) { return paintVista(*moods[i]); });
    const Vistas v{std::move(painted[0]), std::move(painted[1]), std::move(painted[2]),
                   std::move(painted[3])};
    // The jobs hold v by reference, so it must live until the last of them has run.
    const std::function<Files()> jobs[] = {
        [&] { return briefings(v); },
        [&] { return backdrop("frontendx", title(v)); },
        [&] { return backdrop("singlebg", single(v)); },
        [&] { return backdrop("skirmsetup4x", skirmish(v)); },
        [&] { return backdrop("dselectmap2", mapDialog(v), 6); },
        [&] { return backdrop("selconnect2", connection(v)); },
        [&] { return backdrop("newcampaign4x", newCampaign(v)); },
        [&] { return backdrop("playanygame4", anyMission(v)); },
        [&] { return loadingBackdrop(loading(v)); },
        [&] { return backdrop("outcome0", results(v)); },
        [&] { return backdrop("outcome1", nextMission(v)); },
        [&] { return backdrop("glamour/tarn01", still(v.dusk, greenDusk, tarn)); },
        [&] { return backdrop("glamour/tarn02", still(v.night, greenNight, tarn)); },
        [&] { return backdrop("glamour/scree01", still(v.red, redNoon, scree)); },
        [&] { return backdrop("glamour/scree02", still(v.lava, lavaNight, scree)); }};
    // The results arrive only after all threads have ended, so files is changed by one thread
    // alone.
    for (Files& made : onAllProcessors(std::size(jobs), [&](std::size_t i) { return jobs[i](); }))
        files.merge(made);
}

}  // namespace vh::demo
