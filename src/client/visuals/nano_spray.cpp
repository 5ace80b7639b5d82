#include "client/visuals/nano_spray.h"

#include "client/view/moment.h"
#include "client/visuals/anim.h"
#include "client/visuals/cob_cache.h"
#include "client/visuals/features.h"

#include <algorithm>
#include <cmath>

namespace vh::client::nano {

namespace {

// The middle three elevenths.
Box coreOf(const Box& box) {
    Box core;
    for (std::size_t axis = 0; axis < 3; ++axis) {
        const float eleventh = (box.max[axis] - box.min[axis]) / 11;
        core.min[axis] = box.min[axis] + 4 * eleventh;
        core.max[axis] = box.min[axis] + 7 * eleventh;
    }
    return core;
}

std::array<float, 3> pointIn(const Box& box, FxRandom& random) {
    std::array<float, 3> point{};
    for (std::size_t axis = 0; axis < 3; ++axis)
        point[axis] = box.min[axis] +
                      (box.max[axis] - box.min[axis]) * static_cast<float>(random.next()) / FxRandom::range;
    return point;
}

}  // namespace

void Sprayer::beginStep(std::uint32_t tick, std::vector<NanoDot>& dots) {
    now = tick;
    std::erase_if(
        dots, [&](const NanoDot& dot) { return dot.spawnTick + static_cast<std::uint32_t>(dot.life) < now; });
    for (Spray& spray : sprays)
        if (!std::exchange(spray.spent, true)) burst(spray, dots);
    std::erase_if(sprays, [&](const Spray& spray) { return spray.doneTick < now; });
}

void Sprayer::call(const Box& from, const Box& to, std::vector<NanoDot>& dots) {
    if (sprays.size() > mostSprays) {
        lastDropped = sprays.front().id;
        sprays.pop_front();
    }
    burst(sprays.emplace_back(Spray{++lastId, now, false, coreOf(from), coreOf(to)}), dots);
}

void Sprayer::endStep(std::vector<NanoDot>& dots) const {
    std::erase_if(dots, [&](const NanoDot& dot) { return dot.sprayId <= lastDropped; });
}

void Sprayer::burst(Spray& spray, std::vector<NanoDot>& dots) {
    constexpr std::uint8_t dotsABurst = 5;
    constexpr float unitsATick = 4;
    for (std::uint8_t index = 0; index < dotsABurst; ++index) {
        const std::array<float, 3> start = pointIn(spray.from, nanoRand);
        const std::array<float, 3> end = pointIn(spray.to, nanoRand);
        const float x = end[0] - start[0], y = end[1] - start[1], z = end[2] - start[2];
        const std::int32_t life = toInt32(std::sqrt(x * x + y * y + z * z) / unitsATick);
        if (life == 0) continue;
        const auto ticks = static_cast<float>(life);
        dots.push_back({start, {x / ticks, y / ticks, z / ticks}, now, spray.id, life, index});
        spray.doneTick = std::max(spray.doneTick, now + static_cast<std::uint32_t>(life));
    }
}

}  // namespace vh::client::nano

