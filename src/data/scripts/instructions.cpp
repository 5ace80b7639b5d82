/*
 * Maps code words to instructions and prints scripts with the help of that map. findOp searches
 * kOps and returns the entry with the mnemonic and the number of operands, or null for a word that
 * begins no instruction. That number is the only thing that tells disassemble, and the decoding in
 * the analyses, where the next instruction begins, so a wrong one in the table shifts the reading
 * of what follows.
 */
#include "data/scripts/cob.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <stdexcept>

namespace vh::cob {

namespace {

// In the order of their words, so that a word is found by halving.
constexpr std::array kOps = std::to_array<Op>({
    {Opcode::Move, "MOVE", 2},
    {Opcode::Turn, "TURN", 2},
    {Opcode::Spin, "SPIN", 2},
    {Opcode::StopSpin, "STOP_SPIN", 2},
    {Opcode::Show, "SHOW", 1},
    {Opcode::Hide, "HIDE", 1},
    {Opcode::Cache, "CACHE", 1},
    {Opcode::DontCache, "DONT_CACHE", 1},
    {Opcode::RenderOn, "RENDER_ON", 1},
    {Opcode::RenderOff, "RENDER_OFF", 1},
    {Opcode::MoveNow, "MOVE_NOW", 2},
    {Opcode::TurnNow, "TURN_NOW", 2},
    {Opcode::Shade, "SHADE", 1},
    {Opcode::DontShade, "DONT_SHADE", 1},
    {Opcode::EmitSfx, "EMIT_SFX", 1},
    {Opcode::WaitTurn, "WAIT_TURN", 2},
    {Opcode::WaitMove, "WAIT_MOVE", 2},
    {Opcode::Sleep, "SLEEP", 0},
    {Opcode::PushConst, "PUSH_CONST", 1},
    {Opcode::PushLocal, "PUSH_LOCAL", 1},
    {Opcode::PushStatic, "PUSH_STATIC", 1},
    {Opcode::CreateLocal, "CREATE_LOCAL", 0},
    {Opcode::PopLocal, "POP_LOCAL", 1},
    {Opcode::PopStatic, "POP_STATIC", 1},
    {Opcode::PopStack, "POP_STACK", 0},
    {Opcode::Add, "ADD", 0},
    {Opcode::Sub, "SUB", 0},
    {Opcode::Mul, "MUL", 0},
    {Opcode::Div, "DIV", 0},
    {Opcode::BitAnd, "AND", 0},
    {Opcode::BitOr, "OR", 0},
    {Opcode::BitXor, "XOR", 0},
    {Opcode::BitNot, "NOT", 0},
    {Opcode::Shl, "SHL", 0},
    {Opcode::Shr, "SHR", 0},
    {Opcode::Mod, "MOD", 0},
    {Opcode::Rand, "RAND", 0},
    {Opcode::GetUnitValue, "GET_UNIT_VALUE", 0},
    {Opcode::Get, "GET", 0},
    {Opcode::Less, "LESS", 0},
    {Opcode::LessEq, "LESS_EQ", 0},
    {Opcode::Greater, "GREATER", 0},
    {Opcode::GreaterEq, "GREATER_EQ", 0},
    {Opcode::Eq, "EQ", 0},
    {Opcode::NotEq, "NOT_EQ", 0},
    {Opcode::And, "AND", 0},
    {Opcode::Or, "OR", 0},
    {Opcode::Xor, "XOR", 0},
    {Opcode::Not, "NOT", 0},
    {Opcode::StartScript, "START_SCRIPT", 2},
    {Opcode::CallScript, "CALL_SCRIPT", 2},
    {Opcode::Jump, "JUMP", 1},
    {Opcode::Return, "RETURN", 0},
    {Opcode::JumpIfFalse, "JUMP_IF_FALSE", 1},
    {Opcode::Signal, "SIGNAL", 0},
    {Opcode::SetSignalMask, "SET_SIGNAL_MASK", 0},
    {Opcode::Explode, "EXPLODE", 1},
    {Opcode::PlaySound, "PLAY_SOUND", 1},
    {Opcode::SetUnitValue, "SET_UNIT_VALUE", 0},
    {Opcode::AttachUnit, "ATTACH_UNIT", 0},
    {Opcode::DropUnit, "DROP_UNIT", 0},
});
// The search in findOp relies on this order, so an entry in the wrong place stops the build
// instead of making words impossible to find. Two entries for one opcode would still pass, and
// findOp would return the first.
static_assert(std::ranges::is_sorted(kOps, {}, &Op::code));

}  // namespace

const Op* findOp(std::uint32_t word) {
    const auto found = std::ranges::lower_bound(kOps, static_cast<Opcode>(word), {}, &Op::code);
    // lower_bound gives the first entry not below the word. For an unknown word that is a larger
    // neighbour or the end, hence both tests. The pointer leads into the constant table and stays
    // valid.
    return found != kOps.end() && found->code == static_cast<Opcode>(word) ? &*found : nullptr;
}

std::string disassemble(const File& file, int script) {
    if (script < 0 || static_cast<std::size_t>(script) >= file.scripts.size())
        throw std::runtime_error("bad script index");
    const auto index = static_cast<std::size_t>(script);
    // With entry points 0 and 12 in a code of 30 words, the first script lists words 0 to 11 and
    // the last one 12 to 29.
    const std::size_t end = index + 1 < file.scripts.size()
                                ? std::min<std::size_t>(file.scripts[index + 1].code, file.code.size())
                                : file.code.size();

    std::string text = file.scripts[index].name + ":\n";
    // Enough for the longest 64-bit index: 20 digits, colon, blank and closing zero make 23.
    std::array<char, 32> number{};
    for (std::size_t at = file.scripts[index].code; at < end;) {
        std::snprintf(number.data(), number.size(), "%6zu: ", at);
        text += number.data();
        const Op* op = findOp(file.code[at]);
        if (!op) {
            std::snprintf(number.data(), number.size(), "0x%08x ?\n", file.code[at]);
            text += number.data();
            ++at;
            continue;
        }
        // AND, OR, XOR and NOT each stand for two opcodes, a bitwise and a logical one, which the
        // text does not tell apart.
        text += op->mnemonic;
        const std::size_t next = at + 1 + op->operands;
        // Only the size of the code limits the operands, not `end`, so an instruction that reaches
        // past the next entry point is still printed whole. They are shown as signed numbers:
        // 0xFFFFFFFF becomes -1.
        for (std::size_t word = at + 1; word < std::min(next, file.code.size()); ++word)
            text += " " + std::to_string(static_cast<std::int32_t>(file.code[word]));
        if (op->code == Opcode::PlaySound && at + 1 < file.code.size()) {
            const std::string& sound = file.soundName(static_cast<std::int32_t>(file.code[at + 1]));
            if (!sound.empty()) text += "   ; \"" + sound + "\"";
        }
        text += "\n";
        at = next;
    }
    return text;
}

}  // namespace vh::cob
