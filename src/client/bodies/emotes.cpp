#include "client/bodies/emotes.h"

#include "client/gl/geometry_submit.h"
#include "client/view/moment.h"
#include "client/visuals/poses.h"
#include "sim/types/unit_type.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace vh::client {
namespace {

constexpr float fullTurn = 2 * std::numbers::pi_v<float>;
constexpr float huesPerSecond = 0.8F, hopPace = 8, beatsPerSecond = 2.533F;

float secondsDanced(const Moment& m, const UnitR& unit) {
    const auto& starts = m.viewer.seats.danceStartMs;
    const auto seat = static_cast<std::size_t>(unit.owner);
    return seat < starts.size() && m.nowMs >= starts[seat] ? static_cast<float>(m.nowMs - starts[seat]) / 1000
                                                           : 0;
}

SDL_Color rainbow(float hue) {
    const float sixths = 6 * (hue - std::floor(hue));
    const auto channel = [](float level) { return static_cast<Uint8>(255 * std::clamp(level, 0.0F, 1.0F)); };
    return {channel(std::abs(sixths - 3) - 1), channel(2 - std::abs(sixths - 2)),
            channel(2 - std::abs(sixths - 4)), 255};
}

float swing(float seconds) { return std::sin(fullTurn * beatsPerSecond * seconds); }
float beat(float seconds) { return std::pow(std::max(swing(seconds), 0.0F), 2.0F); }

void drawDisc(Gpu& gpu, SDL_FPoint centre, float radius, SDL_Color colour) {
    constexpr std::size_t segments = 24;
    const auto rim = [&](std::size_t step) {
        const float angle = fullTurn * static_cast<float>(step) / segments;
        return SDL_Vertex{{centre.x + radius * std::cos(angle), centre.y + radius / 2 * std::sin(angle)},
                          withAlpha(colour, 0),
                          {}};
    };
    std::array<SDL_Vertex, 3 * segments> fan;
    for (std::size_t i = 0; i < segments; ++i) {
        fan[3 * i] = {centre, colour, {}};
        fan[3 * i + 1] = rim(i);
        fan[3 * i + 2] = rim(i + 1);
    }
    SDL_SetRenderDrawBlendMode(gpu.renderer(), SDL_BLENDMODE_ADD);
    renderTriangles(gpu, nullptr, fan);
    SDL_SetRenderDrawBlendMode(gpu.renderer(), SDL_BLENDMODE_BLEND);
}

}  // namespace

EmoteMotion emoteMotion(const Moment& m, const UnitR& unit) {
    if (!unit.disco && !unit.headbang) return {};
    const float t = secondsDanced(m, unit);
    if (headbanging(m, unit)) return {true, 0.55F * swing(t), -16 * beat(t), {210, 40, 40, 255}, beat(t) / 2};
    if (dancing(m, unit))
        return {true, fullTurn * t, 11 * std::abs(std::sin(hopPace * t)), rainbow(huesPerSecond * t), 0.5F};
    return {};
}

void drawEmoteDisc(Gpu& gpu, const Moment& m, const UnitR& unit, SDL_FPoint centre) {
    const float t = secondsDanced(m, unit);
    const float radius =
        static_cast<float>(12 * std::max(unit.type->footprintX, unit.type->footprintZ) + 22) * m.camera.zoom;
    if (dancing(m, unit))
        drawDisc(gpu, centre, radius * (0.85F + 0.15F * std::sin(hopPace * t)),
                 withAlpha(rainbow(huesPerSecond * t + 0.5F), 150));
    if (headbanging(m, unit)) {
        const auto level = [&](float least, float more) {
            return static_cast<Uint8>(least + more * beat(t));
        };
        drawDisc(gpu, centre, radius * (0.75F + 0.45F * beat(t)),
                 {level(150, 90), level(20, 20), 20, level(120, 100)});
    }
}

}  // namespace vh::client
