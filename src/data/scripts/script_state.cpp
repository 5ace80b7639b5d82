/*
 * Starts, ends and copies the threads of a unit script, and works out the next tick at which one
 * of them has something to do. A slot's bit in `liveMask` and its thread's state change together.
 * Starting or ending a thread sets `quietUntil` to 0, so the next tick runs threads; rest raises
 * it again after they have run.
 */
#include "data/scripts/script_state.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <limits>

namespace vh::cob {

// The counts are declared ahead of the block, so they are set when its size is worked out from
// them.
RetailScriptState::RetailScriptState(const File& file)
    : pieceCount(static_cast<std::uint16_t>(file.pieces.size())),
      staticCount(static_cast<std::uint16_t>(file.staticCount)),
      block(platform::makeBlock(staticsAt() + staticCount * sizeof(std::int32_t))) {
    std::ranges::uninitialized_fill(threads(), ScriptThread{});
    std::ranges::uninitialized_fill(pieces(), RetailPiece{});
    std::ranges::uninitialized_fill(statics(), 0);
}

RetailScriptState::RetailScriptState(const RetailScriptState& other) { *this = other; }

RetailScriptState& RetailScriptState::operator=(const RetailScriptState& other) {
    if (this == &other) return *this;
    // Has to come before the counts are copied, since blockBytes() reads them.
    if (blockBytes() != other.blockBytes())
        block = other.block ? platform::makeBlock(other.blockBytes()) : platform::Block();
    pieceCount = other.pieceCount;
    staticCount = other.staticCount;
    if (block) std::memcpy(block.get(), other.block.get(), other.blockBytes());
    tick = other.tick;
    quietUntil = other.quietUntil;
    animatingMask = other.animatingMask;
    liveMask = other.liveMask;
    // No thread of the copy is being run. A bit taken over from a state in mid-run would never be
    // cleared, and its slot would stay blocked.
    busyMask = 0;
    return *this;
}

int RetailScriptState::start(const File& file, int script) {
    // A busy slot counts as taken even when its thread has ended: its run loop has yet to return
    // and would carry on with the new thread. Live 0101 and busy 0001 give slot 1; all eight taken
    // give 8.
    const int slot = std::countr_one(static_cast<std::uint8_t>(liveMask | busyMask));
    if (script < 0 || static_cast<std::size_t>(script) >= file.scripts.size() || slot >= threadSlots)
        return -1;
    ScriptThread& thread = threads()[static_cast<std::size_t>(slot)];
    thread.pc = file.scripts[static_cast<std::size_t>(script)].code;
    thread.signalMask = 1;
    thread.kind = 0;
    thread.state = ThreadState::Running;
    thread.top = -1;
    liveMask = static_cast<std::uint8_t>(liveMask | 1U << slot);
    quietUntil = 0;
    return slot;
}

int RetailScriptState::start(const File& file, int script, const std::array<std::int32_t, 4>& arguments) {
    const int slot = start(file, script);
    if (slot >= 0) std::ranges::copy(arguments, threads()[static_cast<std::size_t>(slot)].stack.begin());
    return slot;
}

void RetailScriptState::finish(int slot) {
    // SIGNAL also gets here for free slots, which keep their old signal mask.
    if ((liveMask >> slot & 1) == 0) return;
    liveMask = static_cast<std::uint8_t>(liveMask & ~(1U << slot));
    threads()[static_cast<std::size_t>(slot)].state = ThreadState::Free;
    for (ScriptThread& thread : threads())
        if (thread.state == ThreadState::Call && thread.callee == slot) thread.state = ThreadState::Running;
    quietUntil = 0;
}

void RetailScriptState::fault(const File& file, int slot, std::string_view message) {
    reportScriptFault(file, threads()[static_cast<std::size_t>(slot)].pc, message);
    finish(slot);
}

void RetailScriptState::rest() {
    quietUntil = std::numeric_limits<std::uint32_t>::max();
    for (unsigned left = liveMask; left != 0; left &= left - 1) {
        const ScriptThread& thread = threads()[static_cast<std::size_t>(std::countr_zero(left))];
        if (thread.state == ThreadState::Call) continue;  // woken by the end of another
        // Turns and moves are polled each tick. At tick 100, sleepers due at 115 and 130 give 115,
        // and a waiting turn makes it 101.
        quietUntil = std::min(quietUntil, thread.state == ThreadState::Sleep ? thread.wakeTick : tick + 1);
    }
}

bool RetailScriptState::anyThreadIn(CodeRange range) const {
    if (liveMask == 0) return false;
    return std::ranges::any_of(threads(), [&](const ScriptThread& thread) {
        return thread.state != ThreadState::Free && thread.pc >= range.begin && thread.pc < range.end;
    });
}

}  // namespace vh::cob
