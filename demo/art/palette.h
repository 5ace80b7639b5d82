#pragma once

#include "base/bytes.h"

#include <array>
#include <cstdint>

// One palette for the whole game, so that no art shifts colour between the screens that show it.
namespace vh::demo {

struct Rgb {
    std::uint8_t r = 0, g = 0, b = 0;
};

// Neighbouring indexes of one material, from dark to light.
struct Ramp {
    std::uint8_t first;
    std::uint8_t steps;
    // 0 = the darkest, steps - 1 = the lightest; anything beyond is the end of the ramp.
    constexpr std::uint8_t operator[](int step) const {
        return static_cast<std::uint8_t>(first + (step < 0 ? 0 : step >= steps ? steps - 1 : step));
    }
};

namespace colors {
constexpr std::uint8_t black = 0, key = 5, spriteKey = 9, white = 15, mapVoid = 100, glow = 208,
                       missing = 209;
constexpr std::uint8_t none = spriteKey;
constexpr Ramp grey{16, 24}, earth{40, 8}, sand{48, 8}, grass{56, 8}, wood{64, 8}, redRock{72, 8},
    basalt{80, 8}, water{88, 12}, foam{101, 7}, lava{108, 8}, ice{116, 8}, crystal{124, 8}, brass{132, 8},
    rust{140, 8}, steel{148, 12}, nanoframe{160, 16}, nano{161, 7}, fire{210, 16}, cream{226, 8},
    panel{234, 22};
// The white and the black player paint with the two ends of the greys.
constexpr int whiteSeat = 2, blackSeat = 7, tanSeat = 9;
constexpr Ramp player(int seat) {
    if (seat == whiteSeat) return {grey[grey.steps - 5], 4};
    if (seat == blackSeat) return {grey[1], 4};
    return {static_cast<std::uint8_t>(176 + 4 * (seat - (seat > whiteSeat) - (seat > blackSeat))), 4};
}
}  // namespace colors

const std::array<Rgb, 256>& palette();
std::uint8_t nearest(Rgb color);  // never an index that readers take for a hole

}  // namespace vh::demo
