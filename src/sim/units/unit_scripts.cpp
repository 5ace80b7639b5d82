/*
 * Runs the script of each unit and carries word between it and the simulation. Events enter
 * through startThread, which starts a thread in the unit's own machine and runs it up to its first
 * wait; tickUnitScript carries on from there. Meanwhile ScriptHost answers what the script reads
 * and applies what it sets to the unit and the world. Questions such as which piece is a muzzle
 * run on a copy, so that they leave the unit unchanged. startUnitScript has to come first, since
 * without a script the calls do nothing or give a default answer.
 */
#include "sim/units/unit_scripts.h"

#include "data/scripts/interpreter.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/cargo.h"
#include "sim/units/piece_points.h"
#include "sim/units/slots.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace vh::sim {
namespace {

// Of a tick, for those who watch. Ten thousand units at war ask for one thousand; a script that does so in a
// loop could fill the memory.
constexpr std::size_t mostEffects = 1 << 14;

// Answers for the world around the unit whose script asks.
struct Surroundings {
    const World& world;
    const Unit& self;
    // unit() returns a pointer to this, so its answer holds only until the next call and no longer
    // than this object. retailScriptGet reads it at once.
    Point3 found{};

    Point3 piece(std::int32_t number) { return unitPiecePoint(world, self, number); }
    const Point3* unit(std::int32_t id) {
        const Unit* other = living(id);
        if (!other) return nullptr;
        found = placeOf(*other);
        return &found;
    }
    std::int32_t modelTop(std::int32_t id) {
        const Unit* other = living(id);
        return other ? other->type->modelTop : 0;
    }
    std::int32_t groundHeight(Fixed x, Fixed z) {
        // A world without a height map counts as flat at 0, not as off the map.
        return world.terrain.heights.empty() ? 0 : groundHeightAt(world.terrain, x, z);
    }

  private:
    // Requires a type as well as life, so that callers may read the type without a test of their
    // own.
    const Unit* living(std::int32_t id) const {
        const Unit* other = world.unit(id);
        return other && other->type && other->alive() ? other : nullptr;
    }
};

void endThreads(UnitScript& script) {
    for (int slot = 0; slot < cob::threadSlots; ++slot) script.machine.finish(slot);
}

class ScriptHost : public cob::QuietHost {
  public:
    ScriptHost(World& at, Unit& self) : world(at), unit(self), script(scriptOf(at, self)) {}

    std::uint32_t& work() { return world.runtime.scriptWork; }
    std::int32_t random(std::int32_t n) { return world.gameRand(n); }
    // The words are gathered anew for each GET, so a script reads back what it has SET a moment
    // before.
    std::int32_t get(std::int32_t value, const std::array<std::int32_t, 4>& arguments) {
        return retailScriptGet(scriptGetWords(world, unit.id), value, arguments, Surroundings{world, unit});
    }

    void set(std::int32_t value, std::int32_t to) {
        const bool on = to != 0;
        switch (value) {
            case script_value::Activation:
                return switchScriptEdge(world, unit, on);
            case script_value::InBuildStance:
                // Only the step from false to true counts. The exchange stores the new state in
                // any case, so a second SET of 1 raises no event.
                return reportReady(!std::exchange(script.inBuildStance, on) && on);
            case script_value::Busy:
                // Here the step is the other way: a script that sets Busy to 1 and later to 0
                // reports ready at the 0.
                return reportReady(std::exchange(script.busy, on) && !on);
            case script_value::YardOpen:
                return setYard(on);
            case script_value::BuggerOff:
                script.buggerOff = on;
                return;
            case script_value::Armored:
                script.armored = on;
                return;
            case script_value::FinishedDying:
            case script_value::Vanished:
                // A living unit's script cannot end its own threads this way; the request is
                // ignored until startDeathScript has set dead.
                if (script.dead) endThreads(script);  // it has died enough
                return;
            default:
                return;
        }
    }