namespace vh::client {

namespace {

constexpr std::uint32_t mostTicks = 4, mostEmissions = 8;  // That one step makes up for.

nano::Box footprintBox(WorldPoint middle, std::int32_t cellsX, std::int32_t cellsZ, float bottom,
                       float height) {
    const auto halfX = static_cast<float>(8 * cellsX), halfZ = static_cast<float>(8 * cellsZ);
    return {{middle.x - halfX, bottom, middle.z - halfZ},
            {middle.x + halfX, bottom + height, middle.z + halfZ}};
}

std::optional<nano::Box> nanoUnitBox(const UnitR* unit) {
    if (!unit) return std::nullopt;
    return footprintBox(unit->point(), unit->type->footprintX, unit->type->footprintZ,
                        pointOf(*unit)[1].toFloat(), sim::Fixed::fromRaw(unit->type->modelTop).toFloat());
}

std::optional<nano::Box> nanoFeatureBox(const Ground& ground, const FeatureInst* feature) {
    if (!feature || !feature->drawn) return std::nullopt;
    const WorldPoint corner{feature->x - static_cast<float>(8 * feature->footprintX),
                            feature->z - static_cast<float>(8 * feature->footprintZ)};
    return footprintBox(feature->point(), feature->footprintX, feature->footprintZ,
                        ground.heightAbove(corner), feature->height);
}

// A factory sprays only while its product visibly grows.
bool productGrew(const UnitR& factory, const UnitR& product, NanoWatch& watch) {
    const float mark = 1e6F * factory.workSeconds + product.health;
    const bool sameProduct = std::exchange(watch.target, product.id) == product.id;
    return std::exchange(watch.targetMark, mark) < mark && sameProduct;
}

std::uint32_t newEmissions(const UnitR& unit, NanoWatch& watch) {
    const auto now = static_cast<std::uint32_t>(unit.emitCount);
    const std::uint32_t count = now - std::exchange(watch.emissions, now);
    return std::exchange(watch.emissionsKnown, true) ? std::min(count, mostEmissions) : 0;
}

}  // namespace

NanoSpray::Job NanoSpray::jobOf(const Moment& m, const Features& features, const UnitR& unit, Anim& anim,
                                std::uint32_t ticks) {
    const auto unitBox = [&](std::int32_t id) { return nanoUnitBox(m.frame.unit(id)); };
    const auto featureBox = [&](std::int32_t id) {
        return nanoFeatureBox(m.ground, features.featureBySimId(id));
    };
    const std::uint32_t emissions = newEmissions(unit, anim.nano);
    if (unit.buildTarget != 0) {
        const UnitR* const product = m.frame.unit(unit.buildTarget);
        return product && productGrew(unit, *product, anim.nano) ? Job{nanoUnitBox(product), ticks} : Job{};
    }
    if (unit.nanoTarget != 0)
        return {unit.nanoTarget > 0 ? featureBox(unit.nanoTarget) : unitBox(-unit.nanoTarget), ticks};
    if (emissions == 0) return {};
    if (unit.orderUnit != 0) return {.target = unitBox(unit.orderUnit), .sprays = emissions, .inwards = true};
    if (unit.reclaimTarget == 0)
        return {unitBox(unit.helpTarget != 0 ? unit.helpTarget : unit.repairTarget), emissions};
    return {.target = unit.reclaimTarget > 0 ? featureBox(unit.reclaimTarget) : unitBox(-unit.reclaimTarget),
            .sprays = 2 * emissions,
            .inwards = true};
}

bool NanoSpray::isBeingMended(const UnitR& unit) {
    const auto [seen, first] = carriedHealth.try_emplace(unit.id, unit.health);
    return std::exchange(seen->second, unit.health) < unit.health;
}

void NanoSpray::spray(const UnitR& unit, Anim& anim, const Job& job, std::vector<NanoDot>& dots) {
    if (!job.target) return;
    const auto answer = anim.vm.call("QueryNanoPiece", {0});
    const sim::Point3 point = piecePoint(unit, anim, answer ? answer->front() : 0);
    const std::array nozzle{point[0].toFloat(), point[1].toFloat(), point[2].toFloat()};
    const nano::Box own{nozzle, nozzle};
    for (std::uint32_t i = 0; i < job.sprays; ++i)
        sprayer.call(job.inwards ? *job.target : own, job.inwards ? own : *job.target, dots);
}

void NanoSpray::nanoStep(const Moment& m, const Features& features, std::span<Anim* const> anims,
                         std::vector<NanoDot>& dots) {
    const std::uint32_t tick = m.frame.tick, before = std::exchange(lastNanoTick, tick);
    if (tick < before) {
        sprayer = {};
        dots.clear();
    }
    if (tick <= before || before == 0) return;

    const std::uint32_t ticks = std::min(tick - before, mostTicks);
    const auto sprayFrom = [&](const UnitR& unit, const auto& jobFor) {
        const auto found = std::ranges::lower_bound(anims, unit.id, {}, &Anim::id);
        if (found != anims.end() && (*found)->id == unit.id) spray(unit, **found, jobFor(**found), dots);
    };
    sprayer.beginStep(tick, dots);
    for (const UnitR* unit : m.frame.liveUnits) {
        if (!unit->alive()) continue;
        if (unit->type->builder && !unit->underConstruction)
            sprayFrom(*unit, [&](Anim& anim) { return jobOf(m, features, *unit, anim, ticks); });
        if (unit->carrierId == 0 || unit->stowed() || !isBeingMended(*unit)) continue;
        if (const UnitR* const pad = m.frame.unit(unit->carrierId); pad && pad->alive())
            sprayFrom(*pad, [&](Anim&) { return Job{nanoUnitBox(unit), ticks}; });
    }
    sprayer.endStep(dots);
    std::erase_if(carriedHealth, [&](const auto& seen) {
        const UnitR* const unit = m.frame.unit(seen.first);
        return !unit || unit->carrierPiece < 0;
    });
}

}  // namespace vh::client
