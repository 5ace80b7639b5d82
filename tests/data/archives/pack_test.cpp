/*
 * Packs files in memory and checks the result word by word, then through Archive and MountSet. The
 * first test fixes the layout: a header of 28 bytes, the data, the names, the records. The others
 * check the order in which entries come back, which of several equal names is read, and the limits
 * at which pack throws.
 */
#include "data/archives/pack.h"

#include "data/archives/archive.h"
#include "data/archives/mount_set.h"
#include "tests/support/temp_folder.h"

#include <gtest/gtest.h>

namespace vh::hpi {
namespace {

Bytes bytesOf(std::string_view text) { return {text.begin(), text.end()}; }

TEST(Pack, KeepsItsFormToTheByte) {
    const auto words = [](const Bytes& bytes, std::size_t from, std::size_t count) {
        std::vector<std::uint32_t> result;
        // u32At has to cope with odd offsets, as the records start at 29 or 38 here.
        for (std::size_t i = 0; i < count; ++i) result.push_back(u32At(bytes, from + 4 * i));
        return result;
    };
    const Bytes empty = pack({}, 0);
    // 28 bytes of header, one zero byte for the root's empty name and a root record of 20.
    EXPECT_EQ(empty.size(), 49u);
    EXPECT_EQ(words(empty, 4, 6), (std::vector<std::uint32_t>{0x20000, 29, 20, 28, 1, 28}));
    EXPECT_EQ(words(empty, 29, 5), (std::vector<std::uint32_t>{0, 20, 0, 20, 0}));

    const Bytes one = pack({{"a.txt", bytesOf("abc")}}, 7);
    // 28 of header, 3 of data, 7 of names and 44 of records. The names start at 31 and the records
    // at 38.
    EXPECT_EQ(one.size(), 82u);
    EXPECT_EQ(words(one, 8, 5), (std::vector<std::uint32_t>{38, 44, 31, 7, 28}));
    EXPECT_EQ(std::string(one.begin() + 28, one.begin() + 38), std::string("abc\0a.txt\0", 10));
    // The root's five words, then the file's six: name at 1, data at 28, 3 bytes long, and the tag
    // 7 as the fifth.
    EXPECT_EQ(words(one, 38, 11), (std::vector<std::uint32_t>{0, 20, 0, 20, 1, 1, 28, 3, 0, 7, 0}));
}

TEST(Pack, ReadsBackInDirectoryOrder) {
    const test::TempFolder folder;
    const std::vector<PackFile> files = {{"maps/Foo.tnt", bytesOf("terrain")},
                                         {"anims/a.gaf", bytesOf("a")},
                                         {"Maps/Foo.tnt", bytesOf("other")},
                                         {"maps", bytesOf("file")},
                                         {"maps/deep/a.gaf", {}},
                                         {"maps/Foo.tnt", bytesOf("again")},
                                         {"anims/", bytesOf("nameless")}};
    const Archive archive(folder.write("a.kmp", pack(files, 0)));
    std::string listing;
    for (const Entry& entry : archive.entries)
        if (!entry.isDirectory) {
            const Bytes bytes = archive.read(entry);
            listing += entry.name + "=" + std::string(bytes.begin(), bytes.end()) + " ";
        }
    // Folders come in byte order, so Maps and maps stay apart, and a folder's subfolders come
    // before its own files. Files of one folder keep the order given, duplicates included, and
    // those of the root come last.
    EXPECT_EQ(listing,
              "Maps/Foo.tnt=other anims/a.gaf=a anims/=nameless maps/deep/a.gaf= maps/Foo.tnt=terrain "
              "maps/Foo.tnt=again "
              "maps=file ");
}

TEST(Pack, RanksEntriesOfOneNameByTheirTag) {
    const test::TempFolder folder;
    folder.write("a.kmp", pack({{"x", bytesOf("seven")}, {"y", bytesOf("a")}}, 7));
    folder.write("b.kmp", pack({{"x", bytesOf("five")}}, 5));
    folder.write("c.kmp", pack({{"y", bytesOf("c")}, {"Y", bytesOf("C")}}, 7));
    const MountSet set(folder.path, {.extensions = {".kmp"}});
    // The tag 7 beats 5.
    EXPECT_EQ(set.read("x"), bytesOf("seven"));
    // Both archives give y the tag 7, and the tie goes to a.kmp.
    EXPECT_EQ(set.read("y"), bytesOf("a"));
}

TEST(Pack, RefusesWhatNoReaderWouldOpen) {
    std::string deep;
    for (int i = 0; i < 64; ++i) deep += "a/";
    const test::TempFolder folder;
    // 64 nested folders are the most that pass, and with the file they make 65 entries.
    EXPECT_EQ(Archive(folder.write("a.kmp", pack({{deep + "x", {}}}, 0))).entries.size(), 65u);
    // One folder too many, a path one byte over 4096, and a zero byte, which would end the stored
    // name early.
    for (const std::string& name : {deep + "a/x", std::string(4097, 'x'), std::string("a\0b", 3)})
        EXPECT_THROW(pack({{name, {}}}, 0), std::runtime_error);
}

}  // namespace
}  // namespace vh::hpi
