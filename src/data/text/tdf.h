#pragma once

#include "base/bytes.h"
#include "base/stop_token.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <stdexcept>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vh::tdf {

// Running totals, which several parses in a row may share.
struct ParseUsage {
    std::uint64_t sections = 0;
    std::uint64_t nodes = 0;
    std::uint64_t bytes = 0;
};

struct ParseLimits {
    std::uint64_t maxSections = 65536;
    std::uint64_t maxNodes = 262144;
    std::uint64_t maxBytes = 64 << 20;  // of estimated tree memory
    StopToken stop = {};
    ParseUsage* usage = nullptr;  // null: this parse counts for itself
};

// A text that is too big, or a parse that was told to stop; a broken text is a plain runtime error.
class ParseLimitError : public std::runtime_error {
    using std::runtime_error::runtime_error;
};

// One section of a text file. Keys and section names are lower case; the last value of a key counts, and the
// first section of a name.
struct Node {
    struct ChildRef {
        std::string name;
        std::int32_t index = -1;  // into repeatedChildren; -1 = the one in children
    };

    std::map<std::string, std::string> values;
    std::map<std::string, Node> children;
    std::vector<std::string> childNames;  // each name once, in order of first appearance
    std::vector<ChildRef> childOrder;     // every section in text order
    std::vector<Node> repeatedChildren;

    const std::string* value(std::string_view key) const;
    std::string valueOr(std::string_view key, std::string_view fallback) const;
    double numberOr(std::string_view key, double fallback) const;
    std::int32_t intOr(std::string_view key, double fallback) const;  // truncated, saturated
    const Node* child(std::string_view name) const;
    std::vector<std::pair<std::string_view, const Node*>> orderedChildren() const;
};

// `name` stands in front of every error text.
Node parseText(ByteView text, std::string_view name, ParseLimits limits = {});
Node parse(const std::filesystem::path& file);

}  // namespace vh::tdf
