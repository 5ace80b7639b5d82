#include "base/ascii.h"
#include "data/scripts/cob.h"

#include <algorithm>
#include <array>
#include <limits>

namespace vh::cob {

namespace {

constexpr std::uint32_t buildPercentLeft = 17;  // the unit value that a waiting Create reads

// From a script's first instruction to where the next one in the code begins.
CodeRange bodyAt(const File& file, std::uint32_t begin) {
    auto end = static_cast<std::uint32_t>(file.code.size());
    if (begin >= end) return {};
    for (const Script& script : file.scripts)
        if (script.code > begin) end = std::min(end, script.code);
    return {begin, end};
}

CodeRange bodyOf(const File& file, std::string_view script) {
    const int index = file.scriptIndex(script);
    return index < 0 ? CodeRange{} : bodyAt(file, file.scripts[static_cast<std::size_t>(index)].code);
}

struct Instruction {
    std::uint32_t at;
    Opcode code;
    std::uint32_t operand;  // the first; 0 = none
    std::uint32_t next;
};

// False where the words are no instruction, or one that reaches beyond `end`.
bool decode(const File& file, std::uint32_t at, std::uint32_t end, Instruction& out) {
    const Op* op = at < end ? findOp(file.code[at]) : nullptr;
    if (!op || op->operands >= end - at) return false;
    out = {at, op->code, op->operands > 0 ? file.code[at + 1] : 0, at + 1 + op->operands};
    return true;
}

std::vector<Instruction> instructionsOf(const File& file, CodeRange body) {
    std::vector<Instruction> list;
    for (Instruction one{.at = 0, .code = {}, .operand = 0, .next = body.begin};
         decode(file, one.next, body.end, one);)
        list.push_back(one);
    return list;
}

bool canReturn(const File& file, CodeRange body) {
    std::vector<std::uint8_t> seen(body.end - body.begin);
    std::vector<std::uint32_t> open{body.begin};
    while (!open.empty()) {
        const std::uint32_t at = open.back();
        open.pop_back();
        if (at < body.begin || at >= body.end || seen[at - body.begin]) continue;
        seen[at - body.begin] = 1;
        Instruction one{};
        if (!decode(file, at, body.end, one)) continue;
        if (one.code == Opcode::Return) return true;
        if (one.code == Opcode::Jump || one.code == Opcode::JumpIfFalse) open.push_back(one.operand);
        if (one.code != Opcode::Jump) open.push_back(one.next);
    }
    return false;
}

}  // namespace

// Follows every edge backwards from the places that explode. Operand words are read as instructions too: no
// thread ever stands on one, so what is found there does no harm.
std::vector<std::uint8_t> explosionReachability(const File& file) {
    constexpr std::uint32_t none = std::numeric_limits<std::uint32_t>::max();
    const auto size = static_cast<std::uint32_t>(file.code.size());
    std::vector<std::uint8_t> reaches(size);
    std::vector<std::uint32_t> found;
    const auto mark = [&](std::uint32_t at) {
        if (reaches[at]) return;
        reaches[at] = 1;
        found.push_back(at);
    };

    // A word has at most two successors: edge 2i + 0 and 2i + 1, chained by the word they lead to.
    std::vector<std::uint32_t> lastInto(size, none);
    std::vector<std::uint32_t> previousInto(std::size_t{2} * size, none);
    const auto connect = [&](std::uint32_t at, std::uint32_t way, std::uint64_t target) {
        if (target >= size) return mark(at);  // leaves the code: what happens then is unknown
        previousInto[std::size_t{2} * at + way] = lastInto[target];
        lastInto[target] = 2 * at + way;
    };

    for (std::uint32_t at = 0; at < size; ++at) {
        Instruction one{};
        if (!decode(file, at, size, one) || one.code == Opcode::Explode) {
            mark(at);
            continue;
        }
        if (one.code == Opcode::Return) continue;
        if (one.code != Opcode::Jump) connect(at, 0, one.next);
        if (one.code == Opcode::Jump || one.code == Opcode::JumpIfFalse) connect(at, 1, one.operand);
        if (one.code == Opcode::StartScript || one.code == Opcode::CallScript)
            connect(at, 1, one.operand < file.scripts.size() ? file.scripts[one.operand].code : size);
    }

    for (std::size_t i = 0; i < found.size(); ++i)
        for (std::uint32_t edge = lastInto[found[i]]; edge != none; edge = previousInto[edge]) mark(edge / 2);
    return reaches;
}

// Create builds the unit up and often waits in a loop until the building is done. A script that never returns
// holds the activation only until it leaves that first loop.
CodeRange createHold(const File& file) {
    const CodeRange body = bodyOf(file, "Create");
    if (body.end == 0) return {};
    if (canReturn(file, body)) return body;

    bool readsProgress = false;
    for (const Instruction& one : instructionsOf(file, body)) {
        const std::uint32_t at = one.at;
        if (one.code == Opcode::GetUnitValue && at >= body.begin + 2 &&
            file.code[at - 2] == static_cast<std::uint32_t>(Opcode::PushConst) &&
            file.code[at - 1] == buildPercentLeft)
            readsProgress = true;
        if (one.code == Opcode::JumpIfFalse && readsProgress)
            return one.operand > body.begin && one.operand <= body.end ? CodeRange{body.begin, one.operand}
                                                                       : CodeRange{};
    }
    return {};
}

// Most scripts that are asked for a piece write one number into their first argument and do nothing else.
// Battles ask them thousands of times a tick.
std::optional<std::int32_t> fixedAnswer(const File& file, const Script& script) {
    // Only the beginning is read: thousands of scripts may share one long body, in a file from a stranger.
    constexpr std::uint32_t mostWords = 64;
    CodeRange head = bodyAt(file, script.code);
    head.end = head.begin + std::min(head.end - head.begin, mostWords);
    const std::vector<Instruction> code = instructionsOf(file, head);
    std::int32_t answer = 0;
    std::size_t at = 0;
    while (at < code.size() && code[at].code == Opcode::CreateLocal) ++at;
    for (; at + 1 < code.size() && code[at].code == Opcode::PushConst; at += 2) {
        const Instruction& use = code[at + 1];
        if (use.code == Opcode::Return) return answer;
        if (use.code != Opcode::PopLocal || use.operand != 0) return {};
        answer = static_cast<std::int32_t>(code[at].operand);
    }
    return {};
}

namespace {

bool isGait(std::string_view script) {
    const std::string name = lowered(script);
    if (name.size() > 6 && name.find("control") != std::string::npos) return false;  // starts the gait only
    constexpr std::array whole = {"row", "drive", "slowrow", "fastrow", "superdynamicwheelspinner"};
    constexpr std::array begins = {"walk", "swim", "def_walk", "stumble", "wheel_"};
    return std::ranges::any_of(whole, [&](const char* word) { return name == word; }) ||
           std::ranges::any_of(begins, [&](const char* word) { return name.starts_with(word); });
}

}  // namespace

std::vector<std::uint8_t> gaitCode(const File& file) {
    std::vector<std::uint8_t> gait;
    for (const Script& script : file.scripts) {
        if (!isGait(script.name)) continue;
        const CodeRange body = bodyAt(file, script.code);
        if (body.end == 0) continue;
        gait.resize(file.code.size());
        std::fill(gait.begin() + body.begin, gait.begin() + body.end, std::uint8_t{1});
    }
    return gait;
}

// BoomCalc ends by comparing the length it worked out, less the base of the arm, with the arm's reach.
std::int32_t transportBoomReach(const File& file) {
    const std::vector<Instruction> code = instructionsOf(file, bodyOf(file, "BoomCalc"));
    for (std::size_t compare = code.size(); compare-- > 0;) {
        if (compare + 2 >= code.size() || code[compare].code != Opcode::PushStatic ||
            code[compare + 1].code != Opcode::PushConst || code[compare + 2].code != Opcode::Less)
            continue;
        if (compare < 3) return 0;
        for (std::size_t store = compare - 1; store >= 2; --store) {
            if (code[store].code != Opcode::PopStatic || code[store].operand != code[compare].operand)
                continue;
            std::int64_t reach = static_cast<std::int32_t>(code[compare + 1].operand);
            if (code[store - 1].code == Opcode::Sub && code[store - 2].code == Opcode::PushConst)
                reach += static_cast<std::int32_t>(code[store - 2].operand);
            return reach >= 1 && reach <= std::numeric_limits<std::int32_t>::max()
                       ? static_cast<std::int32_t>(reach)
                       : 0;
        }
        return 0;
    }
    return 0;
}

std::int32_t queryTransportPiece(const File& file) {
    const std::vector<Instruction> code = instructionsOf(file, bodyOf(file, "QueryTransport"));
    for (std::size_t i = 1; i < code.size(); ++i)
        if (code[i].code == Opcode::PopLocal && code[i].operand == 0 && code[i - 1].code == Opcode::PushConst)
            return static_cast<std::int32_t>(code[i - 1].operand);
    return -1;
}

}  // namespace vh::cob
