#include "client/scene/effect_painter.h"

#include "client/art/game_art.h"
#include "client/scene/shot_facts.h"
#include "client/visuals/effects.h"
#include "client/visuals/poses.h"
#include "client/visuals/unit_visuals.h"

namespace vh::client {
namespace {

// The spray cycles through these colours of the palette.
constexpr std::uint32_t firstNanoColour = 161, nanoColours = 7;

constexpr std::array<SDL_Color, RetailPointParticle::stages> foamColours{{{41, 222, 222, 255},
                                                                          {37, 194, 194, 255},
                                                                          {31, 157, 157, 255},
                                                                          {24, 109, 109, 255},
                                                                          {19, 76, 76, 255},
                                                                          {15, 47, 47, 255}}};

// A quarter of the rim of a flash; the other three are mirrored from it.
constexpr std::array<SDL_FPoint, 4> flashRim{{{1, 0}, {0.85F, 0.5267827F}, {0.45F, 0.89302856F}, {0, 1}}};

// Of an animation that plays once while `share` goes from 0 to 1.
const EffectAnim::Frame& frameAtShare(const EffectAnim& anim, float share) {
    const float count = float(anim.frames.size());
    return anim.frames[std::size_t(std::clamp(share * count, 0.0F, count - 1))];
}

int flashWidth(const LightFlash& flash, std::uint32_t tick) {
    const auto [first, last] = flash.size == FlashSize::Small    ? std::pair(64.0, 8.0)
                               : flash.size == FlashSize::Medium ? std::pair(128.0, 16.0)
                                                                 : std::pair(200.0, 32.0);
    return int(first - (first - last) * (tick - flash.startTick) / flash.lifeTicks());
}

}  // namespace

void EffectPainter::add(DrawList& list, const Moment& m, const EffectList& effectList, std::uint32_t number) {
    const FxItem& item = effectList.items[number];
    const auto* const shot = std::get_if<const sim::Projectile*>(&item);
    const auto* const beam = std::get_if<const BeamFx*>(&item);
    if ((shot && ShotPainter::isPlain(**shot)) || (beam && ShotPainter::isPlain(**beam)))
        return list.addEffect(number);
    std::visit([&](auto record) { add(list, m, record); }, item);
}

void EffectPainter::drawPlain(const Moment& m, const EffectList& effectList,
                              std::span<const std::uint32_t> numbers) {
    for (const std::uint32_t number : numbers) {
        const FxItem& item = effectList.items[number];
        if (const auto* const beam = std::get_if<const BeamFx*>(&item)) shots.drawPlain(m, **beam);
        else shots.drawPlain(m, *std::get<const sim::Projectile*>(item));
    }
}

// The whole ring lies at the height of its centre.
void EffectPainter::add(DrawList& list, const Moment& m, RingSprite sprite) {
    const RingFx& ring = *sprite.ring;
    addSprite(list, frameAtShare(*ring.anim, shareOf(ring.age - ring.start, ring.duration)),
              m.camera.project(sprite.point, m.ground.terrainLift({ring.x, ring.z})), m.camera.zoom);
}

void EffectPainter::add(DrawList& list, const Moment& m, const DetachedPiece* piece) {
    const ViewPoint at = m.camera.project(pictureOf(piece->pos, piece->vel, m.alpha));
    const ModelPlacement placement{.body = modelBodyTransform(piece->angles[0], piece->angles[2]),
                                   .pose = {piece->pieceNames, piece->pose},
                                   .angle = -float(piece->angles[1] * radiansPerBam),
                                   .colour = std::size_t(m.viewer.seats.colorIndex(piece->owner)),
                                   .place = {{at.x, at.y}, m.camera.zoom}};
    if (m.prefs.unitShadows) {
        // The shadow falls to the south-east, the farther the higher the piece flies.
        const float ground = m.ground.heightAbove({piece->pos[0].toFloat(), piece->pos[2].toFloat()});
        const float away = std::max(0.0F, piece->pos[1].toFloat() - ground) / 4 * m.camera.zoom;
        ModelPlacement shadow = placement;
        shadow.place.origin = {at.x + away, at.y + away};
        addShadow(list, art.painter.buildShadow(piece->mesh, shadow), shadow.place);
    }
    addModel(list, art.painter.build(piece->mesh, placement));
}

void EffectPainter::add(DrawList& list, const Moment& m, const LightFlash* flash) {
    const int width = flashWidth(*flash, m.frame.tick), height = width * 3 / 4;
    const float radiusX = float(width / 2) * m.camera.zoom, radiusY = float(height / 2) * m.camera.zoom;
    const ViewPoint centre = m.camera.project(pictureOf(flash->point));
    std::array<SDL_Vertex, 4 * 3 * (flashRim.size() - 1)> fan;
    auto next = fan.begin();
    for (const float x : {radiusX, -radiusX})
        for (const float y : {radiusY, -radiusY})
            for (std::size_t i = 1; i < flashRim.size(); ++i) {
                *next++ = {{centre.x, centre.y}, withAlpha(pureWhite, 196), {}};
                for (const SDL_FPoint rim : {flashRim[i - 1], flashRim[i]})
                    *next++ = {{centre.x + rim.x * x, centre.y + rim.y * y}, withAlpha(pureWhite, 0), {}};
            }
    list.addTriangles(nullptr, fan);
}

void EffectPainter::add(DrawList& list, const Moment& m, const EffectRun* run) {
    const float passes = (run->age - run->delay) / run->passSeconds();
    const EffectAnim::Frame* const frame = run->byTicks
                                               ? frameAfter(run->anim, false, m.frame.tick - run->startTick)
                                               : &frameAtShare(*run->anim, passes - std::floor(passes));
    const WorldPoint ground{run->x, run->z};
    const ViewPoint at = run->point ? m.camera.project(pictureOf(*run->point))
                                    : m.camera.project(ground, m.ground.terrainLift(ground) + run->lift);
    if (frame) addSprite(list, *frame, at, m.camera.zoom);
}

void EffectPainter::add(DrawList& list, const Moment& m, const RetailPointParticle* speck) {
    if (std::size_t(speck->stage) >= foamColours.size()) return;
    const SDL_Color colour = foamColours[speck->stage];
    const ViewPoint at = m.camera.project(pictureOf(speck->pos));
    list.addTriangles(nullptr, texturedQuad({at.x, at.y, 1, 1}, {}, colour));
}

void EffectPainter::add(DrawList& list, const Moment& m, const SmokeSprite* puff) {
    if (std::size_t(puff->frame) < puff->anim->frames.size())
        addSprite(list, puff->anim->frames[puff->frame], m.camera.project(pictureOf(puff->pos)),
                  m.camera.zoom, smokeAlpha);
}

void EffectPainter::add(DrawList& list, const Moment& m, const Anim* anim) {
    addOnPiece(list, m, *anim, anim->smoke, 12);
    addOnPiece(list, m, *anim, anim->flame, 18);
}

void EffectPainter::addOnPiece(DrawList& list, const Moment& m, const Anim& anim, const PieceEffect& effect,
                               float framesASecond) {
    if (!effect.shows()) return;
    const UnitR& unit = *m.frame.unit(anim.id);
    PiecePlace place{unit.x, unit.z, altLift(m, visuals, unit)};
    if (std::size_t(effect.piece) < anim.pieceNames->size())
        place = pieceWorldFx(m, visuals, unit, (*anim.pieceNames)[effect.piece]).value_or(place);
    // The id puts the fires of neighbours out of step.
    const auto number = std::size_t(0.37F * float(unit.id) + framesASecond * effects.fxClock);
    addSprite(list, effect.anim->frames[number % effect.anim->frames.size()],
              m.camera.project({place.x, place.z}, uLiftY(m, visuals, unit) + place.lift), m.camera.zoom);
}

void EffectPainter::add(DrawList& list, const Moment& m, const NanoDot* dot) {
    const std::uint32_t tick = m.frame.tick;
    const auto drawnAt = [&](std::uint32_t when) {
        const auto [x, height, z] = dot->at(when);
        return m.camera.project({std::floor(x), std::floor(z)}, std::floor(std::floor(height) * heightRise));
    };
    const ViewPoint from = drawnAt(tick - 1), to = drawnAt(tick);
    const auto age = std::uint32_t(std::clamp(std::int32_t(tick - dot->spawnTick), 0, dot->life));
    const Rect place(std::lerp(from.x, to.x, m.alpha), std::lerp(from.y, to.y, m.alpha), m.camera.zoom,
                     m.camera.zoom);
    const auto colour = std::uint8_t(firstNanoColour + (age + dot->index) % nanoColours);
    list.addTriangles(nullptr, texturedQuad(place, {}, art.palette.color(colour)));
}

}  // namespace vh::client
