/*
 * Runs one displayed unit's script and keeps a drawable copy of its pieces. Starting, calling and
 * ticking lend the shared script state to a RetailVm, whose requests come back through Host to the
 * optional hooks and to the marks of changed pieces; showPieces then copies what was marked. Time
 * gathers as a debt in ticks, and a second debt holds gait code back while its rate is below 1.
 */
#include "data/scripts/vm.h"

#include "data/scripts/interpreter.h"

#include <bit>
#include <cmath>
#include <numbers>
#include <stdexcept>

namespace vh::cob {

namespace {

constexpr std::int32_t leavesPieces = 0x20;  // explosion flags
constexpr std::int32_t takesDependents = 0x40;

}  // namespace

// Half a turn is 32768, so an angle of 16384 becomes pi/2; a position of 98304 becomes 1.5.
PieceState drawnState(const RetailPiece& piece) {
    constexpr float radians = std::numbers::pi_v<float> / 32768;
    PieceState drawn{{}, {}, piece.visible, piece.cache, piece.shade, piece.renderOn};
    for (std::size_t axis = 0; axis < 3; ++axis) {
        drawn.position[axis] = static_cast<float>(piece.position[axis]) / 65536;
        drawn.angle[axis] = static_cast<float>(piece.angle[axis]) * radians;
    }
    return drawn;
}

struct Vm::Host : QuietHost {
    explicit Host(Vm& machine) : vm(machine) {}

    std::int32_t random(std::int32_t n) {
        return static_cast<std::int32_t>(vm.random() % static_cast<std::uint32_t>(n));
    }
    std::int32_t get(std::int32_t value, const std::array<std::int32_t, 4>& arguments) {
        // Four zeros reach the hook as an empty span, just like no arguments.
        const bool none = arguments == std::array<std::int32_t, 4>{};
        return vm.getHook ? vm.getHook(value, none ? std::span<const std::int32_t>() : arguments) : 0;
    }
    void set(std::int32_t value, std::int32_t to) {
        if (vm.setHook) vm.setHook(value, to);
    }
    void effect(Opcode what, std::uint32_t piece, std::int32_t kind) {
        if (what == Opcode::EmitSfx) {
            if (vm.sfxHook) vm.sfxHook(piece, kind);
        } else if (!vm.explodeHook || vm.explodeHook(piece, kind)) {
            // An empty hook counts as consent; one that returns false keeps the piece.
            vm.hideExplodedPiece(static_cast<std::int32_t>(piece), kind);
        }
    }
    void playSound(std::int32_t sound, std::int32_t flags) {
        if (vm.soundHook) vm.soundHook(sound, flags);
    }
    void commanded(std::uint32_t piece, std::uint32_t pc) {
        if (piece >= 64) return;
        const std::uint64_t bit = std::uint64_t{1} << piece;
        // The latest command decides: a piece that other code moves after the gait loses its bit,
        // and keeps moving while the gait is held.
        vm.gaitPieces = vm.inGait(pc) ? vm.gaitPieces | bit : vm.gaitPieces & ~bit;
    }
    void changed(std::uint32_t piece) {
        if (piece < 64) vm.changed |= std::uint64_t{1} << piece;
    }

