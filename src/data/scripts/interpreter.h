#pragma once

#include "data/scripts/script_state.h"

#include <algorithm>
#include <array>
#include <bit>
#include <string>

// The one interpreter of unit scripts, for the simulation and for what the client shows of it. Integers and
// fixed orders throughout: every peer gets the same state from the same answers of its host.

namespace vh::cob {

// All that a script can ask of the world around it. A host derives from this one and hides the operations
// that it carries out. It may start and run other threads of the same script meanwhile; the one that asked
// stands still.
struct QuietHost {
    // Instructions run so far. Whoever owns the count starts it again each tick; see workCeiling.
    std::uint32_t& work() { return quietWork; }

    std::int32_t random(std::int32_t /*n: 2 or more*/) { return 0; }  // 0 to n - 1
    std::int32_t get(std::int32_t /*value*/, const std::array<std::int32_t, 4>& /*arguments*/) { return 0; }
    void set(std::int32_t /*value*/, std::int32_t /*to*/) {}
    void effect(Opcode /*EmitSfx or Explode*/, std::uint32_t /*piece*/, std::int32_t /*kind*/) {}
    void playSound(std::int32_t /*sound*/, std::int32_t /*flags*/) {}
    void attach(std::int32_t /*unit*/, std::int32_t /*piece*/) {}
    void drop(std::int32_t /*unit*/) {}
    void aimed(int /*weapon slot*/) {}  // a thread of kind aimThread + slot returned true

    // The instruction at pc gave the piece a motion. Then, as after a flag or a step of a piece: changed.
    void commanded(std::uint32_t /*piece*/, std::uint32_t /*pc*/) {}
    void changed(std::uint32_t /*piece*/) {}

  private:
    std::uint32_t quietWork = 0;
};

inline constexpr std::uint32_t threadBudget = 100'000;    // instructions of one thread until it waits
inline constexpr std::uint32_t workCeiling = 20'000'000;  // of all that share a count; further threads fault

template <class Host>
class RetailVm {
  public:
    RetailVm(const File& script, RetailScriptState& running, Host& world)
        : file(script), state(running), host(world) {}

    // Every host's tick. First the threads, then the pieces that are in motion.
    void tick() {
        ++state.tick;
        if (state.tick >= state.quietUntil) {
            runThreads([](const ScriptThread&) { return true; });
            state.rest();
        }
        stepPieces(~std::uint64_t{0});
    }

    // Runs the threads at once, outside the tick: after starting one.
    void runNow() {
        runThreads([](const ScriptThread&) { return true; });
    }

    // In ascending slots: a thread that is started meanwhile runs in the same pass if its slot is higher.
    template <class MayRun>
    void runThreads(MayRun mayRun) {
        for (unsigned passed = 0, left = state.liveMask; left != 0; left = state.liveMask & ~passed) {
            const int slot = std::countr_zero(left);
            passed = (2U << slot) - 1;
            if (mayRun(state.threads()[static_cast<std::size_t>(slot)])) execute(slot);
        }
    }

    // `among` the first 64 pieces; the few scripts with more always move the rest.
    void stepPieces(std::uint64_t among) {
        for (std::uint64_t left = state.animatingMask & among; left != 0; left &= left - 1)
            step(static_cast<std::uint32_t>(std::countr_zero(left)));
        for (std::uint32_t piece = 64; piece < state.pieces().size(); ++piece)
            if (state.pieces()[piece].animating) step(piece);
    }

    // Runs a thread until it ends or waits. False when it faulted: it is ended and reported then.
    bool execute(int slot) {
        const unsigned bit = 1U << slot;
        if ((state.liveMask & ~state.busyMask & bit) == 0) return true;
        ScriptThread& thread = state.threads()[static_cast<std::size_t>(slot)];
        const char* fault = resume(thread);
        if (!fault && thread.state == ThreadState::Running) {
            state.busyMask = static_cast<std::uint8_t>(state.busyMask | bit);
            fault = run(slot, thread);
            state.busyMask = static_cast<std::uint8_t>(state.busyMask & ~bit);
        }
        if (!fault) return true;
        state.fault(file, slot, fault == unknown ? unknown + std::to_string(file.code[thread.pc]) : fault);
        return false;
    }

    // Calls a script as a function that changes its arguments. One that waits goes on in later ticks; who
    // only wants an answer asks a copy of the state.
    bool query(int script, std::array<std::int32_t, 4>& words) {
        const int slot = state.start(file, script, words);
        if (slot < 0) return false;
        ScriptThread& thread = state.threads()[static_cast<std::size_t>(slot)];
        thread.top = 3;
        if (!execute(slot)) return false;
        std::copy_n(thread.stack.begin(), 4, words.begin());
        return true;
    }

  private:
    static constexpr const char* unknown = "unsupported simulation COB opcode ";
    static constexpr const char* stackRange = "COB stack index out of range";
    static constexpr const char* staticRange = "COB static out of range";
    static constexpr const char* pieceRange = "COB piece out of range";

