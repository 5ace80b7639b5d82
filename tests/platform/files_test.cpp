/*
 * Checks the file helpers on names outside ASCII: locked files, replacement of whole files and
 * reading at a given place. Each test gets a fresh temporary folder with two paths, and the
 * content is read back by an ordinary read.
 */
#include "base/files.h"

#include "platform/locked_file.h"
#include "platform/open_file.h"
#include "platform/private_file.h"
#include "platform/replace_file.h"
#include "tests/support/temp_folder.h"

#include <array>
#include <gtest/gtest.h>

namespace vh::platform {
namespace {

namespace fs = std::filesystem;

// No code page of Windows can spell this name.
struct Files : testing::Test {
    // Must stay the first member, since both paths are built from it.
    const test::TempFolder folder;
    const fs::path file = folder.path / u8"Grüße 日本.part", other = folder.path / u8"Grüße 日本";
};

std::string textOf(const fs::path& file) {
    const Bytes bytes = readFile(file);
    return {bytes.begin(), bytes.end()};
}

TEST_F(Files, ALockedOneCanBeReadButNotTakenAlsoUnderItsNewName) {
    auto held = LockedFile::create(file);
    // Cutting the eleven bytes to five leaves "first", which proves both the write and the
    // truncation.
    ASSERT_TRUE(held && held->write(0, viewOf("first ticks")) && held->truncate(5) && held->sync());
    EXPECT_FALSE(LockedFile::create(file));
    EXPECT_FALSE(LockedFile::open(file));
    EXPECT_EQ(textOf(file), "first");

    replacePrivateFile(other, viewOf("older"));
    // A refused rename leaves both files as they were and the lock in force, so the same handle
    // can try again.
    EXPECT_EQ(held->rename(other, IfTaken::Refuse), Renamed::NameTaken);
    EXPECT_EQ(textOf(other), "older");
    EXPECT_EQ(held->rename(other, IfTaken::Replace), Renamed::Done);
    EXPECT_FALSE(fs::exists(file));
    EXPECT_FALSE(LockedFile::open(other));
    EXPECT_EQ(textOf(other), "first");

    // The lock has to be released first, or opening the file would fail as it did above.
    held.reset();
    held = LockedFile::open(other);
    ASSERT_TRUE(held && held->remove());
    // Windows can keep the name of a removed file until its last handle closes, so the folder is
    // looked at after this.
    held.reset();
    EXPECT_TRUE(fs::is_empty(folder.path));
}

TEST_F(Files, AreReplacedWholeAndLeaveNoDraft) {
    // The second text is shorter, so a leftover end of the first would show.
    for (const std::string_view text : {"the first and longer text", "second"}) {
        EXPECT_TRUE(replaceTextFile(file, text));
        replacePrivateFile(other, viewOf(text));
        EXPECT_EQ(textOf(file), text);
        EXPECT_EQ(textOf(other), text);
    }
    EXPECT_EQ(std::distance(fs::directory_iterator(folder.path), {}), 2);
}

TEST_F(Files, AnOpenOneIsReadAtAnyPlaceButNotPastItsEnd) {
    replacePrivateFile(file, viewOf("abcdef"));
    const OpenFile opened(file);
    std::array<std::uint8_t, 2> two{};
    EXPECT_TRUE(opened.read(4, two) && two[0] == 'e');
    // Only one byte is left at place 5, and a read that cannot fill the whole buffer fails.
    EXPECT_FALSE(opened.read(5, two));
}

}  // namespace
}  // namespace vh::platform
