/*
 * Draws the mouse cursors in small frames and writes them into one sprite file. A cursor is given
 * as two strings of strokes, and a pixel is inked if it lies close enough to one of them. The
 * accent is drawn over the shape and changes its size from frame to frame, and at last the ink
 * gets a dark outline. The plain arrow is built apart, from a filled head and a stem.
 */
#include "demo/art/angles.h"
#include "demo/art/palette.h"
#include "demo/screens/parts.h"
#include "demo/screens/strokes.h"
#include "demo/writers/gaf.h"

namespace vh::demo {
namespace {

constexpr int side = 24, middle = 11;
// Attack, move, help and work.
constexpr std::uint8_t red = 12, green = 10, blue = 11, yellow = 14;

// The white shape stands still; the coloured one breathes about the middle.
struct Cursor {
    std::string_view name, shape, accent;
    std::uint8_t color;
    int frames = 6;
};
constexpr std::string_view corners = "373373 f3j3j7 jfjjfj 7j3j3f", ring = "85e5h8heeh8h5e5885",
                           pad = "3g3jjjjg";
// clang-format off
constexpr Cursor cursors[] = {
    {"select", "", corners, colors::white},
    {"move", "bb", "83b6e3 8jbgej 386b3e j8gbje", green},
    {"attack", ring, "b2b7 bfbk 2b7b fbkb bb", red},
    {"airstrike", "b3bd 49b6i9 8ebdee", "4h7kfkih", red},
    {"toofar", ring, "3jj3", red, 1},
    {"patrol", "4b47g7 ibif6f", "e4h7ea 8c5f8i", green},
    {"defend", "44i4idbk4d44", "b8be 8beb", blue},
    {"repair", "4ida", "f3c6c9daga j7ga", blue},
    {"load", pad, "bfb4 78b4f8", blue},
    {"unload", pad, "b3be 7abefa", blue},
    {"reclaim", "99d9dd9d99", "3377 j3f7 3j7f jjff", yellow},
    {"revive", "4jij", "b3bf 68g8", yellow},
    {"findsite", corners, "b8be 8beb", yellow},
    {"green", "", "4c9hi6", green, 1},
    {"red", "", "55hh h55h", red, 1},
    {"hourglass", "53h3 5jhj 6366bb6g6j g3g6bbgggj", "9hdh bfbh", yellow, 4},
    {"pathicon", "", "b7fbbf7bb7", green, 4},
    {"capture", "6k63", "84i7 i78b 848b", yellow},
    {"teleport", "b8ebbe8bb8", "b2kbbk2bb2", blue, 8},
    {"pickup", "b2b7", "5h5c88e8hchh", blue}};
// clang-format on

GafFrame outlined(const Canvas& ink, int hotX, int hotY) {
    // The ink is read and only the copy is written, so the outline stays one pixel wide and does
    // not grow from itself.
    GafFrame frame{ink, hotX, hotY};
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x)
            for (const auto& [dx, dy] : {std::pair{-1, 0}, {1, 0}, {0, -1}, {0, 1}})
                if (ink.at(x, y) == colors::spriteKey && ink.holds(x + dx, y + dy) &&
                    ink.at(x + dx, y + dy) != colors::spriteKey)
                    frame.picture.at(x, y) = colors::grey[0];
    return frame;
}

GafFrame arrow() {
    const Strokes stem = strokesOf("69ai");
    Canvas ink(side, side, colors::spriteKey);
    for (int y = 1; y < side; ++y)
        for (int x = 1; x < side; ++x) {
            // The head is a triangle whose lower edge drops towards the left: it ends at row 17 in
            // column 1, and at row 12 from column 6 on.
            const bool head = x <= y && y <= 12 + std::max(0, 6 - x);
            // A slanting line parts the two colours: (5, 5) gives 25 > 15 and is brass, (2, 8)
            // gives 10 against 21 and is white.
            if (head || offsetFrom(stem, x, y).length < 1.3)
                ink.at(x, y) = 5 * x > 2 * y + 5 ? colors::brass[7] : colors::white;
        }
    // The tip is the hot point. It lies at (1, 1) and not in the corner, which leaves room for the
    // outline.
    return outlined(ink, 1, 1);
}

GafFrame frameOf(const Cursor& cursor, int number) {
    const Strokes shape = strokesOf(cursor.shape), accent = strokesOf(cursor.accent);
    // The size goes from 1 in frame 0 to 0.82 halfway, in frame 3 of 6, and back, so the loop
    // closes without a jump. A cursor of one frame keeps its full size.
    const double size = 0.91 + 0.09 * cosine(360.0 * number / cursor.frames);
    Canvas ink(side, side, colors::spriteKey);
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            const double u = x - 0.4, v = y - 0.4;  // off the grid, so that a line is two pixels wide
            if (offsetFrom(shape, u, v).length < 0.95) ink.at(x, y) = colors::white;
            // The pixel is carried back to the strokes at full size, and the distance found there
            // is scaled again. The lines thus keep their width while the accent shrinks.
            if (offsetFrom(accent, middle + (u - middle) / size, middle + (v - middle) / size).length * size <
                1)
                ink.at(x, y) = cursor.color;
        }
    return outlined(ink, middle, middle);
}

}  // namespace

void addCursors(Files& files) {
    std::vector<GafSequence> sequences{{"cursornormal", {arrow()}}};
    for (const Cursor& cursor : cursors) {
        sequences.push_back({"cursor" + std::string(cursor.name), {}});
        for (int number = 0; number < cursor.frames; ++number)
            sequences.back().frames.push_back(frameOf(cursor, number));
    }
    files["anims/cursors.gaf"] = writeGaf(sequences);
}

}  // namespace vh::demo
