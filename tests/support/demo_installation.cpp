#include "demo/installation.h"
#include "tests/support/data_set.h"
#include "tests/support/temp_folder.h"

#include <cstdlib>

namespace vh::test {

namespace {

// For a test program that was started by hand; ctest names the folder that it has already written.
struct OwnInstallation {
    TempFolder folder;
    OwnInstallation() { demo::writeInstallation(demo::makeFiles(), folder.path); }
};

}  // namespace

const std::filesystem::path& demoInstallation() {
    if (const char* given = std::getenv("VH_TEST_INSTALLATION")) {
        static const std::filesystem::path path = given;
        return path;
    }
    static const OwnInstallation own;
    return own.folder.path;
}

}  // namespace vh::test
