#include "data/text/tdf.h"

#include "base/ascii.h"
#include "base/files.h"
#include "base/numbers.h"
#include "platform/numbers.h"

#include <algorithm>
#include <optional>

namespace vh::tdf {

namespace {

// The tree is charged by an estimate: what the containers take for an entry, and the text by its length.
constexpr std::uint64_t sectionCost = 760;
constexpr std::uint64_t itemCost = 256;
constexpr std::uint64_t sectionNameByteCost = 8;
constexpr std::uint64_t itemByteCost = 4;

// A top-level section and 32 within it.
constexpr int maxDepth = 33;

constexpr std::size_t stopInterval = 4096;

// Some texts come from machines that end a line with the first of these alone.
bool isLineEnd(char c) { return c == '\r' || c == '\n'; }

// The old system's end mark and the zeros behind it are as good as blanks.
bool isBlank(char c) { return static_cast<unsigned char>(c) <= ' '; }
bool isTrimmed(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

std::string_view trim(std::string_view text) {
    while (!text.empty() && isTrimmed(text.front())) text.remove_prefix(1);
    while (!text.empty() && isTrimmed(text.back())) text.remove_suffix(1);
    return text;
}

// The game's texts were written by hand for years, and nobody noticed a brace that did no harm. So whatever
// stands between sections is skipped, what is open at the end is closed there, and no complete section is
// lost.
class Parser {
  public:
    // A text that lacks a brace in its middle has all that follows inside the section that was never closed.
    // `ByIndent` tells by the indentation that a section ends where the next one of its rank begins.
    enum class Closing { ByBrace, ByIndent };

    Parser(std::string_view source, std::string_view sourceName, const ParseLimits& given, ParseUsage& used,
           Closing way)
        : text(source), name(sourceName), limits(given), usage(used), closing(way) {}

    Node parse() {
        Node root;
        std::size_t firstStray = text.npos;
        for (skipBlanks(); pos < text.size(); skipBlanks()) {
            const std::size_t at = pos;
            if (text[at] == '[') {
                if (parseSection(root, 0)) continue;
            } else {
                strayBrace |= text[at] == '}';
                advance(at + 1);
            }
            firstStray = std::min(firstStray, at);
        }
        if (root.children.empty() && firstStray != text.npos) {
            pos = firstStray;
            fail("expected section");
        }
        return root;
    }

    bool endedInSection() const { return openAtEnd; }
    bool hadStrayBrace() const { return strayBrace; }

  private:
    std::string_view text;
    std::string_view name;
    const ParseLimits& limits;
    ParseUsage& usage;
    Closing closing;
    std::size_t pos = 0;
    bool commentsEnd = true;  // "*/" may still follow
    bool openAtEnd = false, strayBrace = false;

    [[noreturn]] void fail(std::string_view reason) const {
        const auto line = 1 + std::count(text.begin(), text.begin() + static_cast<std::ptrdiff_t>(pos), '\n');
        throw std::runtime_error(std::string(name) + ":" + std::to_string(line) + ": " + std::string(reason));
    }

    [[noreturn]] void refuse(std::string_view reason) const {
        throw ParseLimitError(std::string(name) + ": " + std::string(reason));
    }

    void charge(std::uint64_t bytes) {
        if (usage.bytes > limits.maxBytes || bytes > limits.maxBytes - usage.bytes)
            refuse("parsed memory limit exceeded");
        usage.bytes += bytes;
    }

    // The one way forward, so that a parse that is no longer wanted ends soon.
    void advance(std::size_t to) {
        const std::size_t nextLook = (pos + stopInterval - 1) / stopInterval * stopInterval;
        if (nextLook < to && isStopped(limits.stop)) refuse("parsing cancelled");
        pos = to;
    }

    bool startsWith(std::string_view token, std::size_t at) const {
        return text.substr(at, token.size()) == token;
    }

    // The place of the next of these characters, or the end of the text.
    std::size_t next(std::string_view characters, std::size_t from) const {
        return std::min(text.find_first_of(characters, from), text.size());
    }

    void skipBlanks() {
        while (pos < text.size()) {
            if (isBlank(text[pos])) {
                std::size_t end = pos + 1;
                while (end < text.size() && isBlank(text[end])) ++end;
                advance(end);
            } else if (startsWith("//", pos)) {
                advance(next("\r\n", pos));
            } else if (startsWith("/*", pos)) {
                const std::size_t end = commentsEnd ? text.find("*/", pos + 2) : text.npos;
                commentsEnd = end != text.npos;
                // One that never ends is worth its line, not the rest of the text.
                advance(commentsEnd ? end + 2 : next("\r\n", pos));
            } else {
                return;
            }
        }
    }

    // At "[": the header of a section and its body. Returns false, behind the header, when there is no body.
    bool parseSection(Node& parent, int depth) {
        if (++usage.sections > limits.maxSections || ++usage.nodes > limits.maxNodes)
            refuse("section/node limit exceeded");
        charge(sectionCost);
        const std::size_t header = pos, begin = pos + 1;
        const std::size_t end = next("]{[\r\n", begin);
        charge((end - begin) * sectionNameByteCost);
        advance(std::min(text.find_first_not_of(']', end), text.size()));

        skipBlanks();
        if (pos < text.size() && text[pos] == '{') advance(pos + 1);
        else if (!bodyFollows(header)) return false;  // a word in brackets
        if (depth == maxDepth) fail("sections nested too deep");
        Node section;
        parseBody(section, depth, indentOf(header));
        attach(parent, lowered(trim(text.substr(begin, end - begin))), std::move(section));
        return true;
    }

    // Whether the brace of this header was only forgotten: an item stands behind it, or a header further in.
    bool bodyFollows(std::size_t header) const {
        const std::size_t mark = next("=;[]{}", pos);
        if (mark == text.size()) return false;
        return text[mark] == '=' ||
               (mark == pos && text[mark] == '[' && indentOf(header) && isWithin(indentOf(header)));
    }

    // How far from the edge the first word of a line stands; nothing for any other word.
    std::optional<std::size_t> indentOf(std::size_t at) const {
        std::size_t start = at;
        while (start > 0 && (text[start - 1] == ' ' || text[start - 1] == '\t')) --start;
        if (start > 0 && !isLineEnd(text[start - 1])) return {};
        return at - start;
    }

    // Whether the header here stands further in than that of the section around it.
    bool isWithin(std::optional<std::size_t> outer) const {
        const std::optional<std::size_t> own = indentOf(pos);
        return !own || !outer || *own > *outer;
    }

    void parseBody(Node& section, int depth, std::optional<std::size_t> indent) {
        for (;;) {
            skipBlanks();
            if (pos == text.size()) {
                openAtEnd = true;
                return;
            }
            switch (text[pos]) {
                case '}':
                    advance(pos + 1);
                    return;
                case '[':
                    if (closing == Closing::ByIndent && !isWithin(indent)) return;
                    parseSection(section, depth + 1);
                    break;
                case ';':
                    advance(pos + 1);
                    break;
                default:
                    parseItem(section);
            }
        }
    }

    void parseItem(Node& section) {
        if (++usage.nodes > limits.maxNodes) refuse("node limit exceeded");
        charge(itemCost);

        const std::size_t keyBegin = pos;
        const std::size_t keyEnd = next("=}[", keyBegin);
        charge((keyEnd - keyBegin) * itemByteCost);
        advance(keyEnd);
        if (keyEnd == text.size() || text[keyEnd] != '=') return;

        const std::size_t begin = keyEnd + 1;
        const std::size_t end = valueEnd(begin);
        charge((end - begin) * itemByteCost);
        advance(end < text.size() && text[end] == ';' ? end + 1 : end);
        section.values.insert_or_assign(lowered(keyIn(text.substr(keyBegin, keyEnd - keyBegin))),
                                        std::string(trim(text.substr(begin, end - begin))));
    }

    // A line that has lost its "=", or the end of a comment within a comment, must not spoil the next item.
    static std::string_view keyIn(std::string_view words) {
        words = trim(words);
        if (const std::size_t comment = words.rfind("*/"); comment != words.npos)
            words.remove_prefix(comment + 2);
        words.remove_prefix(words.find_last_of("\r\n;{") + 1);
        return trim(words);
    }

    std::size_t valueEnd(std::size_t at) const {
        // "k=}" gives k the value "}". Retail files rest on it.
        while (at < text.size() && (text[at] == ' ' || text[at] == '\t')) ++at;
        if (at < text.size() && text[at] == '}') ++at;
        while (at < text.size()) {
            const char c = text[at];
            if (isLineEnd(c) || c == ';' || c == '}' || (c == '/' && startsWith("//", at))) break;
            ++at;
        }
        return at;
    }

    static void attach(Node& parent, std::string key, Node&& section) {
        const auto [found, isFirst] = parent.children.try_emplace(key, std::move(section));
        if (isFirst) {
            parent.childNames.push_back(key);
            parent.childOrder.push_back({std::move(key), -1});
        } else {
            parent.childOrder.push_back(
                {std::move(key), static_cast<std::int32_t>(parent.repeatedChildren.size())});
            parent.repeatedChildren.push_back(std::move(section));
        }
    }
};

std::optional<double> numberIn(const std::string* value) {
    if (!value) return {};
    const char* end = nullptr;
    const double number = numberAt(value->c_str(), &end);
    if (end == value->c_str()) return {};
    return number;
}

}  // namespace

const std::string* Node::value(std::string_view key) const {
    const auto found = values.find(lowered(key));
    return found == values.end() ? nullptr : &found->second;
}

std::string Node::valueOr(std::string_view key, std::string_view fallback) const {
    const std::string* text = value(key);
    return text ? *text : std::string(fallback);
}

double Node::numberOr(std::string_view key, double fallback) const {
    return numberIn(value(key)).value_or(fallback);
}

std::int32_t Node::intOr(std::string_view key, double fallback) const {
    return toInt32(numberOr(key, fallback));
}

const Node* Node::child(std::string_view name) const {
    const auto found = children.find(lowered(name));
    return found == children.end() ? nullptr : &found->second;
}

std::vector<std::pair<std::string_view, const Node*>> Node::orderedChildren() const {
    std::vector<std::pair<std::string_view, const Node*>> ordered;
    ordered.reserve(childOrder.size());
    for (const ChildRef& ref : childOrder)
        ordered.emplace_back(ref.name, ref.index < 0
                                           ? &children.at(ref.name)
                                           : &repeatedChildren[static_cast<std::size_t>(ref.index)]);
    return ordered;
}

Node parseText(ByteView text, std::string_view name, ParseLimits limits) {
    const std::string_view source(reinterpret_cast<const char*>(text.data()), text.size());
    ParseUsage own;
    ParseUsage& usage = limits.usage ? *limits.usage : own;
    const ParseUsage before = usage;
    Parser parser(source, name, limits, usage, Parser::Closing::ByBrace);
    Node root = parser.parse();
    if (!parser.endedInSection()) return root;

    // The indentation is right about where a brace is missing if all the others then have their section.
    usage = before;
    Parser indented(source, name, limits, usage, Parser::Closing::ByIndent);
    Node other = indented.parse();
    return indented.hadStrayBrace() ? root : other;
}

Node parse(const std::filesystem::path& file) { return parseText(readFile(file), utf8(file)); }

}  // namespace vh::tdf
