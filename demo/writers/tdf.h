#pragma once

#include "base/bytes.h"

#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vh::demo {

struct TdfSection {
    std::string name;
    std::vector<std::pair<std::string, std::string>> values = {};
    std::vector<TdfSection> sections = {};

    void add(std::string_view key, std::string_view value) { values.emplace_back(key, value); }
    void add(std::string_view key, double value);  // at most four decimals
    void addAll(std::string_view items);           // "key=value;" each
};

// A number that only a text decides: the same on every machine.
std::uint32_t seedOf(std::string_view text);

// Real data files were typed by many hands and read by forgiving programs. The path of a file decides by
// whose hand it is: letter case of the keys, line ends, comments, fractions without their zero.
Bytes writeTdf(std::string_view path, std::span<const TdfSection> sections);

}  // namespace vh::demo
