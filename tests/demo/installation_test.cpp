/*
 * Writes demo installations into temporary folders and checks the bytes, file names and error
 * messages that come out. Most of the tests share one small set of files, built once and only read
 * afterwards. Where a refusal is expected, a helper turns the exception into its message. Each
 * test that writes has temporary folders of its own, so the tests can run in any order.
 */
#include "demo/installation.h"

#include "base/files.h"
#include "tests/support/expected_digests.h"
#include "tests/support/new_state.h"
#include "tests/support/temp_folder.h"

#include <fstream>
#include <gtest/gtest.h>

namespace vh::demo {
namespace {

namespace fs = std::filesystem;

// The lambda runs at the first call only. Later calls get the same object, so two archives made
// from it can differ only through the writing.
const Files& someFiles() {
    static const Files files = [] {
        Files made;
        addTexts(made);
        return made;
    }();
    return files;
}

// An empty result means that nothing was thrown, and a search for the expected message then fails
// too.
std::string failure(const fs::path& folder) {
    try {
        writeInstallation(someFiles(), folder);
    } catch (const std::exception& error) {
        return error.what();
    }
    return "";
}

TEST(Installation, IsTheSameEveryTime) {
    const test::TempFolder first, second;
    writeInstallation(someFiles(), first.path);
    writeInstallation(someFiles(), second.path);
    writeInstallation(someFiles(), second.path);  // over an older one
    EXPECT_EQ(readFile(first.path / "varnho1.hpi"), readFile(second.path / "varnho1.hpi"));
}

TEST(Installation, HasTheDataOfTheExpectedDigests) {
    EXPECT_EQ(test::demoDigest(), test::expected::demoData)
        << "The demo's units, weapons, features or maps have changed, so the matches that other tests play "
           "on it "
           "end in other states.\nThat is as it should be: write the new numbers into "
           "tests/support/expected_digests.h, this one too.";
}

TEST(Installation, AFolderIsUnpackedOnceHoweverItIsSpelled) {
    const test::TempFolder folder;
    writeUnpacked({{"Weapons/BLASTS.TDF", {}}, {"weapons/guns.tdf", {}}}, folder.path);
    for (const char* const name : {"blasts.tdf", "guns.tdf"})
        EXPECT_TRUE(fs::exists(folder.path / "weapons" / name)) << name;
}

TEST(Installation, RefusesTheFolderOfARealGame) {
    const test::TempFolder folder;
    // Differs from the written varnho1.hpi in case alone, so on Linux a look-up by exact name
    // would miss it.
    folder.write("VARNHO1.HPI", "somebody's own");
    EXPECT_NE(failure(folder.path).find("holds an installation that is not the demo"), std::string::npos);
    // Only the file from above may be there: the refusal has to come before anything is written.
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 1);
}

TEST(Installation, NamesTheFolderThatCannotBe) {
    const test::TempFolder folder;
    const fs::path file = folder.write("file", "");
    EXPECT_NE(failure(file / "demo").find("cannot create the folder " + (file / "demo").string()),
              std::string::npos);
}

#ifdef __linux__
TEST(Installation, KeepsTheOldOneWhenTheDiskIsFull) {
    const test::TempFolder folder;
    writeInstallation(someFiles(), folder.path);
    const Bytes old = readFile(folder.path / "varnho1.hpi");

    // /dev/full can be opened but fails each write for lack of space, so the new archive breaks
    // off without a disk being filled.
    fs::create_symlink("/dev/full", folder.path / "varnho1.hpi.part");
    EXPECT_EQ(failure(folder.path),
              "cannot write " + (folder.path / "varnho1.hpi").string() + ": No space left on device");
    EXPECT_EQ(readFile(folder.path / "varnho1.hpi"), old);
    for (const fs::directory_entry& entry : fs::directory_iterator(folder.path))
        EXPECT_NE(entry.path().extension(), ".part");
}
#endif

}  // namespace
}  // namespace vh::demo
