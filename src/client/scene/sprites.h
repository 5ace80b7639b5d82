#pragma once

#include "client/art/effect_art.h"
#include "client/frame/world_point.h"
#include "sim/world/tick_output.h"

// How everything that is one flat picture gets onto the screen.
namespace vh::client {

constexpr std::uint8_t opaque = 255, smokeAlpha = 128;

// The point of the map's picture at which a point in space is drawn, in whole world units.
inline WorldPoint pictureOf(const sim::Point3& point) {
    return {float(point[0].floorInt()), float(point[2].floorInt() - (point[1].floorInt() >> 1))};
}

// The same for a thing that has made `step` in this tick, when only the share `alpha` of the tick is shown.
inline WorldPoint pictureOf(const sim::Point3& point, const sim::Point3& step, float alpha) {
    const WorldPoint end = pictureOf(point);
    const float left = 1 - alpha;
    return {end.x - step[0].toFloat() * left,
            end.z - (step[2].toFloat() - step[1].toFloat() * heightRise) * left};
}

// The frame's origin lies on `at`.
inline Rect spriteRect(const EffectAnim::Frame& frame, ViewPoint at, float zoom) {
    return {at.x - float(frame.ox) * zoom, at.y - float(frame.oy) * zoom, float(frame.w) * zoom,
            float(frame.h) * zoom};
}

// A null texture draws nothing. The texture is shared, so its opacity is put back.
inline void drawSprite(Gpu& gpu, SDL_Texture* texture, const Rect& place, std::uint8_t alpha = opaque) {
    if (!texture) return;
    if (alpha != opaque) SDL_SetTextureAlphaMod(texture, alpha);
    SDL_RenderCopyF(gpu.renderer(), texture, nullptr, &place);
    if (alpha != opaque) SDL_SetTextureAlphaMod(texture, opaque);
}

inline void drawSprite(Gpu& gpu, const EffectAnim::Frame& frame, ViewPoint at, float zoom,
                       std::uint8_t alpha = opaque) {
    drawSprite(gpu, frame.texture, spriteRect(frame, at, zoom), alpha);
}

// The frame that shows so many ticks after the start; null without an animation, or when it is over.
inline const EffectAnim::Frame* frameAfter(const EffectAnim* anim, bool loop, std::uint32_t ticks) {
    const auto number = anim ? retailEffectFrame(anim->durations, loop, ticks) : std::nullopt;
    return number && *number < anim->frames.size() ? &anim->frames[*number] : nullptr;
}

}  // namespace vh::client
