#include "tests/support/foreign_installation.h"

#include "base/ascii.h"
#include "base/strings.h"
#include "data/archives/installation.h"
#include "data/archives/pack.h"
#include "data/archives/virtual_path.h"
#include "tests/support/data_set.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <string>
#include <vector>

namespace vh::test {
namespace {

// A new name is as long as the old one, so that it is written over it.
using Names = std::map<std::string, std::string, std::less<>>;

constexpr std::size_t unitNameLength = 6;

Names newNames(const hpi::Vfs& demo) {
    Names names{{"tar", "kel"},
                {"scr", "vor"},
                {"tarn", "kelm"},
                {"scree", "voord"},
                {"alderbrook", "ottermoors"},
                {"broadlevels", "wideflatten"},
                {"plainfield", "smallcroft"}};
    for (const std::string& file : demo.list("units")) {
        const std::string unit = lowered(vpath::stem(file));
        names[unit] = names.at(unit.substr(0, 3)) + std::string(unit.rbegin(), unit.rbegin() + 3);
    }
    return names;
}

// Renames whole words, and those that begin with a unit's name, such as "tarfac1".
template <class Text>
Text renamed(Text text, const Names& names) {
    const auto isLetter = [](unsigned char c) { return std::isalpha(c) != 0; };
    for (auto first = text.begin(); (first = std::find_if(first, text.end(), isLetter)) != text.end();) {
        const auto last = std::find_if_not(first, text.end(), isLetter);
        const std::string word = lowered(std::string(first, last));
        auto found = names.find(word);
        if (found == names.end()) found = names.find(word.substr(0, unitNameLength));
        if (found != names.end()) std::ranges::copy(raised(found->second), first);
        first = last;
    }
    return text;
}

bool isOptional(const std::string& path) {
    constexpr std::string_view parts[] = {
        "meteor.tdf", "ainames.tdf", "translate/", "vismasks.gaf", "fog.gaf",   "palette.shd", "palette.lht",
        ".fnt",       "music/",      "glamour/",   "camps/",       "sections/", "unitpics/"};
    return std::ranges::any_of(parts, [&](std::string_view part) { return path.find(part) != path.npos; });
}

bool holdsNames(const std::string& path) {
    constexpr std::string_view endings[] = {".tdf", ".fbi", ".gui", ".ota", ".txt"};
    return std::ranges::count(endings, vpath::extension(path)) != 0;
}

}  // namespace

void writeForeignInstallation(const TempFolder& folder) {
    const hpi::Vfs demo = hpi::mountRetailRoot(demoInstallation(), {}, {});
    const Names names = newNames(demo);
    std::vector<hpi::PackFile> files;
    for (const std::string& listed : demo.list("")) {
        const std::string path = lowered(listed);
        if (isOptional(path)) continue;
        files.push_back({raised(renamed(path, names)),
                         holdsNames(path) ? renamed(demo.read(path), names) : demo.read(path)});
    }
    folder.write("VARNHO1.HPI", hpi::pack(files, 0));
}

}  // namespace vh::test
