/*
 * Writes the text to a draft beside the file, commits it to disk and only then moves it over the
 * old one.
 */
#include "platform/replace_file.h"

#define WIN32_LEAN_AND_MEAN
#include <cstdio>
#include <io.h>
#include <string>
#include <windows.h>

namespace vh::platform {

bool replaceTextFile(const std::filesystem::path& file, std::string_view text) {
    const std::wstring draft = file.native() + L"." + std::to_wstring(GetCurrentProcessId()) + L".tmp";
    // Mode t writes each \n as \r\n, and N keeps child processes from inheriting the file.
    std::FILE* const out = _wfopen(draft.c_str(), L"wtN");
    if (!out) return false;
    const bool written = std::fwrite(text.data(), 1, text.size(), out) == text.size() &&
                         std::fflush(out) == 0 && _commit(_fileno(out)) == 0;
    if (std::fclose(out) == 0 && written &&
        MoveFileExW(draft.c_str(), file.c_str(), MOVEFILE_REPLACE_EXISTING | MOVEFILE_WRITE_THROUGH))
        return true;
    DeleteFileW(draft.c_str());
    return false;
}

}  // namespace vh::platform