    void effect(cob::Opcode op, std::uint32_t piece, std::int32_t kind) {
        constexpr std::int32_t firstWake = 2, lastWake = 5, atPoint = 0x100;
        const bool wake = kind >= firstWake && kind <= lastWake;
        // Kinds 2 to 5 are wakes and pass as they are; others need the bit 0x100. Kind 0x101
        // passes, kind 1 is dropped, and so are opcodes other than EmitSfx.
        if (op != cob::Opcode::EmitSfx || (!wake && (kind & atPoint) == 0)) return;
        if (world.output.scriptEmissions.size() >= mostEffects) return;
        ScriptEmission& emission = world.output.scriptEmissions.emplace_back();
        const auto number = static_cast<std::int32_t>(piece);
        emission.tick = world.clock.tick;
        emission.unit = unit.id;
        emission.owner = unit.owner;
        emission.piece = number;
        emission.type = kind;
        // A wake gets the place of the unit, because addChain below supplies the pieces from which
        // its own place follows. Other effects get the finished point of their piece.
        emission.pos = wake ? placeOf(unit) : unitPiecePoint(world, unit, number);
        emission.heading = static_cast<Bam>(unit.heading);
        emission.pitch = static_cast<Bam>(unit.motion.pitch);
        emission.roll = static_cast<Bam>(unit.motion.roll);
        if (wake) addChain(emission, unit.type->modelPieces, script.machine.pieces());
    }

    // Living units make their sounds on the client, whose own copy of the script runs all the time.
    void playSound(std::int32_t sound, std::int32_t flags) {
        if (!script.dead || world.output.scriptSounds.size() >= mostEffects) return;
        world.output.scriptSounds.push_back({.tick = world.clock.tick,
                                             .unit = unit.id,
                                             .owner = unit.owner,
                                             .pos = placeOf(unit),
                                             .type = unit.type,
                                             .sound = sound,
                                             .flags = flags});
    }

    void attach(std::int32_t cargo, std::int32_t piece) { scriptAttach(world, unit, cargo, piece); }
    void drop(std::int32_t cargo) { scriptDrop(world, unit, cargo); }

    void changed(std::uint32_t piece) { script.movedPieces |= PieceOffsets::bitOf(piece); }

    // Holds until lowerGun clears the flags of the slot, so a gun that lost its target has to aim
    // anew.
    void aimed(int slot) { unit.weapons.aimFlags[static_cast<std::size_t>(slot)] |= aim_flag::aimed; }

  private:
    // Work and pick-ups wait for the script to say that it has got into position.
    void reportReady(bool ready) {
        if (ready) unit.pendingEvents |= mission_event::scriptReady;
    }

    // A door does not shut on somebody. Scripts ask again until it has.
    void setYard(bool open) {
        // Opening is not refused. When closing is, yardOpen stays true, and the script learns this
        // when it reads YardOpen.
        if (script.yardOpen == open || (!open && isDoorTaken())) return;
        script.yardOpen = open;
        yardChanged(world, unit);
    }

    // A door is a cell whose letter stands differently in an open and a closed yard. Bodies on
    // other cells do not matter, and the unit itself is left out by its id.
    bool isDoorTaken() const {
        const CellRect site = footprintOf(unit);
        const SearchBodyRect others(world, site, unit.id);
        return !everyYardCell(*unit.type, site, [&](char letter, Cell cell) {
            const bool isDoor = yardStands(letter, false) != yardStands(letter, true);
            return !isDoor || !others.at(cell);
        });
    }

    World& world;
    Unit& unit;
    UnitScript& script;
};

using Vm = cob::RetailVm<ScriptHost>;

// Runs `function` on a copy of the unit's script. One copy for each thread, because a copy keeps the memory
// of the last one when they are of a size.
bool askCopy(const UnitScript& script, int function, std::array<std::int32_t, 4>& answer) {
    thread_local cob::RetailScriptState copy;
    copy = script.machine;
    // This host knows neither world nor unit, so whatever the function sets or emits while it is
    // asked does not reach them.
    cob::QuietHost nobody;
    return cob::RetailVm(*script.file, copy, nobody).query(function, answer);
}

// Starts a thread of this kind and lets it run until it first waits.
void startThread(World& world, Unit& unit, std::string_view function,
                 const std::array<std::int32_t, 4>& arguments, std::uint16_t kind) {
    UnitScript& script = scriptOf(world, unit);
    if (!script) return;
    const int started = script.machine.start(*script.file, script.file->scriptIndex(function), arguments);
    if (started < 0) return;
    // Set before the thread runs, because it may finish within runThreads and isAiming tells
    // threads apart by their kind.
    script.machine.threads()[static_cast<std::size_t>(started)].kind = kind;
    ScriptHost host(world, unit);
    // Those that wait go on in the tick, not because something else has happened.
    Vm(*script.file, script.machine, host).runThreads([](const cob::ScriptThread& thread) {
        return thread.state == cob::ThreadState::Running;
    });
}

}  // namespace

void dropUnitScript(World& world, UnitScript& script) {
    // The weight has to be taken off while the script still has its contents; startUnitScript adds
    // it once the new machine exists.
    world.scripts.unitScriptWeight -= script.weight();
    script = {};
}

