#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

namespace vh::cob {

// The first word of each instruction. Of the two sets of And, Or, Xor and Not, Bit... works on bits and the
// other on truth values.
enum class Opcode : std::uint32_t {
    Move = 0x10001000,
    Turn = 0x10002000,
    Spin = 0x10003000,
    StopSpin = 0x10004000,
    Show = 0x10005000,
    Hide = 0x10006000,
    Cache = 0x10007000,
    DontCache = 0x10008000,
    RenderOn = 0x10009000,
    RenderOff = 0x1000a000,
    MoveNow = 0x1000b000,
    TurnNow = 0x1000c000,
    Shade = 0x1000d000,
    DontShade = 0x1000e000,
    EmitSfx = 0x1000f000,
    WaitTurn = 0x10011000,
    WaitMove = 0x10012000,
    Sleep = 0x10013000,
    PushConst = 0x10021001,
    PushLocal = 0x10021002,
    PushStatic = 0x10021004,
    CreateLocal = 0x10022000,
    PopLocal = 0x10023002,
    PopStatic = 0x10023004,
    PopStack = 0x10024000,
    Add = 0x10031000,
    Sub = 0x10032000,
    Mul = 0x10033000,
    Div = 0x10034000,
    BitAnd = 0x10035000,
    BitOr = 0x10036000,
    BitXor = 0x10037000,
    BitNot = 0x10038000,
    Shl = 0x10039000,
    Shr = 0x1003a000,
    Mod = 0x1003b000,
    Rand = 0x10041000,
    GetUnitValue = 0x10042000,
    Get = 0x10043000,
    Less = 0x10051000,
    LessEq = 0x10052000,
    Greater = 0x10053000,
    GreaterEq = 0x10054000,
    Eq = 0x10055000,
    NotEq = 0x10056000,
    And = 0x10057000,
    Or = 0x10058000,
    Xor = 0x10059000,
    Not = 0x1005a000,
    StartScript = 0x10061000,
    CallScript = 0x10062000,
    Jump = 0x10064000,
    Return = 0x10065000,
    JumpIfFalse = 0x10066000,
    Signal = 0x10067000,
    SetSignalMask = 0x10068000,
    Explode = 0x10071000,
    PlaySound = 0x10072000,
    SetUnitValue = 0x10082000,
    AttachUnit = 0x10083000,
    DropUnit = 0x10084000,
};

struct Op {
    Opcode code;
    const char* mnemonic;
    std::uint8_t operands;  // words that follow the instruction
    std::uint8_t pops;      // what it takes from the stack, and then puts there. The two instructions that
    std::uint8_t pushes;    // start scripts take their arguments besides.
};
inline constexpr std::array operations = std::to_array<Op>({
    {Opcode::Move, "MOVE", 2, 2, 0},
    {Opcode::Turn, "TURN", 2, 2, 0},
    {Opcode::Spin, "SPIN", 2, 2, 0},
    {Opcode::StopSpin, "STOP_SPIN", 2, 1, 0},
    {Opcode::Show, "SHOW", 1, 0, 0},
    {Opcode::Hide, "HIDE", 1, 0, 0},
    {Opcode::Cache, "CACHE", 1, 0, 0},
    {Opcode::DontCache, "DONT_CACHE", 1, 0, 0},
    {Opcode::RenderOn, "RENDER_ON", 1, 0, 0},
    {Opcode::RenderOff, "RENDER_OFF", 1, 0, 0},
    {Opcode::MoveNow, "MOVE_NOW", 2, 1, 0},
    {Opcode::TurnNow, "TURN_NOW", 2, 1, 0},
    {Opcode::Shade, "SHADE", 1, 0, 0},
    {Opcode::DontShade, "DONT_SHADE", 1, 0, 0},
    {Opcode::EmitSfx, "EMIT_SFX", 1, 1, 0},
    {Opcode::WaitTurn, "WAIT_TURN", 2, 0, 0},
    {Opcode::WaitMove, "WAIT_MOVE", 2, 0, 0},
    {Opcode::Sleep, "SLEEP", 0, 1, 0},
    {Opcode::PushConst, "PUSH_CONST", 1, 0, 1},
    {Opcode::PushLocal, "PUSH_LOCAL", 1, 0, 1},
    {Opcode::PushStatic, "PUSH_STATIC", 1, 0, 1},
    {Opcode::CreateLocal, "CREATE_LOCAL", 0, 0, 1},
    {Opcode::PopLocal, "POP_LOCAL", 1, 1, 0},
    {Opcode::PopStatic, "POP_STATIC", 1, 1, 0},
    {Opcode::PopStack, "POP_STACK", 0, 1, 0},
    {Opcode::Add, "ADD", 0, 2, 1},
    {Opcode::Sub, "SUB", 0, 2, 1},
    {Opcode::Mul, "MUL", 0, 2, 1},
    {Opcode::Div, "DIV", 0, 2, 1},
    {Opcode::BitAnd, "AND", 0, 2, 1},
    {Opcode::BitOr, "OR", 0, 2, 1},
    {Opcode::BitXor, "XOR", 0, 2, 1},
    {Opcode::BitNot, "NOT", 0, 1, 1},
    {Opcode::Shl, "SHL", 0, 2, 1},
    {Opcode::Shr, "SHR", 0, 2, 1},
    {Opcode::Mod, "MOD", 0, 2, 1},
    {Opcode::Rand, "RAND", 0, 2, 1},
    {Opcode::GetUnitValue, "GET_UNIT_VALUE", 0, 1, 1},
    {Opcode::Get, "GET", 0, 5, 1},
    {Opcode::Less, "LESS", 0, 2, 1},
    {Opcode::LessEq, "LESS_EQ", 0, 2, 1},
    {Opcode::Greater, "GREATER", 0, 2, 1},
    {Opcode::GreaterEq, "GREATER_EQ", 0, 2, 1},
    {Opcode::Eq, "EQ", 0, 2, 1},
    {Opcode::NotEq, "NOT_EQ", 0, 2, 1},
    {Opcode::And, "AND", 0, 2, 1},
    {Opcode::Or, "OR", 0, 2, 1},
    {Opcode::Xor, "XOR", 0, 2, 1},
    {Opcode::Not, "NOT", 0, 1, 1},
    {Opcode::StartScript, "START_SCRIPT", 2, 0, 0},
    {Opcode::CallScript, "CALL_SCRIPT", 2, 0, 0},
    {Opcode::Jump, "JUMP", 1, 0, 0},
    {Opcode::Return, "RETURN", 0, 0, 0},
    {Opcode::JumpIfFalse, "JUMP_IF_FALSE", 1, 1, 0},
    {Opcode::Signal, "SIGNAL", 0, 1, 0},
    {Opcode::SetSignalMask, "SET_SIGNAL_MASK", 0, 1, 0},
    {Opcode::Explode, "EXPLODE", 1, 1, 0},
    {Opcode::PlaySound, "PLAY_SOUND", 1, 1, 1},
    {Opcode::SetUnitValue, "SET_UNIT_VALUE", 0, 2, 0},
    {Opcode::AttachUnit, "ATTACH_UNIT", 0, 3, 0},
    {Opcode::DropUnit, "DROP_UNIT", 0, 1, 0},
});

// Returns the index of an instruction word in opAt, made of the 11 bits that tell the opcodes apart.
constexpr std::size_t placeOf(std::uint32_t word) { return (word >> 12 & 0xFF) | (word & 7) << 8; }

inline constexpr auto opAt = [] {
    std::array<Op, 0x800> places{};
    for (const Op& op : operations) places[placeOf(static_cast<std::uint32_t>(op.code))] = op;
    return places;
}();

// Returns the instruction that the word encodes, or null when it encodes none. It is inline because the
// interpreter calls it for every instruction that it runs.
inline const Op* findOp(std::uint32_t word) {
    const Op& op = opAt[placeOf(word)];  // unused places hold the word 0
    return op.code == static_cast<Opcode>(word) && word != 0 ? &op : nullptr;
}

}  // namespace vh::cob
