/*
 * Builds the whole set of files in memory and hands that one set to up to three writers: the
 * installation itself and, if asked for, the pictures and the loose files. Trouble on the way
 * travels as an exception to main, which prints it to stderr and returns 1. Help and success
 * return 0.
 */
#include "demo/installation.h"

#include <cstdio>
#include <stdexcept>

using namespace vh::demo;

namespace {

// Ends in a colon because main prints the group names right behind it, and then the remaining
// options.
constexpr const char* usage =
    "usage: vhdemo <folder> [--only <group>,...] [--sheets <folder>] [--unpacked <folder>]\n"
    "\n"
    "Writes the demo installation: a small, complete game in the formats of the classic one.\n"
    "\n"
    "  --only <group>,...   only these groups of files:";

struct Options {
    std::string folder, sheets, unpacked, only;
    bool help = false;
};

Options readOptions(int count, char** words) {
    Options options;
    for (int i = 1; i < count; ++i) {
        const std::string_view word = words[i];
        // Steps `i` onto the value, so that the loop does not read it again as a word of its own.
        // The value is taken as it stands: `--only --help` asks for a group called --help.
        const auto value = [&] {
            if (i + 1 == count) throw std::runtime_error(std::string(word) + " needs a value; try --help");
            return words[++i];
        };
        if (word == "--help") options.help = true;
        else if (word == "--only") options.only = value();
        else if (word == "--sheets") options.sheets = value();
        else if (word == "--unpacked") options.unpacked = value();
        else if (word.starts_with("-"))
            throw std::runtime_error("unknown option " + std::string(word) + "; try --help");
        else if (options.folder.empty()) options.folder = word;
        else throw std::runtime_error("one folder is enough, but there is also " + std::string(word));
    }
    // Checked after the last word, so that --help works without a folder.
    if (options.folder.empty() && !options.help)
        throw std::runtime_error("name the folder to write; try --help");
    return options;
}

}  // namespace

int main(int count, char** words) {
    try {
        const Options options = readOptions(count, words);
        if (options.help) {
            std::fputs(usage, stdout);
            for (const Group& group : groups())
                std::printf(" %.*s", static_cast<int>(group.name.size()), group.name.data());
            std::puts(
                "\n  --sheets <folder>    also pictures of everything"
                "\n  --unpacked <folder>  also every file by itself, to begin a mod with");
            return 0;
        }
        const Files files = makeFiles(options.only);
        writeInstallation(files, options.folder);
        if (!options.sheets.empty()) drawSheets(files, options.sheets);
        if (!options.unpacked.empty()) writeUnpacked(files, options.unpacked);
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "vhdemo: %s\n", error.what());
        return 1;
    }
}
