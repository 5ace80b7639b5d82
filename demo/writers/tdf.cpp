/*
 * Writes sections of keys and values as text, in one of many styles. The style is drawn from a
 * hash of the path, so one path gives the same style each time, while others may differ in letter
 * case, opening comment, line ends and brace places. The text is built in one string, nested
 * sections a tab deeper and behind their parent's values, and turned into bytes at the end.
 */
#include "demo/writers/tdf.h"

#include "base/ascii.h"

#include <charconv>

namespace vh::demo {
namespace {

struct Hand {
    enum Letters { Small, Leading, Capital } letters;
    enum Comment { None, Line, Block } comment;
    std::string_view lineEnd;
    bool bareFractions;
    bool braceOnNameLine;
    bool stopsAtBrace;  // no line end after the last one
};

// Each choice reads the seed in its own way. Seed 5 gives Capital (5 % 3 = 2), a Line comment (5 /
// 3 % 3 = 1) and, with the bits from 8 up at zero, plain line ends and stopsAtBrace, which one in
// four values of bits 11 and 12 turns on.
Hand handOf(std::uint32_t seed) {
    return {static_cast<Hand::Letters>(seed % 3),
            static_cast<Hand::Comment>(seed / 3 % 3),
            seed >> 8 & 1 ? "\r\n" : "\n",
            (seed >> 9 & 1) != 0,
            (seed >> 10 & 1) != 0,
            (seed >> 11 & 3) == 0};
}

char capital(char c) { return c >= 'a' && c <= 'z' ? static_cast<char>(c - ('a' - 'A')) : c; }

std::string spelled(std::string key, Hand::Letters letters) {
    if (letters == Hand::Capital)
        for (char& c : key) c = capital(c);
    else if (letters == Hand::Leading) key[0] = capital(key[0]);
    return key;
}

void write(std::string& out, const TdfSection& section, const Hand& hand, std::size_t depth) {
    const std::string indent(depth, '\t');
    out += indent + '[' + section.name + ']';
    out += hand.braceOnNameLine ? " " : std::string(hand.lineEnd) + indent;
    out += '{';
    out += hand.lineEnd;
    for (const auto& [key, value] : section.values) {
        std::string_view text = value;
        // 0.5 becomes .5, but -0.5 keeps its zero, as only the start of the text is tested.
        if (hand.bareFractions && text.starts_with("0.")) text.remove_prefix(1);
        out += indent + '\t' + spelled(key, hand.letters) + '=';
        out += text;
        out += ';';
        out += hand.lineEnd;
    }
    for (const TdfSection& inner : section.sections) write(out, inner, hand, depth + 1);
    out += indent + '}';
    out += hand.lineEnd;
}

}  // namespace

// Four decimals, from which closing zeros and a bare point are cut: 2.5000 ends as 2.5 and
// 100.0000 as 100. The point stops the loop before it reaches the zeros of the whole part.
void TdfSection::add(std::string_view key, double value) {
    char text[32];
    char* end = std::to_chars(text, text + sizeof text, value, std::chars_format::fixed, 4).ptr;
    while (end[-1] == '0') --end;
    if (end[-1] == '.') --end;
    values.emplace_back(key, std::string(text, end));
}

// Each item must end in a semicolon, the last one too, because the cut goes one past it.
void TdfSection::addAll(std::string_view items) {
    while (!items.empty()) {
        const std::size_t equals = items.find('='), end = items.find(';');
        add(items.substr(0, equals), items.substr(equals + 1, end - equals - 1));
        items.remove_prefix(end + 1);
    }
}

// FNV-1a over lower-case letters, so the case of a path does not change its style. The final shift
// mixes high bits into the low ones that handOf reads.
std::uint32_t seedOf(std::string_view text) {
    std::uint32_t seed = 2166136261;
    for (char c : text) seed = (seed ^ static_cast<std::uint8_t>(lowered(c))) * 16777619;
    return seed ^ seed >> 15;
}

Bytes writeTdf(std::string_view path, std::span<const TdfSection> sections) {
    const Hand hand = handOf(seedOf(path));
    std::string out;
    if (hand.comment == Hand::Line) out += "// " + std::string(path) + std::string(hand.lineEnd);
    if (hand.comment == Hand::Block) out += "/* " + std::string(path) + " */" + std::string(hand.lineEnd);
    for (const TdfSection& section : sections) write(out, section, hand, 0);
    // Cuts right behind the last closing brace, which takes the final line end away.
    if (hand.stopsAtBrace) out.resize(out.rfind('}') + 1);
    const ByteView bytes = viewOf(out);
    return {bytes.begin(), bytes.end()};
}

}  // namespace vh::demo
