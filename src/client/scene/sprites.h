#pragma once

#include "client/art/effect_art.h"
#include "client/art/model_painter.h"
#include "client/art/shadow_masks.h"
#include "client/bodies/draw_list.h"
#include "client/bodies/unit_geom.h"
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

inline void addSprite(DrawList& list, const EffectAnim::Frame& frame, ViewPoint at, float zoom,
                      std::uint8_t alpha = opaque) {
    if (frame.picture.texture)
        list.addTriangles(frame.picture.texture, texturedQuad(spriteRect(frame, at, zoom), frame.picture.part,
                                                              withAlpha(pureWhite, alpha)));
}

inline void addModel(DrawList& list, const SortedModel& model) {
    forEachRun(model.runs, model.vertices, [&](SDL_Texture* texture, std::span<const SDL_Vertex> run) {
        list.addTriangles(texture, run);
    });
}

// Multiplying by what a shadow leaves is the same as laying black of its strength over the ground.
inline void addShadow(DrawList& list, const ShadowShape& shadow, ScreenPlace place) {
    for (std::size_t i = 0; i < shadow.opaque.size(); i += 3) {
        const auto corner = [&](std::size_t n) {
            return SDL_Vertex{place(shadow.opaque[i + n]), {0, 0, 0, shadowStrength}, {}};
        };
        list.addTriangles(nullptr, std::array{corner(0), corner(1), corner(2)});
    }
    forEachRun(shadow.runs, shadow.masked, [&](SDL_Texture* mask, std::span<const SDL_Vertex> run) {
        std::vector<SDL_Vertex> placed(run.begin(), run.end());
        for (SDL_Vertex& vertex : placed) vertex.position = place(vertex.position);
        list.addTriangles(mask, placed);
    });
}

// The frame that shows so many ticks after the start; null without an animation, or when it is over.
inline const EffectAnim::Frame* frameAfter(const EffectAnim* anim, bool loop, std::uint32_t ticks) {
    const auto number = anim ? retailEffectFrame(anim->durations, loop, ticks) : std::nullopt;
    return number && *number < anim->frames.size() ? &anim->frames[*number] : nullptr;
}

}  // namespace vh::client
