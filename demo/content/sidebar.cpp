/*
 * Writes the dialog of the unit sheet and, for two sides, an order page with its pictures. For
 * each button, addOrderPage adds a gadget and an art sequence under one name, so the layout in the
 * .gui file and the frames in the .gaf file stay matched. Button pictures start as a raised,
 * pressed or grayed plate, on which orderArt and stateArt then draw. The sides differ only in
 * their name prefix and in the Metal they are painted with. Results go into the Files map by path,
 * and nothing is kept between calls.
 */
#include "demo/content/sidebar.h"

#include "demo/art/letters.h"
#include "demo/art/palette.h"
#include "demo/content/units.h"
#include "demo/writers/gaf.h"
#include "demo/writers/gui.h"

#include <algorithm>

namespace vh::demo {
namespace {

// Paths are appended directly, so the slash at the end has to stay.
constexpr std::string_view pack = "mods/cosmetic/Night Shift/";
// The widths fill the page with gaps of 2: 2 + 61 + 2 + 61 + 2 = 128 for two narrow buttons, and 2
// + 124 + 2 = 128 for a wide one.
constexpr int pageWidth = 128, pageHeight = 320, narrow = 61, wide = 124, low = 20, high = 28;

// What a side makes its controls of.
struct Metal {
    // Plates and sheets take steps 0 to 4 of face; signs take step 7 of trim, so a ramp needs at
    // least eight steps.
    Ramp face, trim;
};

enum class Press { Up, Down, Grayed };

struct OrderButton {
    // The name, with the side's prefix before it, ties gadget to art; the label is painted into
    // the picture. They may differ, as BLAST and D-GUN do.
    std::string_view name, label;
    std::string_view sign = {};  // Seven rows of nine dots.
};
// clang-format off
constexpr OrderButton orderButtons[] = {
    {"MOVE", "MOVE",       ".....#..." "......#.." ".......#." "#########" ".......#." "......#.." ".....#..."},
    {"STOP", "STOP",       "........." "..#####.." "..#####.." "..#####.." "..#####.." "..#####.." "........."},
    {"ATTACK", "ATTACK",   "....#...." "...###..." "..#...#.." "###.#.###" "..#...#.." "...###..." "....#...."},
    {"PATROL", "PATROL",   "......#.." ".#######." "......#.." "........." "..#......" ".#######." "..#......"},
    {"DEFEND", "GUARD",    ".#######." ".#..#..#." ".#..#..#." ".#..#..#." "..#.#.#.." "...###..." "....#...."},
    {"REPAIR", "REPAIR",   "...###..." "...###..." ".#######." ".#######." ".#######." "...###..." "...###..."},
    {"RECLAIM", "RECLAIM", "#.......#" ".#.#.#.#." "..##.##.." "........." "..##.##.." ".#.#.#.#." "#.......#"},
    {"CAPTURE", "CAPTURE", "..#####.." "..######." "..#####.." "..#......" "..#......" "..#......" ".###....."},
    {"LOAD", "LOAD",       "....#...." "...###..." "..#####.." "....#...." "....#...." "#.......#" "#########"},
    {"UNLOAD", "UNLOAD",   "....#...." "....#...." "..#####.." "...###..." "....#...." "#.......#" "#########"},
    {"BLAST", "D-GUN",     ".....##.." "....##..." "...##...." "..#####.." "....##..." "...##...." "..##....."},
};
// clang-format on

struct StateButton {
    // The labels are split by bars, and their number sets both the stages of the gadget and the
    // lamps in its art. They go into the .gui text and are not painted.
    std::string_view name, labels;
};
constexpr StateButton stateButtons[] = {{"FIREORD", "Hold fire|Return fire|Fire at will"},
                                        {"MOVEORD", "Hold position|Maneuver|Roam"},
                                        {"ONOFF", "Off|On"},
                                        {"CLOAK", "Visible|Cloaked"}};

void fillBox(Canvas& canvas, int left, int top, int width, int height, std::uint8_t ink) {
    for (int y = top; y < top + height; ++y)
        for (int x = left; x < left + width; ++x) canvas.set(x, y, ink);
}

// Lit from the upper left; a pressed plate lies in its own shadow.
Canvas plate(int width, int height, const Metal& metal, Press press) {
    // The boxes overlap on purpose. The second is one pixel smaller at the right and bottom and
    // leaves the first visible there as an edge; the third starts one pixel further in and leaves
    // the second visible at the top and left. Pressing swaps the two edge colours, so the order of
    // the three fills matters.
    const bool down = press == Press::Down;
    const int base = press == Press::Grayed ? 1 : 2;
    Canvas canvas(width, height, colors::black);
    fillBox(canvas, 1, 1, width - 2, height - 2, metal.face[down ? base + 2 : 0]);
    fillBox(canvas, 1, 1, width - 3, height - 3, metal.face[down ? 0 : 2 * base]);
    fillBox(canvas, 2, 2, width - 4, height - 4, down ? metal.trim[2] : metal.face[base]);
    return canvas;
}

GafSequence orderArt(const std::string& name, const OrderButton& button, int height, const Metal& metal) {
    constexpr int signWidth = 9;
    GafSequence art{name, {}};
    // Frames are stored in the order up, down, grayed; stateArt also ends with the pressed and the
    // grayed one.
    for (const Press press : {Press::Up, Press::Down, Press::Grayed}) {
        Canvas canvas = plate(narrow, height, metal, press), nowhere;
        const bool grayed = press == Press::Grayed;
        const int sunk = press == Press::Down ? 1 : 0;
        // The sign is one string read row by row: dot 13 is column 4 of row 1, which lands at x =
        // 26 + 4 and y = 5 + 1, one pixel further each way when pressed. An empty sign skips the
        // loop.
        for (int i = 0; i < static_cast<int>(button.sign.size()); ++i)
            if (button.sign[static_cast<std::size_t>(i)] == '#')
                canvas.set((narrow - signWidth) / 2 + i % signWidth + sunk, 5 + i / signWidth + sunk,
                           grayed ? metal.face[3] : metal.trim[7]);
        // Drawing on the empty canvas serves only to get the label's width from the return value.
        const int x = (narrow + 1 - drawText(nowhere, 0, 0, button.label, 0)) / 2 + sunk;
        // A sign takes rows 5 to 11, so its label starts at 16; without a sign the label is
        // centred in the height.
        const int y = (button.sign.empty() ? (height - letterHeight) / 2 : 16) + sunk;
        // The shadow goes first, so that the letters cover it.
        if (!grayed) drawText(canvas, x + 1, y + 1, button.label, colors::black);
        drawText(canvas, x, y, button.label, grayed ? metal.face[3] : colors::cream[7]);
        art.frames.push_back({canvas});
    }
    return art;
}

// A frame for each value with its lamp lit, then the pressed and the grayed one.
GafSequence stateArt(const std::string& name, int values, const Metal& metal) {
    GafSequence art{name, {}};
    // With three values, frames 0 to 2 light lamps 0 to 2, frame 3 is pressed and frame 4 grayed.
    // In the last two no lamp equals the frame, so all stay dark.
    for (int frame = 0; frame < values + 2; ++frame) {
        const Press press = frame < values ? Press::Up : frame == values ? Press::Down : Press::Grayed;
        Canvas canvas = plate(wide, low, metal, press);
        for (int lamp = 0; lamp < values; ++lamp) {
            // Lamps are packed against the right: three of them start at 105, 110 and 115 and end
            // 4 pixels before the edge.
            const int x = wide - 4 - 5 * (values - lamp);
            fillBox(canvas, x, 5, 5, 10, colors::black);
            fillBox(canvas, x + 1, 6, 3, 8, lamp == frame ? nearest({60, 220, 70}) : metal.face[0]);
        }
        art.frames.push_back({canvas});
    }
    return art;
}

// Riveted sheets that join without a seam in both directions.
GafSequence sheets(const std::string& name, int width, int height, const Metal& metal) {
    Canvas canvas(width, height, metal.face[1]);
    fillBox(canvas, 0, 0, width, 1, metal.face[2]);
    fillBox(canvas, 0, 0, 1, height, metal.face[2]);
    fillBox(canvas, 0, height - 1, width, 1, metal.face[0]);
    fillBox(canvas, width - 1, 0, 1, height, metal.face[0]);
    // A rivet and its shadow span 3 pixels, so starting at 4 and at height - 7 leaves 4 free on
    // both sides.
    for (const int y : {4, height - 7})
        for (const int x : {4, width - 7}) {
            fillBox(canvas, x + 1, y + 1, 2, 2, metal.face[0]);
            fillBox(canvas, x, y, 2, 2, metal.trim[3]);
        }
    return {name, {{canvas}}};
}

void addOrderPage(Files& files, const std::string& prefix, const Metal& metal) {
    std::string upper = prefix;
    // Works for lower-case ASCII letters only; a digit or capital in the prefix would turn into
    // another character.
    for (char& letter : upper) letter = static_cast<char>(letter - 'a' + 'A');
    std::vector<Gadget> gadgets{
        {GadgetKind::Screen, "SIDEBAR", 0, 0, pageWidth, pageHeight, "panel=" + upper + "PANEL;"}};
    // The sequence has to bear the name that the screen gadget gives as its panel.
    std::vector<GafSequence> art{sheets(upper + "PANEL", pageWidth, pageHeight, metal)};
    const auto add = [&](const OrderButton& button, int column, int y, int height) {
        const std::string name = upper + std::string(button.name);
        gadgets.push_back({GadgetKind::Button, name, 2 + column * (narrow + 2), y, narrow, height});
        art.push_back(orderArt(name, button, height, metal));
    };

    add({"ORDERS", "ORDERS"}, 0, 2, low);
    add({"BUILD", "BUILD"}, 1, 2, low);
    int place = 0;
    for (const OrderButton& button : orderButtons) {
        // Two to a row, 30 pixels apart: the eleventh button has place 10 and sits at the left at
        // y = 176, ending at 204, just above the state buttons at 208. Two more rows would run
        // into them.
        add(button, place % 2, 26 + place / 2 * (high + 2), high);
        ++place;
    }
    int y = 208;
    for (const StateButton& button : stateButtons) {
        const int values = static_cast<int>(std::ranges::count(button.labels, '|')) + 1;
        const std::string name = upper + std::string(button.name);
        gadgets.push_back({GadgetKind::Button, name, 2, y, wide, low,
                           "attribs=256;colorf=15;stages=" + std::to_string(values) +
                               ";text=" + std::string(button.labels) + ";"});
        art.push_back(stateArt(name, values, metal));
        // Four state buttons end this at 296, so the last row lies at 298 to 318 of the 320
        // pixels.
        y += low + 2;
    }
    add({"PREV", "<"}, 0, y + 2, low);
    add({"NEXT", ">"}, 1, y + 2, low);

    const std::string page = "guis/" + prefix + "orders.gui", folder(pack);
    // writeGui is given the path without the pack's folder, while the key in the map has it.
    files[folder + page] = writeGui(page, gadgets);
    files[folder + "anims/" + prefix + "orders.gaf"] = writeGaf(art);
    files[folder + "anims/" + prefix + "frame.gaf"] =
        writeGaf({sheets("TopBar", 72, 32, metal), sheets("SideBar", 101, 80, metal),
                  sheets("BottomBar", 80, 40, metal)});
}

}  // namespace

void addSidebar(Files& files) {
    const Gadget sheet[] = {
        {GadgetKind::Screen, "unitinfox", -1, -1, 480, 190, "crdefault=DONE;escdefault=DONE;"},
        {GadgetKind::Label, "NAME", 20, 12, 300, 15, "colorf=14;"},
        {GadgetKind::Surface, "PICTURE", 20, 36, 96, 96},
        // On the right, where the sheet of a unit without weapons has no text.
        {GadgetKind::Button, "DONE", 369, 145, 96, 31, "colorf=15;text=Done;"}};
    files["guis/unitinfox.gui"] = writeGui("guis/unitinfox.gui", sheet);

    addOrderPage(files, std::string(sides[0].prefix), {colors::steel, colors::brass});
    addOrderPage(files, std::string(sides[1].prefix), {colors::basalt, colors::rust});
}

}  // namespace vh::demo
