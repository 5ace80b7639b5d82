#include "sim/units/piece_points.h"

#include "platform/alloc_count.h"
#include "sim/core/rotation.h"
#include "sim/types/unit_type.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>

namespace vh::sim {
namespace {

std::array<Bam, 3> attitudeOf(const Unit& unit) {
    return {static_cast<Bam>(unit.heading + 0x8000), static_cast<Bam>(unit.motion.pitch),
            static_cast<Bam>(unit.motion.roll)};
}

std::array<std::int32_t, 3> offsetOf(const Unit& unit, const UnitScript& script, std::int32_t piece) {
    platform::AllocCount::endIfRefused();  // A mod's model can have millions of pieces to look through.
    const auto [heading, pitch, roll] = attitudeOf(unit);
    return retailPieceOrigin(unit.type->modelPieces, script.machine.pieces(), piece, heading, pitch, roll);
}

std::uint16_t chainOf(std::span<const RetailModelPiece> model, std::int32_t piece) {
    std::uint16_t chain = PieceOffsets::bitOf(static_cast<std::uint32_t>(piece));
    const auto own = std::ranges::find(model, piece, &RetailModelPiece::script);
    for (std::int32_t i = own == model.end() ? -1 : own->parent; i >= 0;) {
        const RetailModelPiece& link = model[static_cast<std::size_t>(i)];
        if (link.script >= 0) chain |= PieceOffsets::bitOf(static_cast<std::uint32_t>(link.script));
        i = link.parent;
    }
    return chain;
}

std::array<std::int32_t, 3> rememberedOffset(const Unit& unit, const UnitScript& script, std::int32_t piece) {
    PieceOffsets& known = script.offsets;
    const std::uint16_t moved = std::exchange(script.movedPieces, 0);
    const bool turned = std::exchange(known.attitude, attitudeOf(unit)) != attitudeOf(unit);
    PieceOffsets::Entry* own = nullptr;
    for (PieceOffsets::Entry& entry : known.entries) {
        if (turned || (entry.chain & moved) != 0) entry.chain = 0;
        if (!own && entry.piece == piece) own = &entry;
    }
    if (own && own->chain != 0) return own->offset;
    if (!own) {
        own = &known.entries[known.oldest];
        known.oldest = static_cast<std::uint8_t>((known.oldest + 1U) % known.entries.size());
    }
    *own = {offsetOf(unit, script, piece), static_cast<std::uint16_t>(piece),
            chainOf(unit.type->modelPieces, piece)};
    return own->offset;
}

Point3 weaponPoint(const World& world, std::int32_t id, WeaponCall call, int slot) {
    const Unit* unit = world.unit(id);
    if (!unit || !unit->type) return {};
    return unitPiecePoint(world, *unit,
                          queryUnitScript(world, *unit, weaponFunction(call, *unit->type, slot)));
}

}  // namespace

Point3 muzzlePoint(const World& world, std::int32_t id, int slot) {
    return weaponPoint(world, id, WeaponCall::Query, slot);
}

Point3 aimFromPoint(const World& world, std::int32_t id, int slot) {
    return weaponPoint(world, id, WeaponCall::AimFrom, slot);
}

Point3 sweetSpot(const World& world, std::int32_t id) {
    const Unit* unit = world.unit(id);
    if (!unit || !unit->type) return {};
    return unitPiecePoint(world, *unit, queryUnitScript(world, *unit, "SweetSpot"));
}

Point3 unitPiecePoint(const World& world, const Unit& unit, std::int32_t piece) {
    Point3 point = placeOf(unit);
    const UnitScript& script = scriptOf(world, unit);
    if (!script || piece < 0 || static_cast<std::size_t>(piece) >= script.machine.pieces().size())
        return point;
    // Between ticks several threads may ask at once, and must leave no trace.
    const auto offset =
        world.runtime.ticking ? rememberedOffset(unit, script, piece) : offsetOf(unit, script, piece);
    for (std::size_t axis = 0; axis < 3; ++axis) point[axis] += Fixed::fromRaw(offset[axis]);
    return point;
}

void addChain(ScriptEmission& emission, std::span<const RetailModelPiece> model,
              std::span<const cob::RetailPiece> pieces) {
    const auto at = std::ranges::find(model, emission.piece, &RetailModelPiece::script);
    if (at == model.end()) return;
    for (std::size_t axis = 0; axis < 3; ++axis) {
        emission.from[axis] = Fixed::fromRaw(at->firstVertices[0][axis]);
        emission.to[axis] = Fixed::fromRaw(at->firstVertices[1][axis]);
    }
    for (std::int32_t i = static_cast<std::int32_t>(at - model.begin()); i >= 0;) {
        const RetailModelPiece& link = model[static_cast<std::size_t>(i)];
        const auto number = static_cast<std::size_t>(link.script);
        const bool moves = link.script >= 0 && number < pieces.size();
        emission.chain.push_back({link.offset,
                                  moves ? pieces[number].position : std::array<std::int32_t, 3>{},
                                  moves ? pieces[number].angle : std::array<std::int32_t, 3>{}});
        i = link.parent;
    }
    std::reverse(emission.chain.begin(), emission.chain.end());
}

// Has to give the place where the piece is drawn, so it turns and moves in the order of the drawing.
std::array<std::int32_t, 3> retailPieceOrigin(std::span<const RetailModelPiece> model,
                                              std::span<const cob::RetailPiece> script, std::int32_t piece,
                                              Bam heading, Bam pitch, Bam roll) {
    const auto own =
        std::find_if(model.begin(), model.end(), [&](const auto& m) { return m.script == piece; });
    if (piece < 0 || own == model.end()) return {};
    const auto stateOf = [&](const RetailModelPiece& link) -> const cob::RetailPiece* {
        const auto number = static_cast<std::size_t>(link.script);
        return link.script >= 0 && number < script.size() ? &script[number] : nullptr;
    };
    const auto originOf = [&](const RetailModelPiece& link) {
        auto origin = link.offset;
        if (const cob::RetailPiece* state = stateOf(link)) {
            origin[0] = saturate32(std::int64_t{origin[0]} - state->position[0]);
            origin[1] = saturate32(std::int64_t{origin[1]} + state->position[1]);
            origin[2] = saturate32(std::int64_t{origin[2]} - state->position[2]);
        }
        return origin;
    };

    auto [x, y, z] = originOf(*own);
    for (std::int32_t i = own->parent; i >= 0; i = model[static_cast<std::size_t>(i)].parent) {
        const RetailModelPiece& link = model[static_cast<std::size_t>(i)];
        if (const cob::RetailPiece* state = stateOf(link)) {
            retailRotatePair(x, y, static_cast<Bam>(-state->angle[2]));
            retailRotatePair(y, z, static_cast<Bam>(-state->angle[0]));
            retailRotatePair(x, z, static_cast<Bam>(state->angle[1]));
        }
        const auto origin = originOf(link);
        x = saturate32(std::int64_t{x} + origin[0]);
        y = saturate32(std::int64_t{y} + origin[1]);
        z = saturate32(std::int64_t{z} + origin[2]);
    }
    retailRotatePair(x, y, static_cast<Bam>(-roll));
    retailRotatePair(y, z, static_cast<Bam>(-pitch));
    retailRotatePair(x, z, heading);
    return {saturate32(-std::int64_t{x}), y, z};
}

}  // namespace vh::sim
