#include "client/visuals/wakes.h"

#include "client/art/pose.h"
#include "client/view/ground.h"
#include "client/visuals/script_host.h"

#include <cmath>

namespace vh::client {

namespace {

using sim::Fixed;

constexpr std::size_t mostSpecks = 100;

// From the space of the emitting piece to the directions of the map, with z still pointing north.
Xform transformOf(const sim::ScriptEmission& emission) {
    Xform xform = turnedBy(modelBodyTransform(emission.pitch, emission.roll),
                           static_cast<float>(-emission.heading * radiansPerBam));
    for (const sim::ScriptEmission::Link& link : emission.chain) {
        const cob::PieceState state = cob::drawnState({.position = link.move, .angle = link.turn});
        const auto offset = [&](std::size_t axis) { return Fixed::fromRaw(link.offset[axis]).toFloat(); };
        xform = scriptTransform(xform, {offset(0), offset(1), offset(2)}, &state);
    }
    return xform;
}

sim::Point3 inWorld(const Xform& xform, const sim::Point3& origin, const sim::Point3& vertex) {
    const ModelPoint way = xform({vertex[0].toFloat(), vertex[1].toFloat(), vertex[2].toFloat()});
    return movedBy(origin, {Fixed::fromFloat(way.x), Fixed::fromFloat(way.y), Fixed::fromFloat(-way.z)});
}

// Half a map unit a tick.
sim::Point3 velocityBetween(const sim::Point3& from, const sim::Point3& to) {
    const auto way = [&](std::size_t axis) { return to[axis].toFloat() - from[axis].toFloat(); };
    const float length = std::hypot(way(0), way(1), way(2));
    if (length == 0) return {};
    const auto part = [&](std::size_t axis) { return Fixed::fromFloat(way(axis) / (2 * length)); };
    return {part(0), part(1), part(2)};
}

void step(RetailPointParticle& speck, const Ground& ground) {
    speck.pos = movedBy(speck.pos, speck.vel);
    if (exactGroundHeight(ground, speck.pos[0], speck.pos[2]) >= ground.seaLevel()) {
        speck.stage = RetailPointParticle::stages;
    } else if (--speck.countdown == 0) {
        speck.countdown = speck.period;
        ++speck.stage;
    }
}

}  // namespace

void emitPoint(Effects& effects, const sim::ScriptEmission& emission) {
    if (emission.chain.empty()) return;
    std::vector<RetailPointParticle>& specks = effects.pointParticles[emission.unit];
    if (specks.size() >= mostSpecks) return;

    const Xform xform = transformOf(emission);
    sim::Point3 start = inWorld(xform, emission.pos, emission.from),
                end = inWorld(xform, emission.pos, emission.to);
    const bool reversed = emission.type > 3, brief = emission.type % 2 != 0;
    if (reversed) std::swap(start, end);
    const auto scatter = [&] { return Fixed::fromInt(effects.fxRand.below(7) - 3); };
    const std::int32_t period = brief ? 8 : 16;
    specks.push_back({.pos = movedBy(start, {scatter(), scatter(), scatter()}),
                      .vel = velocityBetween(start, end),
                      .period = period,
                      .countdown = period});
}

void stepWakes(Effects& effects, const Ground& ground) {
    for (auto& [unit, specks] : effects.pointParticles) {
        for (RetailPointParticle& speck : specks) step(speck, ground);
        std::erase_if(specks, [](const RetailPointParticle& speck) { return speck.stage >= speck.stages; });
    }
    std::erase_if(effects.pointParticles, [](const auto& entry) { return entry.second.empty(); });
}

}  // namespace vh::client
