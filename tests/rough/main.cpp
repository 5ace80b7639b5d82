#include "tests/support/rough_installation.h"

#include <cstdio>
#include <exception>
#include <string>

// Writes the rough installation for whoever wants to play on it, and says what is wrong with it.
int main(int count, char** words) {
    if (count != 2 || words[1][0] == '-') {
        std::fputs("usage: vhrough <folder>\n\nWrites the demo as many hands would have left it.\n", stderr);
        return 1;
    }
    try {
        std::filesystem::create_directories(words[1]);
        vh::test::writeRoughInstallation(words[1]);
        for (const vh::test::Edit& edit : vh::test::roughEdits())
            std::printf("%s %s\n", std::string(edit.files).c_str(), std::string(edit.deed).c_str());
        return 0;
    } catch (const std::exception& error) {
        std::fprintf(stderr, "vhrough: %s\n", error.what());
        return 1;
    }
}
