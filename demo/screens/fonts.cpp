#include "demo/art/letters.h"
#include "demo/art/palette.h"
#include "demo/screens/parts.h"
#include "demo/screens/strokes.h"
#include "demo/writers/fnt.h"
#include "demo/writers/gaf.h"

#include <algorithm>

namespace vh::demo {
namespace {

// All letters of a font are as high as its line, so they share a base line. The rows above the capitals weigh
// up those below it, and a word sits in the middle of a button.
GafFrame shadedLetter(const Canvas& ink, int rows, int above) {
    GafFrame frame;
    if (ink.width == 0) return frame;
    frame.picture = Canvas(ink.width + 1, above + rows + 1, colors::spriteKey);
    frame.yOffset = frame.picture.height - 1;
    for (int y = 0; y < ink.height; ++y)
        for (int x = 0; x < ink.width; ++x) {
            if (!ink.at(x, y)) continue;
            frame.picture.at(x + 1, above + y + 1) = colors::grey[0];
            frame.picture.at(x, above + y) = y < 4   ? colors::grey[23]
                                             : y < 7 ? colors::cream[7]
                                                     : colors::cream[6];
        }
    return frame;
}

// One above and one below, so that the lines of a list do not touch.
Canvas withBlankRows(const Canvas& ink) {
    Canvas taller(ink.width, ink.height + 2);
    std::ranges::copy(ink.pixels, taller.pixels.begin() + ink.width);
    return taller;
}

}  // namespace

void addFonts(Files& files) {
    std::vector<Canvas> plain;
    GafSequence large{"hattfont12", {}}, small{"hattfont11", {}};
    for (int code = 0; code < 256; ++code) {
        const Canvas ink = largeLetter(static_cast<unsigned char>(code));
        plain.push_back(withBlankRows(ink));
        large.frames.push_back(shadedLetter(ink, letterRows, 2));
        small.frames.push_back(shadedLetter(letter(static_cast<char>(code)), letterHeight, 1));
    }
    files["fonts/hatt12.fnt"] = writeFnt(plain, letterRows + 2);
    files["anims/hattfont12.gaf"] = writeGaf({large});
    files["anims/hattfont11.gaf"] = writeGaf({small});
}

}  // namespace vh::demo
