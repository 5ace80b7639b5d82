/*
 * Writes script functions that many units share. The lambdas run while the script is being built:
 * a C++ loop or condition decides what gets written, while `script.when` and `script.repeatWhile`
 * write decisions for the game to take. Variables from `script.local` take the arguments of the
 * call in the order of declaration; those from `script.shared` carry state between functions. A
 * thread that replaces an older one signals the mark before it takes it, or it would end itself.
 */
#include "demo/models/behaviour.h"

#include <array>
#include <string>

namespace vh::demo {
namespace {

constexpr std::int32_t greySmoke = 257;

// How a piece leaves the model.
constexpr std::int32_t shatter = 1, burst = 2, falls = 4, withChildren = 0x40, smallBlast = 0x100,
                       bigBlast = 0x400;

// Indexed by `WeaponRig::slot`, which therefore has to be 0, 1 or 2.
constexpr std::array<std::string_view, 3> slotNames{"Primary", "Secondary", "Tertiary"};

}  // namespace

void addLife(Script& script, PieceId body, const std::vector<PieceId>& loose) {
    script.function("SweetSpot", [&] {
        const Variable answer = script.local();
        script.set(answer, static_cast<std::int32_t>(script.piece(aimMark)));
    });

    const Variable smoking = script.shared();
    script.function("Smoke", [&] {
        script.set(smoking, 1);
        script.repeatWhile(script.get(Fact::Health) < 60, [&] {
            script.emit(body, greySmoke);
            // The worse the damage, the denser the smoke: the pause is 1200 at a health of 50 and
            // 400 at 10.
            script.sleep(script.get(Fact::Health) * 20 + 200);
        });
        script.set(smoking, 0);
    });
    script.function("HitByWeapon", [&] {
        // One Smoke thread is enough: hits while it runs start no other, and it clears the flag
        // once the health is back at 60.
        script.when(!smoking, [&] { script.start("Smoke"); });
        if (script.has("Flinch")) script.start("Flinch");
    });

    // The answer picks what stays: the wreck, a heap, or nothing.
    script.function("Killed", [&] {
        const Variable severity = script.local(), answer = script.local();
        // Blows off the first `flying` pieces, or as many as there are, and returns from Killed.
        // That return makes the thresholds below a ladder: a severity of 30 passes the first,
        // flings two pieces at the second and does not come to the third.
        const auto leave = [&](std::int32_t remains, std::size_t flying, std::int32_t how) {
            for (std::size_t i = 0; i < flying && i < loose.size(); ++i) script.explode(loose[i], how);
            script.set(answer, remains);
            script.giveBack(0);
        };
        script.when(severity < 25, [&] { leave(1, 0, 0); });
        script.when(severity < 50, [&] { leave(1, 2, falls | burst | smallBlast); });
        script.when(severity < 100, [&] { leave(2, 4, falls | burst | withChildren | smallBlast); });
        script.explode(body, shatter | bigBlast);
        leave(3, loose.size(), shatter | burst);
    });
}

void addRecoil(Script& script, PieceId body) {
    script.function("RockUnit", [&] {
        const Variable alongX = script.local(), alongZ = script.local();
        script.signal(threads::rock);
        script.markThread(threads::rock);
        script.turn(body, Axis::X, alongX, degrees(60));
        script.turn(body, Axis::Z, alongZ, degrees(60));
        script.waitForTurn(body, Axis::X);
        script.waitForTurn(body, Axis::Z);
        script.turn(body, Axis::X, 0, degrees(15));
        script.turn(body, Axis::Z, 0, degrees(15));
    });
}

void addWeapons(Script& script, const std::vector<WeaponRig>& rigs) {
    for (const WeaponRig& rig : rigs) {
        const std::string slot(slotNames[static_cast<std::size_t>(rig.slot)]);
        const std::int32_t thread = threads::aim << rig.slot;
        const std::int32_t speed = degrees(rig.degreesPerSecond);

        script.function("Query" + slot, [&] {
            const Variable answer = script.local();
            script.set(answer, static_cast<std::int32_t>(rig.flare));
        });
        script.function("AimFrom" + slot, [&] {
            const Variable answer = script.local();
            script.set(answer, static_cast<std::int32_t>(rig.turret));
        });
        // Answers 1 only when both turns are done. A newer call for the same slot ends this one
        // while it waits, so an outdated aim does not get to its answer.
        script.function("Aim" + slot, [&] {
            const Variable heading = script.local(), pitch = script.local();
            script.signal(thread);
            script.markThread(thread);
            script.turn(rig.turret, Axis::Y, heading, speed);
            script.turn(rig.sleeve, Axis::X, -pitch, speed);
            script.waitForTurn(rig.turret, Axis::Y);
            script.waitForTurn(rig.sleeve, Axis::X);
            script.giveBack(1);
        });
        script.function("Fire" + slot, [&] {
            script.show(rig.flare);
            // The barrel jumps back at once and then slides home by itself. Nothing waits for it,
            // so the flare goes out after its own short pause.
            script.moveNow(rig.barrel, Axis::Z, -length(3));
            script.move(rig.barrel, Axis::Z, 0, length(8));
            script.sleep(60);
            script.hide(rig.flare);
        });
    }
    script.function("TargetCleared", [&] {
        const Variable slot = script.local();
        for (const WeaponRig& rig : rigs)
            script.when(slot == rig.slot, [&] {
                // Shares the mark of aiming: it ends an aim under way, and a new aim ends this
                // pause before the turret turns home. The way home goes at half speed, 60 degrees
                // a second for the usual 120.
                script.signal(threads::aim << rig.slot);
                script.markThread(threads::aim << rig.slot);
                script.sleep(3000);
                script.turn(rig.turret, Axis::Y, 0, degrees(rig.degreesPerSecond / 2));
                script.turn(rig.sleeve, Axis::X, 0, degrees(rig.degreesPerSecond / 2));
            });
    });
}

void addNanoPieces(Script& script, PieceId nano, PieceId otherNano) {
    const Variable other = script.shared();
    script.function("QueryNanoPiece", [&] {
        const Variable answer = script.local();
        script.set(answer, static_cast<std::int32_t>(nano));
        script.when(other, [&] { script.set(answer, static_cast<std::int32_t>(otherNano)); });
        // Flips after each answer, so that calls alternate between the two pieces.
        script.set(other, !other);
    });
}

void addBuilder(Script& script, PieceId crane, PieceId nano, PieceId otherNano) {
    addNanoPieces(script, nano, otherNano);
    script.function("StartBuilding", [&] {
        const Variable heading = script.local();
        script.signal(threads::build);
        script.markThread(threads::build);
        script.turn(crane, Axis::Y, heading, degrees(160));
        script.waitForTurn(crane, Axis::Y);
        script.set(Fact::ReadyToBuild, 1);
    });
    script.function("StopBuilding", [&] {
        // Ends a StartBuilding that still waits for the crane, which would otherwise report ready
        // after the stop.
        script.signal(threads::build);
        script.set(Fact::ReadyToBuild, 0);
        script.turn(crane, Axis::Y, 0, degrees(80));
    });
}

}  // namespace vh::demo