void startUnitScript(World& world, Unit& unit, bool complete) {
    UnitScript& script = scriptOf(world, unit);
    // A unit may already have a script. Dropping it first keeps its weight from being counted on
    // top of the new one.
    dropUnitScript(world, script);
    if (unit.type->script) {
        script.file = unit.type->script.get();
        script.machine = cob::RetailScriptState(*script.file);
        world.scripts.unitScriptWeight += script.weight();
        // Create runs up to its first wait before the barrels are measured, so the queries find
        // the pieces where it has put them.
        notifyUnitScript(world, unit, "Create");
        initVhWeaponSlots(world, unit);
        // Runs with the next tick, like any waiting thread.
        script.machine.start(*script.file, script.file->scriptIndex("SetMaxReloadTime"),
                             {unit.type->maxReloadMs, 0, 0, 0});
    }
    if (complete) units::activateBuilt(world, unit.id, true);
}

void tickUnitScript(World& world, Unit& unit) {
    UnitScript& script = scriptOf(world, unit);
    if (!script) return;
    ScriptHost host(world, unit);
    Vm(*script.file, script.machine, host).tick();
    // An Activate that switchScriptEdge held back is sent here, after the tick in which the last
    // thread left createHold. The flag is cleared first, so it is sent once.
    if (script.activatePending && !script.machine.anyThreadIn(script.file->createHold)) {
        script.activatePending = false;
        notifyUnitScript(world, unit, "Activate");
    }
}

void notifyUnitScript(World& world, Unit& unit, std::string_view function, std::int32_t first,
                      std::int32_t second) {
    startThread(world, unit, function, {first, second, 0, 0}, 0);
}

// Killed runs on the unit's own machine, not on a copy, so its effects count and its threads may
// live on. It is given the severity and the cause, and its answer comes back in the second word.
std::int32_t startDeathScript(World& world, Unit& unit) {
    UnitScript& script = scriptOf(world, unit);
    if (!script) return 0;
    // Has to be set before Killed runs: playSound and the SET of FinishedDying or Vanished do
    // nothing for a script that is not dead.
    script.dead = true;
    endThreads(script);  // many smoke or turn for ever
    const std::int32_t cause = unit.death.deathCause;
    std::array<std::int32_t, 4> words{unit.death.wreckSeverity, 0, cause, 0};
    ScriptHost host(world, unit);
    Vm(*script.file, script.machine, host).query(script.file->scriptIndex("Killed"), words);
    // Without a Dying function, whatever Killed has left running ends here. With one, those
    // threads go on beside it.
    if (script.file->scriptIndex("Dying") < 0) endThreads(script);
    notifyUnitScript(world, unit, "Dying", cause);
    // If threads are left, the script stays and later ticks can finish it.
    if (script.machine.liveMask == 0) dropUnitScript(world, script);
    // Only the low four bits count, so an answer of 18 gives 2. The words are local and outlast
    // the script dropped above.
    return words[1] & 15;
}

void switchScriptEdge(World& world, Unit& unit, bool on) {
    UnitScript& script = scriptOf(world, unit);
    if (!script || script.activated == on) return;
    // Stored before the script is told, so a script that sets the same state from within Activate
    // returns at the test above instead of starting itself again.
    script.activated = on;
    // Only Activate waits for Create. Switching off meanwhile cancels the waiting call and sends
    // Deactivate at once.
    script.activatePending = on && script.machine.anyThreadIn(script.file->createHold);
    if (!script.activatePending) notifyUnitScript(world, unit, on ? "Activate" : "Deactivate");
}

void notifyMovement(World& world, Unit& unit) {
    UnitScript& script = scriptOf(world, unit);
    if (!script) return;

    const std::int64_t thirds = std::int64_t{unit.speed.raw()} * 3;
    const std::int64_t top = unit.maxSpeed.raw();
    // Comparing three times the speed with the top speed avoids a division. With a top of 30,
    // speeds up to 10 give 1, up to 20 give 2 and 21 gives 3. Standing or negative speed gives 0.
    const int rate = thirds <= 0 ? 0 : thirds <= top ? 1 : thirds <= 2 * top ? 2 : 3;
    const int before = std::exchange(script.moveRate, static_cast<std::uint8_t>(rate));
    retailMovementCallins(before, rate,
                          [&](const char* function) { notifyUnitScript(world, unit, function); });

    const std::int32_t turn = unit.motion.turnDelta;
    // The script hears only a change of sign, not of amount. A turn of 400 after none sends 2, a
    // further rise to 900 sends nothing, and a fall to 100 sends 0.
    const auto sign = static_cast<std::int8_t>(turn >= 182 ? 1 : turn <= -182 ? -1 : 0);
    if (std::exchange(script.turnSign, sign) != sign)
        notifyUnitScript(world, unit, "TurnDirection", turn / 182);
    script.turnedInPlace = false;

    constexpr std::uint8_t inTheAir = 5;
    // The exchange happens only in the air, so landing does not reset sfxOccupy here.
    if (unit.flightState == flight_state::airborne && std::exchange(script.sfxOccupy, inTheAir) != inTheAir)
        notifyUnitScript(world, unit, "setSFXoccupy", inTheAir);
}

