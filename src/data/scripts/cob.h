#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace vh::cob {

struct Script {
    std::string name;
    std::uint32_t code = 0;  // word index of its first instruction; unchecked
};

struct CodeRange {
    std::uint32_t begin = 0;
    std::uint32_t end = 0;
};

// A loaded unit script. Immutable, and shared by every unit of its type.
struct File {
    std::vector<Script> scripts;
    std::vector<std::string> pieces;
    std::vector<std::string> sounds;
    std::vector<std::uint32_t> code;
    std::uint32_t staticCount = 0;
    CodeRange createHold;  // while a thread is in here, the unit may not be activated yet
    std::string name;      // for messages

    int scriptIndex(std::string_view name) const;  // any letter case; -1 = none
    int scriptIndexExact(std::string_view name) const;
    const std::string& soundName(std::int32_t index) const;  // empty when out of range
};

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
    std::uint32_t operands;  // words that follow the instruction
};
const Op* findOp(std::uint32_t word);  // null = no instruction

File load(ByteView bytes, std::string_view name);
File load(const std::filesystem::path& file);
std::string disassemble(const File& file, int script);

// Printed once for each kind and file; counted always.
void reportScriptFault(const File& file, std::uint32_t word, std::string_view message);
std::uint64_t scriptFaults();

// What a script tells without being run.
std::vector<std::uint8_t> explosionReachability(const File& file);
CodeRange createHold(const File& file);
std::vector<std::uint8_t> gaitCode(const File& file);
std::int32_t transportBoomReach(const File& file);   // 0 = none
std::int32_t queryTransportPiece(const File& file);  // -1 = none

}  // namespace vh::cob