    static std::int32_t wrap(std::int64_t value) { return static_cast<std::int32_t>(value); }

    void step(std::uint32_t piece) {
        state.pieces()[piece].step();
        noteMotion(piece);
        host.changed(piece);
    }

    void noteMotion(std::uint32_t piece) {
        if (piece >= 64) return;
        const std::uint64_t bit = std::uint64_t{1} << piece;
        state.animatingMask =
            state.pieces()[piece].animating ? state.animatingMask | bit : state.animatingMask & ~bit;
    }

    // Sets the thread running if what it waits for has come.
    const char* resume(ScriptThread& thread) {
        if (thread.state == ThreadState::Sleep && thread.wakeTick <= state.tick)
            thread.state = ThreadState::Running;
        if (thread.state != ThreadState::Turn && thread.state != ThreadState::Move) return nullptr;
        if (thread.waitAxis > 2) return "invalid COB wait axis";
        if (thread.waitPiece >= state.pieces().size()) return pieceRange;
        const RetailPiece& piece = state.pieces()[thread.waitPiece];
        const auto& speed = thread.state == ThreadState::Turn ? piece.turnSpeed : piece.moveSpeed;
        if (speed[thread.waitAxis] == 0) thread.state = ThreadState::Running;
        return nullptr;
    }

    // Runs the thread until it waits or ends. Returns null, or the text of the fault that stopped the thread;
    // thread.pc then points to the instruction that failed.
    const char* run(int slot, ScriptThread& thread) {
        const std::uint32_t budget = std::min(threadBudget, workCeiling - std::min(host.work(), workCeiling));
        std::uint32_t done = 0;
        const char* fault = nullptr;
        while (!fault && thread.state == ThreadState::Running) {
            const std::uint32_t at = thread.pc;
            fault =
                done++ < budget ? instruction(slot, thread) : "simulation COB instruction budget exceeded";
            if (fault) thread.pc = at;
        }
        host.work() += done;
        return fault;
    }

    const char* instruction(int slot, ScriptThread& thread) {
        const std::uint32_t at = thread.pc;
        if (at >= file.code.size()) return "COB code word out of range";
        const Op* op = findOp(file.code[at]);
        if (!op) return unknown;
        if (op->operands >= file.code.size() - at) return "COB code word out of range";
        const std::int32_t below = thread.top - op->pops;
        if (below < -1 || below + op->pushes >= stackSlots) return stackRange;
        thread.pc = at + 1 + op->operands;
        thread.top = below + op->pushes;

        // What the instruction takes from the stack, the deepest value first; its result goes to the same
        // place.
        std::int32_t* const in = thread.stack.data() + below + 1;
        std::int32_t& out = *in;
        const std::uint32_t* const operand = file.code.data() + at + 1;

        switch (op->code) {
            case Opcode::PushConst:
                out = wrap(operand[0]);
                break;
            case Opcode::PushLocal:
                if (operand[0] >= stackSlots) return stackRange;
                out = thread.stack[operand[0]];
                break;
            case Opcode::PopLocal:
                if (operand[0] >= stackSlots) return stackRange;
                thread.stack[operand[0]] = in[0];
                break;
            case Opcode::PushStatic:
                if (operand[0] >= state.statics().size()) return staticRange;
                out = state.statics()[operand[0]];
                break;
            case Opcode::PopStatic:
                if (operand[0] >= state.statics().size()) return staticRange;
                state.statics()[operand[0]] = in[0];
                break;
            case Opcode::CreateLocal:  // keeps what the slot held: so arguments become the first locals
            case Opcode::PopStack:
                break;

            case Opcode::Div:
            case Opcode::Mod:
                if (in[1] == 0 || (in[1] == -1 && in[0] == INT32_MIN)) return "COB division fault";
                out = op->code == Opcode::Div ? in[0] / in[1] : in[0] % in[1];
                break;
            case Opcode::BitNot:
                out = ~in[0];
                break;
            case Opcode::Not:
                out = in[0] == 0;
                break;

            case Opcode::Jump:
                thread.pc = operand[0];
                break;
            case Opcode::JumpIfFalse:
                if (in[0] == 0) thread.pc = operand[0];
                break;
            case Opcode::Sleep: {
                const std::int32_t ticks = wrap(std::int64_t{in[0]} * scriptTicksPerSecond) / 1000;
                thread.wakeTick = state.tick + static_cast<std::uint32_t>(std::max(ticks, 0));
                thread.state = ThreadState::Sleep;
                break;
            }
            case Opcode::WaitTurn:
            case Opcode::WaitMove:
                thread.waitPiece = operand[0];
                thread.waitAxis = operand[1];
                thread.state = op->code == Opcode::WaitTurn ? ThreadState::Turn : ThreadState::Move;
                break;
            case Opcode::StartScript:
            case Opcode::CallScript: {
                const int started = state.start(file, wrap(operand[0]));
                if (started >= 0 && !passArguments(thread, started, operand[1])) return stackRange;
                if (op->code == Opcode::StartScript) break;
                thread.callee = static_cast<std::int8_t>(started);
                thread.state = ThreadState::Call;
                break;
            }
            case Opcode::Return:
                if (thread.kind >= aimThread && thread.kind < aimThread + 3 && thread.top >= 0 &&
                    thread.stack[static_cast<std::size_t>(thread.top)] != 0)
                    host.aimed(thread.kind - aimThread);
                state.finish(slot);
                break;
            case Opcode::Signal:
                for (int other = 0; other < threadSlots; ++other)
                    if (state.threads()[static_cast<std::size_t>(other)].signalMask & in[0])
                        state.finish(other);
                break;
            case Opcode::SetSignalMask:
                thread.signalMask = in[0];
                break;

            case Opcode::Move:
            case Opcode::Turn:
            case Opcode::Spin:
            case Opcode::StopSpin:
            case Opcode::MoveNow:
            case Opcode::TurnNow:
                if (operand[0] >= state.pieces().size()) return pieceRange;
                if (operand[1] > 2) return "invalid COB piece axis";
                state.pieces()[operand[0]].command(op->code, operand[1], in);
                noteMotion(operand[0]);
                host.commanded(operand[0], at);
                host.changed(operand[0]);
                break;
            case Opcode::Show:
            case Opcode::Hide:
                return flag(operand[0], &RetailPiece::visible, op->code == Opcode::Show);
            case Opcode::Cache:
            case Opcode::DontCache:
                return flag(operand[0], &RetailPiece::cache, op->code == Opcode::Cache);
            case Opcode::Shade:
            case Opcode::DontShade:
                return flag(operand[0], &RetailPiece::shade, op->code == Opcode::Shade);
            case Opcode::RenderOn:
            case Opcode::RenderOff:
                return flag(operand[0], &RetailPiece::renderOn, op->code == Opcode::RenderOn);

            case Opcode::Rand: {
                const std::int32_t count = wrap(std::int64_t{in[1]} - in[0] + 1);
                if (count >= 2) out = wrap(std::int64_t{in[0]} + host.random(count));
                break;
            }
            case Opcode::GetUnitValue:
                out = host.get(in[0], {});
                break;
            case Opcode::Get:
                out = host.get(in[0], {in[1], in[2], in[3], in[4]});
                break;
            case Opcode::SetUnitValue:
                host.set(in[0], in[1]);
                break;
            case Opcode::EmitSfx:
            case Opcode::Explode:
                if (operand[0] >= state.pieces().size()) return pieceRange;
                host.effect(op->code, operand[0], in[0]);
                break;
            case Opcode::PlaySound:
                host.playSound(wrap(operand[0]), in[0]);
                out = 0;
                break;
            case Opcode::AttachUnit:
                host.attach(in[0], in[1]);
                break;
            case Opcode::DropUnit:
                host.drop(in[0]);
                break;

            default:
                out = calculate(op->code, in[0], in[1]);
        }
        return nullptr;
    }

