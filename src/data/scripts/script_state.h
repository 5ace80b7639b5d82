#pragma once

#include "data/scripts/cob.h"
#include "platform/block_memory.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <span>
#include <type_traits>

// The state of a running unit script. Thousands live in a World, again in each of its copies, and most of
// them only wait: what a tick asks of a waiting one stands in the state itself, the rest in one block behind
// it.

namespace vh::cob {

inline constexpr int threadSlots = 8;
inline constexpr int stackSlots = 32;
inline constexpr std::int32_t scriptTicksPerSecond = 30;
inline constexpr std::uint16_t aimThread = 256;  // + weapon slot: the `kind` of a thread that aims it

enum class ThreadState : std::uint8_t { Free, Running, Turn, Move, Sleep, Call };

struct ScriptThread {
    std::uint32_t pc = 0;         // word index of the next instruction
    std::uint32_t wakeTick = 0;   // Sleep: goes on when the state's `tick` reaches it
    std::uint32_t waitPiece = 0;  // Turn, Move: as written in the code; checked when the thread goes on
    std::uint32_t waitAxis = 0;   // likewise
    std::int32_t signalMask = 1;  // SIGNAL ends the threads that share a bit with it
    std::uint16_t kind = 0;       // whoever starts the thread may tag it
    ThreadState state = ThreadState::Free;
    std::int8_t callee = -1;  // Call: the slot whose end it waits for; -1 = none was free, so for ever
    std::int32_t top = -1;    // topmost operand. Locals are the lowest slots of the same stack.
    // Kept when the slot is given to the next thread, whose uninitialised locals then read it.
    std::array<std::int32_t, stackSlots> stack{};
};

// A model piece as its script sees it. Positions are 16.16 model units, angles 65536 to a turn; speeds and
// accelerations count per tick, and a speed of 0 is no motion.
struct RetailPiece {
    static constexpr std::int32_t spinning = -1;

    std::array<std::int32_t, 3> position{}, angle{};
    std::array<std::int32_t, 3> moveTarget{}, moveSpeed{};
    std::array<std::int32_t, 3> turnTarget{}, turnSpeed{};  // spinning: turns without an end
    std::array<std::int32_t, 3> spinTarget{}, spinAccel{};  // the speed that a spin works up or down to
    std::uint8_t visible = 1, cache = 1, shade = 1, renderOn = 1;
    std::uint8_t animating = 0;  // may move in the next step
    std::array<std::uint8_t, 3> unused{};

    // One of the six motions, with what it takes from the stack: speeds and accelerations count per second
    // there.
    void command(Opcode motion, std::size_t axis, const std::int32_t* values);
    void step();
};

class RetailScriptState {
  public:
    RetailScriptState() = default;
    explicit RetailScriptState(const File& file);
    RetailScriptState(const RetailScriptState& other);
    RetailScriptState& operator=(const RetailScriptState& other);  // keeps its block when the sizes agree
    RetailScriptState(RetailScriptState&&) noexcept = default;
    RetailScriptState& operator=(RetailScriptState&&) noexcept = default;

    // Puts a script into the lowest free slot, to run when the host next runs threads. The arguments become
    // the lowest stack slots, where the script's first locals are. -1 = no such script, or no slot is free.
    int start(const File& file, int script);
    int start(const File& file, int script, const std::array<std::int32_t, 4>& arguments);
    void finish(int slot);                                             // and wakes the threads that called it
    void fault(const File& file, int slot, std::string_view message);  // ends the thread and reports it
    void rest();  // sets `quietUntil` after a tick's threads
    bool anyThreadIn(CodeRange range) const;
    bool hasFreeSlot() const { return (liveMask | busyMask) != (1U << threadSlots) - 1; }

    std::span<ScriptThread, threadSlots> threads() {
        return std::span<ScriptThread, threadSlots>(at<ScriptThread>(0), threadSlots);
    }
    std::span<const ScriptThread, threadSlots> threads() const {
        return std::span<const ScriptThread, threadSlots>(at<ScriptThread>(0), threadSlots);
    }
    std::span<RetailPiece> pieces() { return {at<RetailPiece>(threadBytes), pieceCount}; }
    std::span<const RetailPiece> pieces() const { return {at<RetailPiece>(threadBytes), pieceCount}; }
    std::span<std::int32_t> statics() { return {at<std::int32_t>(staticsAt()), staticCount}; }
    std::span<const std::int32_t> statics() const { return {at<std::int32_t>(staticsAt()), staticCount}; }

    // All threads, pieces and statics without a byte of padding: with `tick` and the masks, what a digest has
    // to cover.
    std::span<const std::byte> contents() const { return {block.get(), blockBytes()}; }

    std::uint32_t tick = 0;           // ticks this state has lived through
    std::uint32_t quietUntil = 0;     // before this tick no thread has anything to do
    std::uint64_t animatingMask = 0;  // pieces 0 to 63 that may move in the next step
    std::uint8_t liveMask = 0;        // slots in use
    std::uint8_t busyMask = 0;  // slots being run at this moment: a host may start and run others meanwhile

  private:
    static constexpr std::size_t threadBytes = threadSlots * sizeof(ScriptThread);

    template <class T>
    T* at(std::size_t offset) const {
        return block ? reinterpret_cast<T*>(block.get() + offset) : nullptr;
    }
    std::size_t staticsAt() const { return threadBytes + pieceCount * sizeof(RetailPiece); }
    std::size_t blockBytes() const { return block ? staticsAt() + staticCount * sizeof(std::int32_t) : 0; }

    std::uint16_t pieceCount = 0;
    std::uint16_t staticCount = 0;
    platform::Block block;
};

static_assert(std::has_unique_object_representations_v<ScriptThread>);
static_assert(std::has_unique_object_representations_v<RetailPiece>);

}  // namespace vh::cob