    Vm& vm;
};

// Members are initialised in the order of their declaration, so `file` has to stay ahead of
// `state` and `shown`, which read it.
Vm::Vm(std::shared_ptr<const File> script)
    : file(std::move(script)), state(*file), shown(file->pieces.size()) {}

void Vm::seedRandom(std::uint32_t seed) { random.seed(seed % 2147483646 + 1); }

void Vm::setGaitRate(float rate) {
    gaitSpeed = rate > 0 ? std::min(rate, 1.0F) : 0.0F;  // 0 also for what is no number
    if (gaitSpeed == 1) gaitOwed = 0;
}

bool Vm::start(std::string_view name, std::initializer_list<std::int32_t> arguments) {
    const int script = file->scriptIndex(name);
    if (script < 0) return false;
    if (arguments.size() > 4) throw std::invalid_argument("too many animation callback arguments");
    std::array<std::int32_t, 4> words{};
    std::ranges::copy(arguments, words.begin());
    const int slot = state.start(*file, script, words);
    if (slot < 0) return false;
    // The index of the last argument: two arguments give 1, none gives -1.
    state.threads()[static_cast<std::size_t>(slot)].top = static_cast<std::int32_t>(arguments.size()) - 1;
    Host host(*this);
    RetailVm(*file, state, host).runNow();
    showPieces();
    return true;
}

std::optional<std::array<std::int32_t, 4>> Vm::call(std::string_view name,
                                                    std::initializer_list<std::int32_t> arguments) {
    const int script = file->scriptIndex(name);
    if (script < 0) return std::nullopt;
    std::array<std::int32_t, 4> words{};
    std::copy_n(arguments.begin(), std::min<std::size_t>(arguments.size(), 4), words.begin());
    Host host(*this);
    RetailVm(*file, state, host).query(script, words);
    showPieces();
    return words;
}

void Vm::tick(double seconds) {
    // After a suspended laptop wakes, or a window was dragged for a minute, nobody wants to see what was
    // missed.
    constexpr double mostTicks = 30;
    if (!std::isfinite(seconds) || seconds <= 0) return;
    timeOwed = std::min(timeOwed + seconds * scriptTicksPerSecond, mostTicks);
    // Ten additions of 0.1 come to just under 1; without this margin their step would wait for the
    // next call.
    constexpr double rounding = 1e-7;
    if (timeOwed + rounding < 1) return;
    for (; timeOwed + rounding >= 1; timeOwed -= 1) step();
    showPieces();
}

void Vm::step() {
    Host host(*this);
    RetailVm vm(*file, state, host);
    if (!gaitTable.empty() && gaitSpeed < 1) {
        // At a rate of 0.25 and nothing owed, three steps hold the gait at 0.25, 0.5 and 0.75, and
        // the fourth runs in full.
        gaitOwed += static_cast<double>(gaitSpeed);
        if (gaitOwed < 1) {
            // The gait stands still for this tick: its threads, their sleep, and the pieces that they moved.
            ++state.tick;
            vm.runThreads([&](ScriptThread& thread) {
                if (!inGait(thread.pc)) return true;
                // Moves along with the tick counter, so that the sleep left stays the same: waking
                // at 10 in tick 7 becomes 11 in tick 8.
                ++thread.wakeTick;
                return false;
            });
            state.rest();
            vm.stepPieces(~gaitPieces);
            return;
        }
        gaitOwed -= 1;
    }
    vm.tick();
}

void Vm::reset() {
    for (int slot = 0; slot < threadSlots; ++slot) state.finish(slot);
}

// Brings the drawn pieces up to the script's.
void Vm::showPieces() {
    // The test for 64 comes first, because a shift by the mask's full width is undefined.
    for (std::size_t i = 0; i < shown.size(); ++i)
        if (i >= 64 || (changed >> i & 1) != 0) shown[i] = drawnState(state.pieces()[i]);
    changed = 0;
}

void Vm::hide(std::int32_t piece) {
    if (piece < 0 || static_cast<std::size_t>(piece) >= shown.size()) return;
    const auto index = static_cast<std::size_t>(piece);
    // Written to both copies, so the piece vanishes at once and a later showPieces does not bring
    // it back.
    state.pieces()[index].visible = shown[index].visible = 0;
}

// Flags of 0x40 hide the piece and its dependents, but 0x60 hides nothing, since 0x20 wins.
// Dependents of dependents are not followed.
void Vm::hideExplodedPiece(std::int32_t piece, std::int32_t flags) {
    if (piece < 0 || (flags & leavesPieces)) return;
    hide(piece);
    if ((flags & takesDependents) == 0 || static_cast<std::size_t>(piece) >= dependents.size()) return;
    for (const std::int32_t dependent : dependents[static_cast<std::size_t>(piece)]) hide(dependent);
}

// Each round drops the lowest set bit, so a mask of 0b1010 visits slots 1 and 3. A thread whose
// place lies beyond the table counts as a yes.
bool Vm::mayReachExplosion(std::span<const std::uint8_t> table) const {
    // By the mask, so that the free threads stay out of the cache.
    for (unsigned live = state.liveMask; live != 0; live &= live - 1) {
        const std::uint32_t pc = state.threads()[static_cast<std::size_t>(std::countr_zero(live))].pc;
        if (pc >= table.size() || table[pc] != 0) return true;
    }
    return false;
}

std::int32_t Vm::getStatic(std::size_t index) const {
    return index < state.statics().size() ? state.statics()[index] : 0;
}

// An index out of range is ignored, as getStatic answers it with 0.
void Vm::setStatic(std::size_t index, std::int32_t value) {
    if (index < state.statics().size()) state.statics()[index] = value;
}

}  // namespace vh::cob