    // The operations of two values that cannot fail.
    static std::int32_t calculate(Opcode operation, std::int32_t a, std::int32_t b) {
        switch (operation) {
            case Opcode::Add:
                return wrap(std::int64_t{a} + b);
            case Opcode::Sub:
                return wrap(std::int64_t{a} - b);
            case Opcode::Mul:
                return wrap(std::int64_t{a} * b);
            case Opcode::BitAnd:
                return a & b;
            case Opcode::BitOr:
                return a | b;
            case Opcode::BitXor:
            case Opcode::Xor:  // of truth values too, and scripts rely on it
                return a ^ b;
            case Opcode::Shl:
                return wrap(std::int64_t{a} << (b & 31));
            case Opcode::Shr:
                return a >> (b & 31);
            case Opcode::Less:
                return a < b;
            case Opcode::LessEq:
                return a <= b;
            case Opcode::Greater:
                return a > b;
            case Opcode::GreaterEq:
                return a >= b;
            case Opcode::Eq:
                return a == b;
            case Opcode::NotEq:
                return a != b;
            case Opcode::And:
                return a != 0 && b != 0;
            case Opcode::Or:
                return a != 0 || b != 0;
            default:
                return 0;
        }
    }

    const char* flag(std::uint32_t piece, std::uint8_t RetailPiece::*which, bool on) {
        if (piece >= state.pieces().size()) return pieceRange;
        state.pieces()[piece].*which = on;
        host.changed(piece);
        return nullptr;
    }

    // Moves the topmost values of a thread into the first locals of the one it started.
    bool passArguments(ScriptThread& from, int started, std::uint32_t count) {
        ScriptThread& to = state.threads()[static_cast<std::size_t>(started)];
        if (count > static_cast<std::uint32_t>(from.top + 1)) {
            state.finish(started);
            return false;
        }
        from.top -= static_cast<std::int32_t>(count);
        std::copy_n(from.stack.begin() + from.top + 1, count, to.stack.begin());
        to.signalMask = from.signalMask;
        return true;
    }

    const File& file;
    RetailScriptState& state;
    Host& host;
};

}  // namespace vh::cob
