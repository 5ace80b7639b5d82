/*
 * Turns one script's code into text, a line for each instruction, by walking the words from its
 * entry point and letting findOp tell how many operands to step over.
 */
#include "data/scripts/cob.h"

#include <algorithm>
#include <array>
#include <cstdio>
#include <stdexcept>

namespace vh::cob {

std::string disassemble(const File& file, int script) {
    if (script < 0 || static_cast<std::size_t>(script) >= file.scripts.size())
        throw std::runtime_error("bad script index");
    const auto index = static_cast<std::size_t>(script);
    // The end comes from the next table entry, so the table has to follow the order of the code:
    // with entry points 40 and then 25, the first listing is only its name.
    const std::size_t end = index + 1 < file.scripts.size()
                                ? std::min<std::size_t>(file.scripts[index + 1].code, file.code.size())
                                : file.code.size();

    std::string text = file.scripts[index].name + ":\n";
    std::array<char, 32> number{};
    for (std::size_t at = file.scripts[index].code; at < end;) {
        std::snprintf(number.data(), number.size(), "%6zu: ", at);
        text += number.data();
        const Op* op = findOp(file.code[at]);
        if (!op) {
            std::snprintf(number.data(), number.size(), "0x%08x ?\n", file.code[at]);
            text += number.data();
            // The length of an unknown word is not known either, so the walk tries again at the
            // very next word.
            ++at;
            continue;
        }
        text += op->mnemonic;
        const std::size_t next = at + 1 + op->operands;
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