// Gives -1 when there is no script, no such function or no answer.
std::int32_t queryUnitScript(const World& world, const Unit& unit, std::string_view function) {
    const UnitScript& script = scriptOf(world, unit);
    const int index = script ? script.file->scriptIndex(function) : -1;
    if (index < 0) return -1;
    const std::optional<std::int32_t>& fixed =
        script.file->scripts[static_cast<std::size_t>(index)].fixedAnswer;
    // A fixed answer spares the copy and the run. With no thread slot free, the query on the copy
    // decides instead whether there is an answer.
    if (fixed && script.machine.hasFreeSlot()) return *fixed;
    std::array<std::int32_t, 4> answer{};
    return askCopy(script, index, answer) ? answer[0] : -1;
}

std::array<std::int32_t, 4> queryLandingPads(const World& world, const Unit& pad) {
    std::array<std::int32_t, 4> pieces{-1, -1, -1, -1};
    const UnitScript& script = scriptOf(world, pad);
    const int index = script ? script.file->scriptIndex("QueryLandingPad") : -1;
    // Pads that the script does not name keep the -1 they went in with. A failed query may have
    // written some of them, so all are reset.
    if (index < 0 || !askCopy(script, index, pieces)) pieces.fill(-1);
    return pieces;
}

std::string_view weaponFunction(WeaponCall call, const UnitType& type, int slot) {
    // The rows have to follow the order of WeaponCall, whose value is the index.
    constexpr std::string_view names[4][weaponSlots] = {
        {"AimPrimary", "AimSecondary", "AimTertiary"},
        {"FirePrimary", "FireSecondary", "FireTertiary"},
        {"QueryPrimary", "QuerySecondary", "QueryTertiary"},
        {"AimFromPrimary", "AimFromSecondary", "AimFromTertiary"},
    };
    return names[static_cast<int>(call)][type.scriptSlot(static_cast<std::size_t>(slot))];
}

// The function is chosen by the script's slot, but the kind carries the unit's own slot number,
// the one isAiming looks for.
void startAiming(World& world, Unit& unit, int slot, std::int32_t yaw, std::int32_t pitch) {
    startThread(world, unit, weaponFunction(WeaponCall::Aim, *unit.type, slot), {yaw, pitch, 0, 0},
                static_cast<std::uint16_t>(cob::aimThread + slot));
}

bool isAiming(const World& world, const Unit& unit, int slot) {
    return std::ranges::any_of(scriptOf(world, unit).machine.threads(), [&](const cob::ScriptThread& thread) {
        // The state is tested too, so that a kind left in a free thread does not count as aiming.
        return thread.state != cob::ThreadState::Free && thread.kind == cob::aimThread + slot;
    });
}

RetailGetUnit scriptGetWords(const World& world, std::int32_t id) {
    const Unit* unit = world.unit(id);
    if (!unit || !unit->type) return {};
    RetailGetUnit words;
    if (const UnitScript& script = scriptOf(world, *unit)) {
        words.activated = script.activated;
        words.inBuildStance = script.inBuildStance;
        words.busy = script.busy;
        words.yardOpen = script.yardOpen;
        words.buggerOff = script.buggerOff;
        words.armored = script.armored;
    }
    words.moveOrder = unit->standing.moveOrder;
    words.fireOrder = unit->standing.fireOrder;
    words.health = unit->health.floorInt();
    words.maxHealth = unit->type->maxDamage;
    // A site that has not been started counts as wholly unbuilt: 1.0 makes BuildPercentLeft 1 + 99
    // = 100. A finished unit keeps the 0.
    if (unit->underConstruction) words.buildLeft = unit->site.buildStarted ? unit->site.buildLeft : 1.0f;
    // The cast wraps the sum, so a unit heading of 0xC000 becomes 0x4000.
    words.heading = static_cast<Bam>(unit->heading + 0x8000);
    return words;
}

}  // namespace vh::sim
