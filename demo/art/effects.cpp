/*
 * Draws animations of fire, water, smoke and light as frames of palette indexes. The functions
 * loop over their steps and give `drawn` a formula that says, for each place measured from the
 * anchor, which colour it has, or none. The formulas describe simple bodies such as discs and
 * columns, and noise frays their edges and tones. In them y grows downwards, so what rises has a
 * negative y.
 */
#include "demo/art/effects.h"

#include "demo/art/noise.h"

#include <algorithm>

namespace vh::demo {

namespace {

using colors::none;

// Draws a frame around the anchor; `at` gives the index of each place, measured from it.
template <typename At>
GafFrame drawn(double left, double up, double right, double down, At at) {
    GafFrame frame;
    // One pixel of margin stays on each side: with 10 to the left and right, the offset is 11 and
    // the width 23, so x runs from -11 to 11.
    frame.xOffset = floored(left) + 1, frame.yOffset = floored(up) + 1;
    frame.picture = Canvas(frame.xOffset + floored(right) + 2, frame.yOffset + floored(down) + 2, none);
    for (int y = 0; y < frame.picture.height; ++y)
        for (int x = 0; x < frame.picture.width; ++x)
            frame.picture.at(x, y) = at(x - frame.xOffset, y - frame.yOffset);
    return frame;
}

struct Puff {
    double x, y;     // where it flies, for a radius of 1
    double size;     // when grown
    double start;    // share of the time after which it is born
    double lasting;  // how slowly it cools
};

}  // namespace

// Balls of fire fly out of one point, each along its own way; they swell, cool from white to smoke and break
// up one after the other, so that the end is a few small clouds and never a fading disc.
std::vector<GafFrame> drawExplosion(double radius, int frames, std::uint32_t seed) {
    Chance chance(seed);
    std::vector<Puff> puffs;
    // Larger explosions get more balls: a radius of 40 gives 8 + 5 = 13.
    for (int i = 0; i < 8 + static_cast<int>(radius / 8); ++i) {
        // Picks again until the point lies in the unit circle; the corners of the square would
        // favour slanting ways.
        double x, y;
        do x = chance.between(-1, 1), y = chance.between(-1, 1);
        while (x * x + y * y > 1);
        puffs.push_back({x * 0.62, y * 0.5 - 0.12, chance.between(0.28, 0.5), chance.between(0, 0.12),
                         chance.between(0.7, 1.15)});
    }
    std::vector<GafFrame> burst;
    for (int step = 0; step < frames; ++step) {
        const double time = (step + 0.6) / frames;
        burst.push_back(drawn(radius * 1.1, radius * 1.3, radius * 1.1, radius, [&](int x, int y) {
            double hottest = 0, front = -1;
            for (const Puff& puff : puffs) {
                // The age of this ball alone, from 0 to 1: born at 0.1 and lasting 0.8, it is 0.5
                // at time 0.5. Outside that range it is not yet born or already gone.
                const double age = (time - puff.start) / puff.lasting;
                if (age <= 0 || age >= 1) continue;
                // Flies fast at first, then slows: at half its age it has done 0.75 of its way. It
                // swells from 0.45 to 1.2 of its size meanwhile.
                const double out = 1 - (1 - age) * (1 - age), size = radius * puff.size * (0.45 + 0.75 * out);
                const double u = (x - puff.x * out * radius) / size;
                // The term with the square of the age lifts the ball, slowly at first, as hot
                // smoke rises.
                const double v = (y - (puff.y * out - 0.25 * age * age) * radius) / size;
                const double grain = noise(x / (radius * 0.16) + 7, y / (radius * 0.16) + age * 3, seed);
                const double body = 1 - u * u - v * v + 0.45 * grain - 1.5 * eased(age, 0.55, 1);
                if (body < 0) continue;
                const double light = (-u - v) * 0.9;
                // Indexes the 16 colours of fire: apart from body, light and grain it is 16.5 at
                // birth, 7 at half the age and below 0 near the end, hence the clamping below.
                const double heat = 16.5 - 19 * age + body * 3 + light * (1 - age) + grain * 1.4;
                const double depth = body + puff.y;
                // Balls that overlap are not mixed: the one in front gives the colour, and one
                // that flies lower counts as nearer. The lower bound keeps light and grain visible
                // once the ball is cold.
                if (depth > front) front = depth, hottest = std::max(1.2 + light + grain, heat);
            }
            return front < 0 ? none : colors::fire[floored(clamped(hottest, 0, 15))];
        }));
    }
    return burst;
}

// A ring that widens and a crown of drops that rises and falls back.
std::vector<GafFrame> drawSplash(Ramp drops, double radius, std::uint32_t seed) {
    constexpr int frames = 14;
    std::vector<GafFrame> splash;
    for (int step = 0; step < frames; ++step) {
        const double time = (step + 0.5) / frames;
        GafFrame frame = drawn(radius, radius * 1.6, radius, radius * 0.6, [&](int x, int y) {
            // Weighting y by 3.2 flattens the ring to about 0.56 of its width, as water seen at a
            // slant. It widens from about 0.25 to 0.95 of the radius.
            const double ring = std::sqrt(x * x + 3.2 * y * y) / radius, at = 0.25 + 0.7 * time;
            // Falls with time, so that ever more of the ring breaks up.
            const double broken = noise(x / 4.0, y / 3.0, seed) + 1.3 - 1.9 * time;
            if (std::abs(ring - at) < 0.07 * (1.4 - time) && broken > 0) return drops[drops.steps - 2];
            // Below 1 inside the column, which narrows towards its top. The added 1 keeps the
            // divisor from getting near 0 in the first frames.
            const double column =
                std::abs(x) / (radius * 0.3) + -y / (radius * 5.2 * time * (1.15 - time) + 1);
            if (y <= 0 && time < 0.62 && column + 0.5 * noise(x / 3.0, y / 5.0 + step, seed + 1) < 1)
                return drops[floored(drops.steps - 1 - column * 3)];
            return none;
        });
        // Begun again from the same seed in each frame, so that every drop keeps its `across` and
        // `up` and flies along one path.
        Chance chance(seed);
        for (int i = 0; i < 14; ++i) {
            const double across = chance.between(-0.9, 0.9), up = chance.between(2.6, 4.6);
            const int x = floored(across * radius * time);
            // A throw under gravity: a drop is back at the height of the anchor when time = up /
            // 4.6, so one with 2.6 lands at 0.57 and one with 4.6 at the very end.
            const int y = floored(-radius * (up * time - 4.6 * time * time));
            if (y > radius * 0.2) continue;
            // Four dots make a square of two by two; later only its upper row is left.
            for (int dot = 0; dot < (time < 0.5 ? 4 : 2); ++dot)
                frame.picture.set(x + dot % 2 + frame.xOffset, y + dot / 2 + frame.yOffset,
                                  drops[drops.steps - 1 - dot / 2]);
        }
        splash.push_back(frame);
    }
    return splash;
}

namespace {

// Tongues of noise that climb through a narrow hill of heat. `climb` counts hills of the noise.
GafFrame flameAt(double width, double height, double climb, std::uint32_t seed, int period) {
    return drawn(width / 2, height, width / 2, 2, [&](int x, int y) {
        // `rise` is 0 at the foot and 1 at the full height; `off` is -1 and 1 at the sides.
        const double rise = -y / height, off = 2 * x / width;
        const double tongue = noise(x / (width * 0.22), y / (height * 0.3) + climb, seed, period);
        // Without noise the middle goes out at a rise of 0.65, where 1.2 - 0.78 = 0.42; only
        // tongues get higher. Noise counts more further up, so the foot stays calm.
        const double heat = 1.2 - rise * 1.2 - off * off * (0.6 + rise) + 0.7 * tongue * (0.4 + rise);
        // Rounds the foot: it reaches y = 1 in the middle, but ends at -2 at the sides.
        const bool belowFoot = y > 1 - 3 * off * off;
        return heat < 0.42 || belowFoot ? none : colors::fire[floored(clamped(4.5 + heat * 9, 6, 15))];
    });
}

}  // namespace

std::vector<GafFrame> drawFlame(double width, double height, std::uint32_t seed) {
    constexpr int frames = 12, hills = 4;  // the noise comes round when the last frame has passed
    std::vector<GafFrame> flame;
    for (int step = 0; step < frames; ++step)
        flame.push_back(flameAt(width, height, static_cast<double>(step * hills) / frames, seed, hills));
    return flame;
}

std::vector<GafFrame> drawBlaze(double width, double height, std::uint32_t seed) {
    std::vector<GafFrame> blaze;
    for (int step = 0; step < burningFrames; ++step) {
        // The strength peaks at 1 halfway and is about 0.28 in the first and last frame. As the
        // anchor is at the foot, the flame grows out of the ground.
        const double time = (step + 0.5) / burningFrames, strength = 0.2 + 3.2 * time * (1 - time);
        blaze.push_back(flameAt(width * strength, height * strength, step * 0.5, seed, 0));
        blaze.back().duration = burningFrameTicks;
    }
    return blaze;
}

std::vector<GafFrame> drawSmoke(Ramp tones, double radius, int frames, std::uint32_t seed) {
    std::vector<GafFrame> smoke;
    for (int step = 0; step < frames; ++step) {
        // Swells from 0.4 towards the full radius, while the frame keeps one size.
        const double age = (step + 0.5) / frames, size = radius * (0.4 + 0.6 * age);
        smoke.push_back(drawn(radius * 1.2, radius * 1.2, radius * 1.2, radius * 1.2, [&](int x, int y) {
            const double u = x / size, v = y / size;
            const double grain =
                noise(x / (radius * 0.42) + 5.4, y / (radius * 0.42) + 0.3 + age * 1.5, seed);
            const double body = 1 - u * u - v * v + 0.7 * grain - 1.2 * eased(age, 0.4, 1);
            if (body < 0) return none;
            // Places up and to the left have a negative u + v and so a higher index than those
            // opposite.
            return tones[floored(tones.steps * (0.5 - 0.22 * (u + v) + 0.14 * grain))];
        }));
        smoke.back().duration = 3;
    }
    return smoke;
}

std::vector<GafFrame> drawShell(Ramp tones, double radius, int frames) {
    std::vector<GafFrame> shell;
    for (int step = 0; step < frames; ++step) {
        // Every other frame is larger by 12 percent, 56 instead of 50, which makes the shell
        // throb.
        const double swell = radius * (1 + 0.12 * (step % 2));
        shell.push_back(drawn(swell, swell, swell, swell, [&](int x, int y) {
            const double distance = (x * x + y * y) / (swell * swell);
            if (distance > 1) return none;
            return tones[floored((tones.steps - 1) * (0.95 - 0.5 * distance - 0.16 * (x + y) / swell))];
        }));
    }
    return shell;
}

std::vector<GafFrame> drawPillar(Ramp tones, double radius, double height) {
    constexpr int frames = 16;
    std::vector<GafFrame> pillar;
    for (int step = 0; step < frames; ++step) {
        // The 0.05 that remains at the end is the thread, and also keeps the division by `width`
        // from meeting 0.
        const double time = (step + 0.5) / frames, width = radius * (1.05 - eased(time, 0.3, 1));
        const double top = height * eased(time, -0.1, 0.35), foot = height * eased(time, 0.6, 1.2);
        pillar.push_back(drawn(radius, height, radius, radius / 2, [&](int x, int y) {
            const double across = std::abs(x) / width, streak = noise(x / 2.0, y / 14.0 + step, 12);
            // The lower rim is the front half of an ellipse, so that the column looks round.
            // `across` may exceed 1 here, since the test comes after, and the root must not get a
            // negative number.
            const double round = width / 2 * std::sqrt(std::max(0.0, 1 - across * across));
            if (across > 1 || -y > top * (1 - 0.3 * across + 0.2 * streak) || -y < foot - round) return none;
            return tones[floored(tones.steps * (1.1 - 0.6 * across + 0.2 * streak))];
        }));
    }
    return pillar;
}

}  // namespace vh::demo
