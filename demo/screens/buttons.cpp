/*
 * Draws the buttons, boxes and bars that the screens share and writes them into two sprite files.
 * Most of them start from plate, which shades each pixel by its distance from the edge, and then
 * add lamps, marks or words. The states of a control are the frames of one sequence, so the order
 * in which frames are added matters.
 */
#include "base/strings.h"
#include "demo/art/letters.h"
#include "demo/art/palette.h"
#include "demo/content/units.h"
#include "demo/screens/parts.h"
#include "demo/writers/gaf.h"

namespace vh::demo {
namespace {

using namespace colors;

enum class Face { Up, Down, Grayed, GrayedDown };

constexpr std::uint8_t labelYellow = 14, lampGreen = 10;

void fill(Canvas& canvas, int x, int y, int width, int height, std::uint8_t index) {
    for (int row = y; row < y + height; ++row)
        for (int column = x; column < x + width; ++column) canvas.set(column, row, index);
}

// A plate of slate with cut corners in a rim of brass. Pressed, it is brass all over.
Canvas plate(int width, int height, Face face, Ramp rim = brass) {
    const bool down = face == Face::Down || face == Face::GrayedDown,
               grayed = face == Face::Grayed || face == Face::GrayedDown;
    Canvas canvas(width, height, spriteKey);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            // The last term cuts the corners. The pixel at (1, 1) gets 1 + 1 - 3 = -1, matches no
            // case below and stays transparent, while (2, 1) gets 0 and belongs to the dark
            // outline.
            const int inX = std::min(x, width - 1 - x), inY = std::min(y, height - 1 - y),
                      depth = std::min({inX, inY, inX + inY - 3});
            // The rim takes entry 6 in the upper half and 3 in the lower; a pressed plate swaps
            // them, so it looks sunk.
            const bool upper = 2 * y < height;
            if (depth == 0) canvas.at(x, y) = grey[0];
            else if (depth == 1) canvas.at(x, y) = grayed ? grey[5] : rim[upper == down ? 3 : 6];
            else if (depth > 1 && grayed) canvas.at(x, y) = grey[down ? 1 : 2];
            else if (depth > 1 && down) canvas.at(x, y) = rim[y < 4 ? 0 : upper ? 1 : 2];
            else if (depth > 1) canvas.at(x, y) = steel[y == 2 ? 3 : upper ? 2 : y < height - 4 ? 1 : 0];
        }
    return canvas;
}

GafSequence plainButtons() {
    GafSequence sequence{"BUTTONS0", {}};
    // Each size takes four frames, in the order of the faces. The size at place n starts at frame
    // 4n, so the last one, 96 by 31, starts at 24.
    for (const auto& [width, height] :
         {std::pair{16, 16}, {321, 20}, {120, 20}, {96, 20}, {112, 20}, {80, 20}, {96, 31}})
        for (const Face face : {Face::Up, Face::Down, Face::Grayed, Face::GrayedDown})
            sequence.frames.push_back({plate(width, height, face)});
    return sequence;
}

// A column of lamps shows the stage.
GafSequence stageButton(int digit) {
    // There are at least two stages, so digit 1 gets as many frames as digit 2.
    const int stages = std::max(2, digit);
    GafSequence sequence{"stagebuttn" + std::to_string(digit), {}};
    for (int stage = 0; stage < stages; ++stage) {
        Canvas face = plate(120, 20, Face::Up);
        // The column stays centred on the plate whatever its length: four lamps begin at 3, 7, 11
        // and 15, two at 7 and 11.
        for (int lamp = 0; lamp < stages; ++lamp)
            fill(face, 6, 11 - 2 * stages + 4 * lamp, 4, 2, lamp == stage ? brass[7] : grey[0]);
        sequence.frames.push_back({face});
    }
    // These follow the stages, so the pressed face has the number of stages as its index and the
    // grayed one comes after it.
    for (const Face face : {Face::Down, Face::Grayed}) sequence.frames.push_back({plate(120, 20, face)});
    return sequence;
}

GafSequence checkBox() {
    Canvas ticked = plate(16, 16, Face::Up);
    fill(ticked, 5, 5, 6, 6, brass[7]);
    // Clear, ticked and grayed, in this order.
    return {"CHECKBOX", {{plate(16, 16, Face::Up)}, {ticked}, {plate(16, 16, Face::Grayed)}}};
}

GafSequence textInput() {
    Canvas middle(4, 20, grey[0]);
    fill(middle, 0, 0, 4, 1, brass[2]);
    fill(middle, 0, 19, 4, 1, brass[4]);
    // The left end, a middle piece 4 wide, and the right end.
    return {"TEXTINPUT", {{Canvas(1, 20, brass[2])}, {middle}, {Canvas(1, 20, brass[4])}}};
}

// It lies over a bar of the loading screen and cuts it into lamps.
GafSequence lightBar() {
    Canvas grille(350, 20, grey[0]);
    // The holes are transparent and let the bar show through. There are 50 of them, 4 wide with 3
    // between, the first at 2 and the last at 345.
    for (int x = 2; x < 348; x += 7) fill(grille, x, 4, 4, 12, spriteKey);
    fill(grille, 0, 0, 350, 1, brass[2]);
    fill(grille, 0, 19, 350, 1, brass[4]);
    return {"LIGHTBAR", {{grille}}};
}

// The game cuts letters out of these three words for buttons of its own. It knows them by their yellow, so
// nothing else here may be yellow, and not brass either.
GafSequence moveOrders(const Side& side) {
    GafSequence sequence{raised(side.prefix) + "MOVEORD", {}};
    for (const char* words : {"HOLD POSITION", "MANEUVER", "ROAM"}) {
        Canvas face = plate(112, 20, Face::Up, grey);
        // The black copy lies one pixel lower and further right, and must come first to be a
        // shadow.
        drawText(face, 7, 7, words, black);
        drawText(face, 6, 6, words, labelYellow);
        fill(face, 98, 7, 7, 6, lampGreen);
        sequence.frames.push_back({face});
    }
    return sequence;
}

Canvas dialogPlate(int width, int height) {
    Canvas canvas = plate(width, height, Face::Up);
    // The shading inside is painted over with one flat colour; only the rim and a few rows at top
    // and bottom stay.
    fill(canvas, 2, 4, width - 4, height - 8, steel[0]);
    return canvas;
}

}  // namespace

void addButtons(Files& files) {
    // The top row and left column keep the other shade, so tiles laid side by side show a grid of
    // lines.
    Canvas tile(32, 32, steel[1]);
    fill(tile, 1, 1, 31, 31, steel[0]);
    std::vector<GafSequence> common{
        {"BackTile", {{tile}}}, textInput(), checkBox(), plainButtons(), lightBar()};
    for (int digit = 1; digit <= 4; ++digit) common.push_back(stageButton(digit));
    for (const Side& side : sides) common.push_back(moveOrders(side));
    files["anims/commongui.gaf"] = writeGaf(common);
    files["anims/tcp.gaf"] =
        writeGaf({{"Plate", {{dialogPlate(340, 180)}}}, {"Rule", {{Canvas(300, 1, brass[3])}}}});
}

}  // namespace vh::demo
