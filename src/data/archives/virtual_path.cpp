#include "data/archives/virtual_path.h"

#include "base/ascii.h"
#include "base/utf8.h"

#include <algorithm>
#include <system_error>

namespace vh::vpath {

namespace {

constexpr char keyed(char c) { return c == '\\' ? '/' : lowered(c); }

}  // namespace

std::string key(std::string path) {
    for (char& c : path) c = keyed(c);
    if (path.starts_with('/')) path.erase(0, 1);
    return path;
}

bool hasKey(std::string_view path, std::string_view key) {
    if (!path.empty() && keyed(path.front()) == '/') path.remove_prefix(1);
    return std::ranges::equal(path, key, {}, keyed);
}

std::string_view filename(std::string_view path) { return path.substr(path.find_last_of("/\\") + 1); }

namespace {

// Length of the extension with its dot; 0 = none. ".profile" and ".." are whole names.
std::size_t extensionLength(std::string_view path) {
    const std::string_view name = filename(path);
    const std::size_t dot = name.rfind('.');
    if (dot == std::string_view::npos || dot == 0 || name == "..") return 0;
    return name.size() - dot;
}

}  // namespace

std::string extension(std::string_view path) {
    return lowered(path.substr(path.size() - extensionLength(path)));
}

std::string stem(std::string_view path) {
    std::string_view name = filename(path);
    name.remove_suffix(extensionLength(path));
    return std::string(name);
}

std::string replaceExtension(std::string_view path, std::string_view extension) {
    path.remove_suffix(extensionLength(path));
    std::string result(path);
    if (!extension.empty() && extension.front() != '.') result += '.';
    return result += extension;
}

}  // namespace vh::vpath

namespace vh {

namespace {

// Well-formed as Unicode defines it: no overlong forms, no surrogates, nothing above U+10FFFF.
bool isUtf8(std::string_view text) {
    while (!text.empty()) {
        // A replacement character that really stands in the text takes three bytes, a stray byte only itself.
        const std::size_t before = text.size();
        if (takeCharacter(text) == replacementCharacter && before - text.size() == 1) return false;
    }
    return true;
}

}  // namespace

std::filesystem::path u8path(std::string_view text) {
    if (!isUtf8(text))
        throw std::filesystem::filesystem_error("not a UTF-8 path",
                                                std::make_error_code(std::errc::illegal_byte_sequence));
    return std::u8string(text.begin(), text.end());
}

}  // namespace vh
