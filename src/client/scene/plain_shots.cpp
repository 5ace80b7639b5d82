#include "client/scene/plain_shots.h"

#include "client/scene/shot_facts.h"
#include "ui/gfx/shapes.h"

namespace vh::client {
namespace {

enum EffectStyle : std::int32_t { Tracer, Sparks, Flames };

// Without a height of its own, a shot or a beam flies this far above the ground.
constexpr float gunLift = 12;

float progressOf(const sim::Projectile& shot) {
    return shareOf(float(shot.age), float(std::max(1, shot.life)));
}

void drawLines(Gpu& gpu, std::span<const SDL_FPoint> points, SDL_Color colour) {
    SDL_SetRenderDrawColor(gpu.renderer(), colour.r, colour.g, colour.b, colour.a);
    SDL_RenderDrawLinesF(gpu.renderer(), points.data(), int(points.size()));
}

// While it lives, lines and fills add their light to the picture.
class Additive {
  public:
    explicit Additive(Gpu& gpu) : renderer(gpu.renderer()) {
        SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_ADD);
    }
    Additive(const Additive&) = delete;
    ~Additive() { SDL_SetRenderDrawBlendMode(renderer, SDL_BLENDMODE_BLEND); }

  private:
    SDL_Renderer* renderer;
};

// Finds the pixels of points that lie some world units behind a shot and to its side.
struct Wake {
    ViewPoint start;
    float x, height, z;  // of a world unit backwards, in pixels

    SDL_FPoint at(float behind, float aside = 0, float down = 0) const {
        return {start.x + x * behind - z * aside,
                start.y + (z - height * heightRise) * behind + x * aside + down};
    }
};

void drawSparks(Gpu& gpu, const Wake& wake, int age, float riseOfAJoint) {
    std::array<SDL_FPoint, 5> joints{wake.at(0)};
    for (int joint = 1; joint < std::ssize(joints); ++joint) {
        const int flicker = (1327 * joint + 30 * (age % 7)) % 7 - 3;
        joints[joint] = wake.at(5.5F * float(joint), 1.6F * float(flicker), -riseOfAJoint * float(joint));
    }
    drawLines(gpu, joints, {210, 230, 255, 255});
}

void drawFlames(Gpu& gpu, const Wake& wake, float zoom) {
    for (int puff = 0; puff < 5; ++puff) {
        const SDL_FPoint centre = wake.at(6 * float(puff), 2 * float(puff - 2));
        const auto square = [&](float half) {
            return Rect(centre.x - half, centre.y - half, 2 * half, 2 * half);
        };
        const float half = (4 - 0.6F * float(puff)) * zoom;
        const auto alpha = std::uint8_t(200 - 30 * puff);
        fill(gpu, square(half), {230, 90, 25, alpha});
        if (puff < 2) fill(gpu, square(0.45F * half), {255, 220, 110, alpha});
    }
}

}  // namespace

ViewPoint arcPoint(const Moment& m, const sim::Projectile& shot, float duration) {
    const bool lobbed = shot.weapon && shot.weapon->has(sim::WeaponFlag::Ballistic);
    const float top = lobbed ? std::min(55 * duration, 95.0F) : std::min(12 * duration, 18.0F);
    const float way = progressOf(shot);
    const WorldPoint ground = groundPointOf(shot);
    return m.camera.project(ground, m.ground.terrainLift(ground) + 4 * top * way * (1 - way) + 8);
}

void drawShotGlow(Gpu& gpu, const Moment& m, const sim::Projectile& shot) {
    const SDL_Color light = shot.effectStyle == Sparks   ? SDL_Color{190, 215, 255, 26}
                            : shot.effectStyle == Flames ? SDL_Color{255, 160, 70, 26}
                                                         : SDL_Color{255, 230, 160, 26};
    const ViewPoint below = m.projectGround(groundPointOf(shot));
    const float size = (8 * float(shot.weapon->look.glow) + 10) * m.camera.zoom;
    const Additive additive(gpu);
    SDL_SetRenderDrawColor(gpu.renderer(), light.r, light.g, light.b, light.a);
    for (const float half : {size, size * 2 / 3, size / 3}) {
        const Rect patch(below.x - half, below.y - half / 2, 2 * half, half);
        SDL_RenderFillRectF(gpu.renderer(), &patch);
    }
}

void drawBareShot(Gpu& gpu, const Moment& m, const sim::Projectile& shot) {
    const bool flies = hasHeight(shot);
    const float x = (flies ? shot.vx : shot.flatVX).toFloat(), z = (flies ? shot.vz : shot.flatVZ).toFloat();
    const float up = flies ? shot.vy.toFloat() : 0, speed = std::hypot(x, up, z), zoom = m.camera.zoom;
    if (speed == 0) return;
    const WorldPoint ground = groundPointOf(shot);
    const float back = -zoom / speed;
    Wake wake{flies ? shotPoint(m, shot) : m.camera.project(ground, m.ground.terrainLift(ground) + gunLift),
              x * back, up * back, z * back};

    if (shot.effectStyle == Sparks) return drawSparks(gpu, wake, std::max(shot.age, 0), flies ? 0 : 3 * zoom);
    if (shot.effectStyle == Flames) return drawFlames(gpu, wake, zoom);
    if (!flies) wake.start = arcPoint(m, shot, float(shot.life));
    const float droop = (progressOf(shot) < 0.5F ? 2.5F : -2.5F) * zoom;
    drawLines(gpu, std::array{wake.at(0), wake.at(flies ? 12 : 1.05F * speed, 0, droop)},
              {255, 235, 140, 255});
}

void drawBeamLine(Gpu& gpu, const Moment& m, const BeamFx& beam) {
    const auto lifted = [&](WorldPoint point, float lift) {
        return m.camera.project(point, m.ground.terrainLift(point) + gunLift + lift);
    };
    const ViewPoint start = lifted({beam.startX, beam.startZ}, beam.startLift);
    const ViewPoint end = lifted({beam.endX, beam.endZ}, beam.endLift);
    const float way = shareOf(beam.age, beam.life);
    const float dx = (end.x - start.x) * way, dy = (end.y - start.y) * way,
                length = std::max(std::hypot(dx, dy), 0.001F);
    const auto alpha = std::uint8_t(230 * (1 - std::max(0.0F, (way - 0.75F) * 4)));
    constexpr int mostSegments = 10;
    const int segments = beam.jagged ? int(std::clamp<float>(length / 24, 2, mostSegments)) : 1;

    const auto drawStrand = [&](Rgb colour, int strand, float spread) {
        std::array<SDL_FPoint, mostSegments + 1> points;
        for (int i = 0; i <= segments; ++i) {
            const int flicker = (int(2000 * beam.age) + 131 * strand + 7919 * i) % 11 - 5;
            const float along = float(i) / float(segments);
            const float aside = i == 0 || i == segments ? 0 : float(flicker) * spread / length;
            points[i] = {start.x + dx * along - dy * aside, start.y + dy * along + dx * aside};
        }
        drawLines(gpu, std::span(points).first(segments + 1), {colour[0], colour[1], colour[2], alpha});
    };
    const Additive additive(gpu);
    for (const int strand : {0, 1, 2}) drawStrand(beam.outerColor, strand, 3.4F);
    for (const int strand : {0, 1}) drawStrand(beam.midColor, strand, 1.8F);
    drawStrand(beam.coreColor, 0, 0.7F);
}

}  // namespace vh::client
