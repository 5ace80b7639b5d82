/*
 * Draws trees, their shadows, their burning, reeds and stumps as frames whose offset marks the
 * foot of the plant. growTree only decides where the balls of the crown lie; drawTree,
 * drawTreeShadow and burnTree read the same Plant, so their pictures agree. Coordinates count from
 * the foot, with y negative upwards, and Sheet turns them into places on the canvas. Chance and
 * noise work from fixed seeds or the caller's, so the same input gives the same picture.
 */
#include "demo/art/plants.h"

#include "demo/art/effects.h"
#include "demo/art/noise.h"

#include <algorithm>

namespace vh::demo {

namespace {

using colors::none;

// A canvas with the foot of the plant at a known place.
struct Sheet {
    GafFrame frame;
    Sheet(int left, int up, int right, int down) {
        frame.picture = Canvas(left + right, up + down, none);
        frame.xOffset = left, frame.yOffset = up;
    }
    // Outside the canvas everything reads as empty, so edge can look at neighbours beyond the
    // border.
    std::uint8_t at(int x, int y) const {
        x += frame.xOffset, y += frame.yOffset;
        return frame.picture.holds(x, y) ? frame.picture.at(x, y) : none;
    }
    void set(int x, int y, std::uint8_t index) {
        frame.picture.set(x + frame.xOffset, y + frame.yOffset, index);
    }
    template <typename Draw>
    void each(Draw draw) {
        for (int y = 0; y < frame.picture.height; ++y)
            for (int x = 0; x < frame.picture.width; ++x) draw(x - frame.xOffset, y - frame.yOffset);
    }
};

// Never less than 0, also for a crown without balls.
double reach(const Plant& tree, double (*of)(const Blob&)) {
    double most = 0;
    for (const Blob& blob : tree.crown) most = std::max(most, of(blob));
    return most;
}

// The margin of 4 leaves room for the ragged rim that drawCrown gives the balls. Both sides are
// equally wide, which burnTree relies on when it takes half the width as the crown's reach.
Sheet sheetFor(const Plant& tree) {
    const int side =
        static_cast<int>(reach(tree, [](const Blob& b) { return std::abs(b.x) + b.radius; })) + 4;
    const int up = static_cast<int>(reach(tree, [](const Blob& b) { return b.radius - b.y; })) + 4;
    return Sheet(side, up, side, 4);
}

void drawStem(Sheet& sheet, double height, double thickness) {
    for (int y = 0; y >= -height; --y) {
        // One pixel more to each side on the ground row: a thickness of 3 gives three pixels, and
        // five at the foot.
        const int half = static_cast<int>(thickness / 2 + (y == 0 ? 1 : 0));
        for (int x = -half; x <= half; ++x) sheet.set(x, y, colors::earth[x < 0 ? 3 : x == 0 ? 2 : 0]);
    }
}

// Balls of leaves lit from the upper left, each in front of the one before it.
void drawCrown(Sheet& sheet, const Plant& tree) {
    const double top = -reach(tree, [](const Blob& b) { return b.radius - b.y; });
    sheet.each([&](int x, int y) {
        // A larger drop stretches the leaf pattern downwards: at 0 it is as long as wide, at 1
        // about twice as long.
        const double leaf = noise(x / 2.6 + 40, y / (2.6 + 3 * tree.drop) + 40, 31);
        // Begins with the last ball, the one in front, and leaves the pixel at the first hit, so
        // the balls behind never show through.
        for (auto blob = tree.crown.rbegin(); blob != tree.crown.rend(); ++blob) {
            const double u = (x - blob->x) / blob->radius, v = (y - blob->y) / blob->radius;
            const double distance = u * u + v * v;
            if (distance > 1 + leaf * 0.3) continue;
            // The noise lets leaves stand out beyond the ball, where distance exceeds 1; without
            // the limit the root would be taken of a negative number.
            const double up = std::sqrt(std::max(0.0, 1 - distance));
            const double light = -0.5 * u - 0.62 * v + 0.55 * up;
            const double shade = (y - top) / -top * 1.6;  // little sun reaches the lower branches
            // At the middle of a ball halfway up the tree, light is 0.55 and shade 0.8, so with
            // leaf at 0 the sum is 4.56 and the step 4. Sums outside the ramp end at its darkest
            // or lightest step.
            sheet.set(x, y,
                      tree.leaves[static_cast<int>(std::floor(3.6 + 3.2 * light - shade + leaf * 1.1))]);
            return;
        }
    });
}

// A thin dark edge on the far side of the light, so that trees stand out from the ground and from each other.
void edge(Sheet& sheet, std::uint8_t dark) {
    const Sheet before = sheet;
    sheet.each([&](int x, int y) {
        const bool below = before.at(x, y + 1) == none;
        // A pixel open to the right is darkened only when something lies above it, which keeps the
        // upper rim light.
        const bool beside = before.at(x + 1, y) == none && before.at(x, y - 1) != none;
        if (before.at(x, y) != none && (below || beside)) sheet.set(x, y, dark);
    });
}

}  // namespace

// The same seed gives the same tree only as long as the calls to chance keep their number and
// order. A width of 40 makes nine balls of radius 11.6 before chance varies them.
Plant growTree(Ramp leaves, double width, double height, double drop, std::uint32_t seed) {
    Chance chance(seed);
    Plant tree{leaves, drop, {}, height * 0.16};
    const double middle = -height * 0.53, ball = width * 0.29;
    const int count = 5 + static_cast<int>(width / 10);
    for (int i = 0; i < count; ++i) {
        // From the back of the crown to its front, and round its sides in between.
        const double part = (i + 0.5) / count;
        // i % 3 - 1 goes left, middle, right in turn. Later balls also hang lower, and since
        // drawCrown puts them in front, the crown looks round from above.
        const double side = (i % 3 - 1) * (width / 2 - ball) * chance.between(0.7, 1);
        const double rise = mixed(-height * 0.3, height * 0.24, part);
        tree.crown.push_back({side, middle + rise * 0.8, ball * chance.between(0.82, 1.12)});
    }
    return tree;
}

GafFrame drawTree(const Plant& tree) {
    Sheet sheet = sheetFor(tree);
    // The stem reaches 4 pixels into the crown, which then covers its end. The edge comes last
    // because it follows the outline of both.
    drawStem(sheet, tree.trunk + 4, 3);
    drawCrown(sheet, tree);
    edge(sheet, tree.leaves[0]);
    return sheet.frame;
}

GafFrame drawTreeShadow(const Plant& tree) {
    const int far = static_cast<int>(reach(tree, [](const Blob& b) { return b.radius - b.y; }) * 1.2) + 8;
    Sheet sheet(10, 10, far + 10, far);
    sheet.each([&](int x, int y) {
        bool dark = std::abs(y - x * 0.6) < 1.5 && x >= 0 && x < tree.trunk * 1.2;
        for (const Blob& blob : tree.crown) {
            // A ball's shadow moves right and down with its height: one 30 pixels up lands 16.5 to
            // the right and 9 below the foot, flattened to 0.72 of its height.
            const double u = (x - blob.x + blob.y * 0.55) / blob.radius,
                         v = (y + blob.y * 0.3) / (blob.radius * 0.72);
            dark = dark || u * u + v * v < 1 + 0.25 * noise(x / 3.0, y / 3.0, 32);
        }
        if (dark) sheet.set(x, y, colors::black);
    });
    return sheet.frame;
}

std::vector<GafFrame> burnTree(const Plant& tree) {
    std::vector<GafFrame> burning;
    const Canvas whole = drawTree(tree).picture;
    for (int step = 0; step < burningFrames; ++step) {
        // Runs from 0 in the first frame to 1 in the last, so burningFrames must be at least 2.
        const double burnt = static_cast<double>(step) / (burningFrames - 1);
        Sheet sheet = sheetFor(tree);
        // Drawn first and 6 pixels taller than in drawTree, so that a stem is there when the
        // leaves over it are gone.
        drawStem(sheet, tree.trunk + 10, 3);
        const double top = -sheet.frame.yOffset, width = sheet.frame.picture.width / 2.0 - 4;
        sheet.each([&](int x, int y) {
            const double patch = 0.5 + 0.5 * noise(x / 5.0 + 9, y / 5.0 + 9, 33);
            // The offsets fit because drawTree sized its picture with the same sheetFor.
            std::uint8_t index = whole.at(x + sheet.frame.xOffset, y + sheet.frame.yOffset);
            // The leaves brown from below, then fall away and leave the stem.
            if (index != none && patch + (1 - y / top) * 0.6 < burnt * 2.2)
                index = patch > 0.5 ? colors::earth[0] : colors::basalt[1];
            // Leaves go where patch is high first: at patch 0.5 they vanish once burnt passes
            // about 0.74. The three middle columns stay, as the stem stands there.
            if (index != none && patch + 0.1 > 1.9 - burnt * 1.75 && std::abs(x) > 1) index = none;
            if (index != none) sheet.set(x, y, index);

            // Tongues of flame: noise that climbs, strongest at the foot and in the middle of the burning
            // time.
            const double strength = 4 * burnt * (1 - burnt) + 0.15;
            const double rise = y / (top * clamped(strength * 1.1, 0.1, 0.9)), off = x / (width * 0.8);
            // Adding 1.1 for each step moves the pattern up by 6.6 pixels a frame, which makes the
            // flames climb.
            const double heat = 1.15 - rise - off * off + 0.75 * noise(x / 4.0, y / 6.0 + step * 1.1, 34);
            // The last frame has burnt = 1 and so shows no flames.
            if (y <= 2 - 3 * off * off && heat > 0.55 && burnt < 0.97)
                sheet.set(x, y, colors::fire[static_cast<int>(clamped(5 + heat * 7, 6, 14))]);
        });
        // Comes after the flames and covers them, so the charred stem shows in front. Empty pixels
        // are left empty.
        if (burnt > 0.6)
            for (int y = 0; y > -tree.trunk - 12; --y)
                for (int x = -1; x <= 1; ++x)
                    if (sheet.at(x, y) != none) sheet.set(x, y, colors::basalt[x < 0 ? 2 : 0]);
        sheet.frame.duration = burningFrameTicks;
        burning.push_back(sheet.frame);
    }
    return burning;
}

GafFrame drawReeds(Ramp stems, std::uint32_t seed) {
    Chance chance(seed);
    Sheet sheet(12, 20, 12, 4);
    for (int i = 0; i < 13; ++i) {
        const double foot = chance.between(-8, 8), lean = chance.between(-0.25, 0.35),
                     height = chance.between(7, 16);
        const int ground = chance.below(4) - 2, tone = 3 + chance.below(4);
        for (int y = 0; y < height; ++y) {
            // The bend grows with the square of the height, so stems stand straight at the foot.
            // With a lean of 0.25 and a height of 16 the tip ends up almost 4 pixels aside.
            const int x = static_cast<int>(std::floor(foot + lean * y * y / height));
            sheet.set(x, ground - y, stems[tone + (y > height / 2 ? 1 : -1)]);
            // Every third stem carries a brown head on its topmost pixels.
            if (y > height - 4 && i % 3 == 0) sheet.set(x, ground - y, colors::earth[2]);
        }
    }
    return sheet.frame;
}

GafFrame drawStump(bool fallen) {
    Sheet sheet(14, 12, 14, 6);
    if (fallen) {
        // The log rises to the right by one pixel for every five. Division rounds towards 0, so
        // the nine columns around the middle are level.
        for (int x = -11; x <= 10; ++x)
            for (int y = 0; y < 5; ++y)
                sheet.set(x, y - 3 - x / 5, colors::basalt[y == 0 ? 5 : y < 3 ? 3 : 1]);
    } else {
        drawStem(sheet, 8, 4);
        // Covers the stem in burnt colours with a light cut on top; only the outermost pixels of
        // its foot stay brown.
        for (int y = -8; y <= 0; ++y)
            for (int x = -2; x <= 2; ++x) sheet.set(x, y, colors::basalt[y == -8 ? 6 : x < 0 ? 3 : 1]);
    }
    return sheet.frame;
}

}  // namespace vh::demo
