#pragma once

#include <filesystem>
#include <string>
#include <string_view>

// Game data is named by virtual paths: bytes, in any letter case, with slashes of either kind.
namespace vh::vpath {

// The form in which every index and comparison of data paths holds a name: small letters, slashes, none in
// front. Two paths are the same file exactly when their keys are equal; "." and ".." mean nothing.
std::string key(std::string path);
bool hasKey(std::string_view path, std::string_view key);

std::string_view filename(std::string_view path);
std::string extension(std::string_view path);  // lower case, with its dot
std::string stem(std::string_view path);
std::string replaceExtension(std::string_view path, std::string_view extension);

}  // namespace vh::vpath

namespace vh {

// Throws std::filesystem::filesystem_error when the text is not UTF-8.
std::filesystem::path u8path(std::string_view text);

}  // namespace vh
