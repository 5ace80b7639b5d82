#include "tests/support/rough_installation.h"

#include "data/archives/installation.h"
#include "tests/support/data_set.h"

#include <fstream>
#include <stdexcept>

namespace vh::test {
namespace {

using File = hpi::PackFile;

void append(File& file, std::string_view text) {
    file.bytes.insert(file.bytes.end(), text.begin(), text.end());
}

void prepend(File& file, std::string_view text) {
    file.bytes.insert(file.bytes.begin(), text.begin(), text.end());
}

// The file ends before its last closing brace.
void loseLastBrace(File& file) {
    while (!file.bytes.empty() && file.bytes.back() != '}') file.bytes.pop_back();
    if (!file.bytes.empty()) file.bytes.pop_back();
}

void leaveOut(File& file) { file.name.clear(); }

constexpr Edit edits[] = {
    {"gamedata/sidedata.tdf", "ends with the end mark of DOS", [](File& file) { append(file, "\x1A"); }},
    {"gamedata/moveinfo.tdf", "has a brace too many", [](File& file) { append(file, "\r\n}\r\n"); }},
    {"gamedata/los.tdf", "lacks its last brace", loseLastBrace},
    {"weapons/*.tdf", "begins with a headline that is no comment",
     [](File& file) { prepend(file, "All my weapons, version 1.2 [beta]\r\n\r\n"); }},
    {"gamedata/ainames.tdf", "is missing", leaveOut},
};

bool matches(std::string_view path, std::string_view pattern) {
    const std::size_t star = pattern.find('*');
    if (star == pattern.npos) return path == pattern;
    const std::string_view start = pattern.substr(0, star), rest = pattern.substr(star + 1);
    if (!path.starts_with(start)) return false;
    for (std::size_t at = start.size(); at <= path.size(); ++at)
        if (matches(path.substr(at), rest)) return true;
    return false;
}

}  // namespace

std::span<const Edit> roughEdits() { return edits; }

void writeRoughInstallation(const std::filesystem::path& folder) {
    const hpi::Vfs demo = hpi::mountRetailRoot(demoInstallation(), {}, {});
    std::vector<File> files;
    std::vector<bool> used(std::size(edits));
    for (const std::string& path : demo.list("")) {
        const std::string key = hpi::MountSet::key(path);
        if (key.starts_with("music/")) continue;  // does not belong into an archive
        File file{path, demo.read(path)};
        for (std::size_t i = 0; i < std::size(edits); ++i)
            if (matches(key, edits[i].files)) {
                edits[i].apply(file);
                used[i] = true;
            }
        if (!file.name.empty()) files.push_back(std::move(file));
    }
    for (std::size_t i = 0; i < std::size(edits); ++i)
        if (!used[i]) throw std::logic_error("the demo has no file " + std::string(edits[i].files));

    const Bytes archive = hpi::pack(files, 0);
    std::ofstream(folder / "VARNHO1.HPI", std::ios::binary)
        .write(reinterpret_cast<const char*>(archive.data()), static_cast<std::streamsize>(archive.size()));
}

}  // namespace vh::test
