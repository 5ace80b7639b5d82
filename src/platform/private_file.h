#pragma once

#include "base/bytes.h"

#include <filesystem>

namespace vh::platform {

// Gives the file this content and lets only its owner read it. Whenever the machine stops, the file is either
// the old one or the new one, whole. It goes by way of <file>.tmp, which is made anew and so neither follows
// a link nor keeps the rights of a file that was left there. Throws a text that names the step that failed.
void replacePrivateFile(const std::filesystem::path& file, ByteView content);

}  // namespace vh::platform
