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

bool isBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool isTrimmed(char c) { return c == ' ' || c == '\t' || c == '\r' || c == '\n'; }

std::string_view trim(std::string_view text) {
    while (!text.empty() && isTrimmed(text.front())) text.remove_prefix(1);
    while (!text.empty() && isTrimmed(text.back())) text.remove_suffix(1);
    return text;
}

class Parser {
  public:
    Parser(std::string_view source, std::string_view sourceName, const ParseLimits& given)
        : text(source), name(sourceName), limits(given), usage(given.usage ? *given.usage : ownUsage) {}

    Node parse() {
        Node root;
        for (skipBlanks(); pos < text.size(); skipBlanks()) {
            if (text[pos] != '[') fail("expected section");
            parseSection(root, 0);
        }
        return root;
    }

  private:
    std::string_view text;
    std::string_view name;
    const ParseLimits& limits;
    ParseUsage ownUsage;
    ParseUsage& usage;
    std::size_t pos = 0;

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

    void skipBlanks() {
        while (pos < text.size()) {
            if (isBlank(text[pos])) {
                std::size_t end = pos + 1;
                while (end < text.size() && isBlank(text[end])) ++end;
                advance(end);
            } else if (startsWith("//", pos)) {
                advance(std::min(text.find('\n', pos), text.size()));
            } else if (startsWith("/*", pos)) {
                const std::size_t end = text.find("*/", pos + 2);
                advance(end == text.npos ? text.size() : end + 2);
                if (end == text.npos) fail("unterminated comment");
            } else {
                return;
            }
        }
    }

    // At "[": the header of a section and its body.
    void parseSection(Node& parent, int depth) {
        if (++usage.sections > limits.maxSections || ++usage.nodes > limits.maxNodes)
            refuse("section/node limit exceeded");
        charge(sectionCost);
        const std::size_t begin = pos + 1;
        const std::size_t end = std::min(text.find(']', begin), text.size());
        charge((end - begin) * sectionNameByteCost);
        advance(end);
        if (end == text.size()) fail("unterminated section name");
        advance(end + 1);

        Node section;
        parseBody(section, depth);
        attach(parent, lowered(trim(text.substr(begin, end - begin))), std::move(section));
    }

    void parseBody(Node& section, int depth) {
        if (depth == maxDepth) fail("sections nested too deep");
        skipBlanks();
        if (pos == text.size() || text[pos] != '{') fail("expected '{'");
        advance(pos + 1);
        for (;;) {
            skipBlanks();
            if (pos == text.size()) fail("unexpected end of file in section");
            switch (text[pos]) {
                case '}':
                    advance(pos + 1);
                    return;
                case '[':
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

        // Text without "=" is no error: it runs on into the key of the next item.
        const std::size_t keyBegin = pos;
        const std::size_t keyEnd = std::min(text.find_first_of("=}[", keyBegin), text.size());
        charge((keyEnd - keyBegin) * itemByteCost);
        advance(keyEnd);
        if (keyEnd == text.size() || text[keyEnd] != '=') return;

        const std::size_t begin = keyEnd + 1;
        const std::size_t end = valueEnd(begin);
        charge((end - begin) * itemByteCost);
        advance(end < text.size() && text[end] == ';' ? end + 1 : end);
        section.values.insert_or_assign(lowered(trim(text.substr(keyBegin, keyEnd - keyBegin))),
                                        std::string(trim(text.substr(begin, end - begin))));
    }

    std::size_t valueEnd(std::size_t at) const {
        // "k=}" gives k the value "}". Retail files rest on it.
        while (at < text.size() && isTrimmed(text[at]) && text[at] != '\n') ++at;
        if (at < text.size() && text[at] == '}') ++at;
        while (at < text.size()) {
            const char c = text[at];
            if (c == '\n' || c == ';' || c == '}' || (c == '/' && startsWith("//", at))) break;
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
    return Parser({reinterpret_cast<const char*>(text.data()), text.size()}, name, limits).parse();
}

Node parse(const std::filesystem::path& file) { return parseText(readFile(file), utf8(file)); }

}  // namespace vh::tdf
