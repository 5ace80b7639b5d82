#include "client/scene/effect_list.h"

#include "client/bodies/draw_list.h"
#include "client/scene/shot_facts.h"
#include "client/scene/unit_place.h"
#include "client/visuals/effects.h"

#include <limits>
#include <numbers>

namespace vh::client {
namespace {

// An effect is painted after what stands up to a cell south of it, so that it covers the unit it belongs to.
constexpr float depthBias = 16;
// How far a picture reaches from its point at most, in world units and with the lift of the terrain.
constexpr float shotReach = 256, spriteReach = 640;

WorldPoint groundOf(const sim::Point3& point) {
    return {float(point[0].floorInt()), float(point[2].floorInt())};
}

class Collector {
  public:
    Collector(const Moment& moment, const UnitVisuals& units, EffectList& effects,
              std::vector<PaintItem>& items)
        : m(moment), visuals(units), list(effects), paint(items), view(viewRect(m)) {}

    void add(const BeamFx& beam) {
        const WorldPoint start{beam.startX, beam.startZ}, head = headOf(beam);
        if (beam.age >= beam.life || m.fogCellR({beam.endX, beam.endZ}) != fog_cell::inSight) return;
        const bool isLine = beam.model.empty() && beam.effect.empty();
        if (mayShow(start, head, spriteReach)) place(&beam, isLine && start.z > head.z ? start : head);
    }

    // A line is sorted by its southern end.
    void add(const sim::Projectile& shot) {
        const WorldPoint ground = groundPointOf(shot),
                         drawn = hasHeight(shot) ? pictureOf(positionOf(shot)) : ground;
        const bool isLine = isLineShot(shot);
        if (isInSight(m, shot) && mayShow(drawn, isLine ? pictureOf(launchOf(shot)) : ground, shotReach))
            place(&shot, isLine && shot.z < shot.launchZ ? groundOf(launchOf(shot)) : ground);
    }

    // All spray lies over its layer, where it makes one batch.
    void add(const NanoDot& dot) {
        const auto [x, height, z] = dot.at(m.frame.tick);
        const WorldPoint drawn{x, z - height * heightRise};
        if (view.inset(-8).touches(m.camera.project(drawn)) &&
            m.projectedFogCellR(drawn) == fog_cell::inSight)
            paintAt(&dot, std::numeric_limits<float>::max(), paint_layer::ground);
    }

    void add(const RingFx& ring) {
        if (ring.age < ring.start || !ring.anim || m.fogCellR({ring.x, ring.z}) != fog_cell::inSight) return;
        const float radius = ring.radius * shareOf(ring.age - ring.start, ring.duration);
        for (int i = 0; i < ring.count; ++i) {
            const float angle = 2 * std::numbers::pi_v<float> * float(i) / float(ring.count);
            const WorldPoint point{ring.x + std::cos(angle) * radius, ring.z + std::sin(angle) * radius};
            if (mayShow(point, point, spriteReach)) place(RingSprite{&ring, point}, point);
        }
    }

    // Debris, flashes and explosions are shown also where nothing is in sight; the fog is drawn over them.
    void add(const DetachedPiece& piece) {
        if (mayShow(pictureOf(piece.pos), groundOf(piece.pos), shotReach)) place(&piece, groundOf(piece.pos));
    }

    void add(const LightFlash& flash) {
        const WorldPoint drawn = pictureOf(flash.point);
        if (m.frame.tick - flash.startTick <= flash.lifeTicks() && mayShow(drawn, drawn, shotReach))
            place(&flash, groundOf(flash.point));
    }

    void add(const EffectRun& run) {
        const WorldPoint ground = run.point ? groundOf(*run.point) : WorldPoint{run.x, run.z};
        const WorldPoint drawn = run.point ? pictureOf(*run.point) : WorldPoint{run.x, run.z - run.lift};
        if (run.anim && run.age >= run.delay && mayShow(drawn, drawn, spriteReach)) place(&run, ground);
    }

    // Foam and smoke never sink behind the unit that makes them.
    template <class Particle>
    void add(const std::pair<const std::int32_t, std::vector<Particle>>& ofOneUnit) {
        const UnitR* const owner = m.frame.unit(ofOneUnit.first);
        if (owner && owner->stowed()) return;
        for (const Particle& particle : ofOneUnit.second) {
            if (!view.touches(m.camera.project(pictureOf(particle.pos)))) continue;
            const WorldPoint ground = groundOf(particle.pos);
            place(&particle, {ground.x, owner ? std::max(owner->z, ground.z) : ground.z}, layerOf(owner));
        }
    }

    void add(const Anim* anim) {
        const UnitR* const unit = m.frame.unit(anim->id);
        if (unit && !unit->stowed() && m.viewer.sees(*unit) &&
            mayShow(unit->point(), unit->point(), spriteReach))
            place(anim, unit->point(), layerOf(unit));
    }

  private:
    std::int32_t layerOf(const UnitR* owner) const {
        return owner && isAirborne(visuals, *owner) ? paint_layer::air : paint_layer::ground;
    }

    // Whether anything within `reach` of the box between two points of the picture is in the view.
    bool mayShow(WorldPoint one, WorldPoint other, float reach) const {
        const ViewPoint a = m.camera.project(one), b = m.camera.project(other);
        const Rect wide = view.inset(-reach * m.camera.zoom);
        return std::max(a.x, b.x) >= wide.x && std::min(a.x, b.x) <= wide.right() &&
               std::max(a.y, b.y) >= wide.y && std::min(a.y, b.y) <= wide.bottom();
    }

    // What stands south of the view may be high enough to show, so the margin is wider there.
    void place(FxItem item, WorldPoint anchor, std::int32_t layer = paint_layer::ground) {
        const float margin = 512 * m.camera.zoom;
        Rect nearView = view.inset(-margin - 256);
        nearView.h += margin;
        if (nearView.touches(m.camera.project(anchor))) return paintAt(item, anchor.z + depthBias, layer);
        list.late.push_back(std::uint32_t(list.items.size()));
        list.items.push_back(item);
    }

    void paintAt(FxItem item, float depth, std::int32_t layer) {
        paint.push_back({.depth = depth, .layer = layer, .effect = std::int32_t(list.items.size())});
        list.items.push_back(item);
    }

    const Moment& m;
    const UnitVisuals& visuals;
    EffectList& list;
    std::vector<PaintItem>& paint;
    const Rect view;
};

}  // namespace

void collectWorldFx(const Moment& m, const Effects& effects, const UnitVisuals& visuals, EffectList& list,
                    std::vector<PaintItem>& paint) {
    list.items.clear();
    list.late.clear();
    if (m.camera.farZoom) return;
    Collector collector(m, visuals, list, paint);
    const auto addAll = [&](const auto& records) {
        for (const auto& record : records) collector.add(record);
    };
    addAll(effects.beams);
    addAll(m.frame.projectiles);
    addAll(effects.nanoDots);
    addAll(effects.rings);
    addAll(effects.detachedPieces);
    addAll(effects.lightFlashes);
    addAll(effects.effectRuns);
    addAll(effects.pointParticles);
    addAll(effects.unitSmoke);
    addAll(visuals.withPieceEffects());
}

}  // namespace vh::client
