#include "client/visuals/script_host.h"

#include "client/art/game_art.h"
#include "client/sound/game_sound.h"
#include "client/view/moment.h"
#include "client/visuals/anim.h"
#include "client/visuals/cob_cache.h"
#include "client/visuals/debris.h"
#include "client/visuals/smoke.h"
#include "client/visuals/wakes.h"
#include "sim/planes/terrain_height.h"
#include "sim/units/piece_points.h"
#include "sim/units/unit_scripts.h"

namespace vh::client {

namespace {

// A script sets one of these values to say that its death is over.
constexpr std::int32_t finishedDying = 26, vanished = 31;

// Answers a script's questions about all but its own unit's state.
struct Surroundings {
    const Moment& m;
    const UnitR& self;
    const Anim& anim;
    sim::Point3 found{};

    const UnitR* living(std::int32_t id) const {
        const UnitR* const other = m.frame.unit(id);
        return other && other->alive() ? other : nullptr;
    }
    sim::Point3 piece(std::int32_t index) const { return piecePoint(self, anim, index); }
    const sim::Point3* unit(std::int32_t id) {
        return living(id) ? &(found = pointOf(*living(id))) : nullptr;
    }
    std::int32_t modelTop(std::int32_t id) const { return living(id) ? living(id)->type->modelTop : 0; }
    std::int32_t groundHeight(sim::Fixed x, sim::Fixed z) const { return exactGroundHeight(m.ground, x, z); }
};

struct PieceEffectChoice {
    PieceEffect Anim::*slot = nullptr;
    const char* name = nullptr;
};

// Emissions that the simulation reports itself, as smoke, are none of these.
PieceEffectChoice pieceEffectOf(std::int32_t type) {
    constexpr std::int32_t atPoint = 0x100;
    const std::int32_t kind = type & 0xFF;
    if (type >= emission_type::whiteSmoke && type <= emission_type::steam) return {};
    if (!(type & atPoint))
        return kind <= 1 ? PieceEffectChoice{&Anim::flame, "flames:flame large"} : PieceEffectChoice{};
    switch (kind) {
        case 1:
        case 2:
            return {&Anim::smoke, "smoke:smoke01"};
        case 4:
            return {&Anim::flame, "flames:flame small"};
        case 5:
            return {&Anim::flame, "flames:flame medium"};
        case 6:
            return {&Anim::flame, "flames:flame large"};
        default:
            return {};
    }
}

void placeAt(sim::ScriptEmission& wake, const UnitR& unit) {
    wake.unit = unit.id;
    wake.owner = unit.owner;
    wake.pos = pointOf(unit);
    wake.heading = unit.headingBam;
    wake.pitch = static_cast<sim::Bam>(unit.pitch);
    wake.roll = static_cast<sim::Bam>(unit.roll);
}

}  // namespace

std::int32_t exactGroundHeight(const Ground& ground, sim::Fixed x, sim::Fixed z) {
    return sim::retailTerrainHeight(x, z, ground.width(), ground.height(), [&](int column, int row) {
        return ground.heights()[row * ground.width() + column];
    });
}

void ScriptHost::attach(Anim& anim) {
    anim.vm.getHook = [this, &anim](std::int32_t value, auto arguments) {
        return get(anim, value, arguments);
    };
    anim.vm.setHook = [&anim](std::int32_t value, std::int32_t) {
        if (value == finishedDying || value == vanished) anim.halted = true;
    };
    anim.vm.sfxHook = [this, &anim](std::uint32_t piece, std::int32_t type) {
        queueSfx(anim, static_cast<std::int32_t>(piece), type);
    };
    anim.vm.soundHook = [this, &anim](std::int32_t index, std::int32_t flags) {
        // The simulation's copy of the script reports the sounds of a death.
        if (anim.dead) return;
        anim.output.sounds.push_back({index, flags});
        outputPending = true;
    };
    anim.vm.explodeHook = [this, &anim](std::uint32_t piece, std::int32_t flags) {
        return explode(anim, static_cast<std::int32_t>(piece), flags);
    };
}

std::int32_t ScriptHost::get(const Anim& anim, std::int32_t value,
                             std::span<const std::int32_t> arguments) const {
    const UnitR* const unit = moment->frame.unit(anim.id);
    if (!unit) return 0;
    std::array<std::int32_t, 4> words{};
    std::ranges::copy(arguments, words.begin());
    return sim::retailScriptGet(unit->script, value, words, Surroundings{*moment, *unit, anim});
}

void ScriptHost::queueSfx(Anim& anim, std::int32_t piece, std::int32_t type) {
    if (isWake(type)) {
        // Those of flyers come from the simulation.
        const tdo::Object* const object = anim.script->objects[piece];
        if (anim.canFly || !object || object->rawVertices.size() < 2) return;
        sim::ScriptEmission& wake = anim.output.wakes.emplace_back();
        wake.piece = piece;
        wake.type = type;
        sim::addChain(wake, anim.script->modelPieces, anim.vm.retailPieces());
    } else {
        if (!pieceEffectOf(type).name) return;
        anim.output.sfx.push_back({piece, type});
    }
    outputPending = true;
}

bool ScriptHost::explode(const Anim& anim, std::int32_t piece, std::int32_t flags) {
    const UnitR* const unit = moment->frame.unit(anim.id);
    return unit && moment->viewer.sees(*unit) &&
           explodePiece({*moment, art, effects}, *unit, anim, piece, flags);
}

void ScriptHost::emitSfx(Anim& anim, std::int32_t piece, std::int32_t type) {
    const auto [slot, name] = pieceEffectOf(type);
    if (const EffectAnim* const pictures = art.effectFor(name))
        anim.*slot = {.anim = pictures, .piece = piece};
}

void ScriptHost::deliver(Anim& anim, std::span<const std::int32_t> selection) {
    ScriptOutput& output = anim.output;
    if (const UnitR* const unit = moment->frame.unit(anim.id)) {
        if (moment->viewer.sees(*unit)) {
            for (sim::ScriptEmission& wake : output.wakes) {
                placeAt(wake, *unit);
                emitPoint(effects, wake);
            }
            for (const auto [piece, type] : output.sfx) emitSfx(anim, piece, type);
        }
        for (const auto [index, flags] : output.sounds) {
            const sim::ScriptSound request{
                moment->frame.tick, unit->id, unit->owner, pointOf(*unit),
                unit->type,         index,    flags,       unit->cloaked || unit->stowed()};
            sound.playUnitSound(*moment, selection, {request, anim.script->file->soundName(index)});
        }
    }
    output.wakes.clear();
    output.sfx.clear();
    output.sounds.clear();
}

}  // namespace vh::client
