/*
 * Builds archives in memory, writes them to a temporary folder, opens them with Archive and
 * compares entries, contents and error texts. Sound archives come from the demo packers, while
 * Retail and Bundle lay out the two directory formats by hand, so that one changed field gives one
 * particular fault. Faults in the directory must show when the archive is opened and carry the
 * path of the file; faults in the contents show on reading and carry the name of the entry.
 * errorOf turns both into text that can be compared.
 */
#include "data/archives/archive.h"

#include "data/archives/virtual_path.h"
#include "demo/writers/compression.h"
#include "demo/writers/writers.h"
#include "tests/support/temp_folder.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace vh::hpi {
namespace {

using demo::ArchiveFile;
using demo::Method;
using demo::Writer;

// Compresses well, in runs and in repeated pieces, and differs everywhere.
Bytes contents(std::size_t size) {
    Bytes bytes(size);
    std::uint32_t state = 1;
    for (std::size_t i = 0; i < size; ++i) {
        // A new state every 37 bytes, wrapping at 32 bits. At i = 0 it becomes 1015568748, whose
        // top byte is 60, so bytes 0 to 4 are 60 and bytes 5 to 8 are i >> 6, which is 0.
        if (i % 37 == 0) state = state * 1664525 + 1013904223;
        bytes[i] = i % 9 < 5 ? static_cast<std::uint8_t>(state >> 24) : static_cast<std::uint8_t>(i >> 6);
    }
    return bytes;
}

// Returns the message of a runtime_error, or "no error" when the action succeeds, so a fault that
// goes unnoticed fails the comparison. Exceptions of other types pass through and fail the test.
std::string errorOf(const auto& action) {
    try {
        action();
    } catch (const std::runtime_error& error) {
        return error.what();
    }
    return "no error";
}

// Around the borders of slices, at both ends and across.
void expectEveryPart(const Archive& archive, const Entry& entry, ByteView bytes) {
    const std::size_t size = bytes.size();
    // For 65537 bytes the starts are 0, 21845, 32769, 58256 and 65537. The part of size / 9 = 7281
    // bytes from 58256 ends exactly at the end and crosses offset 65536.
    for (const std::size_t start : {std::size_t{0}, size / 3, size / 2 + 1, size - size / 9, size}) {
        for (const std::size_t length : {std::size_t{0}, std::size_t{1}, size / 9, size / 2}) {
            // start is compared first, because size - start would wrap if start were larger. With
            // empty contents size / 2 + 1 is 1, which is skipped here.
            if (start > size || length > size - start) continue;
            const Bytes part = archive.readPart(entry, start, length);
            EXPECT_TRUE(std::ranges::equal(part, bytes.subspan(start, length)))
                << entry.name << " from " << start << ", " << length;
        }
    }
    // Starting at the very end is allowed for a length of 0, as the loop above has shown, but one
    // byte from there must be refused.
    EXPECT_EQ(errorOf([&] { archive.readPart(entry, size, 1); }), entry.name + ": part out of range");
}

TEST(Archive, ReadsEveryKindOfContents) {
    const test::TempFolder folder;
    // Empty, one byte, exactly 65536, one byte more, and a size that needs several slices.
    const std::vector<Bytes> sizes = {contents(0), contents(1), contents(65536), contents(65537),
                                      contents(300000)};
    std::vector<ArchiveFile> files;
    for (const Bytes& bytes : sizes) {
        const std::string name = std::to_string(bytes.size());
        files.push_back({"Plain/" + name, bytes, {.chunked = false}});
        files.push_back({"Stored/" + name, bytes, {.method = Method::Stored}});
        files.push_back({"Lz77/" + name, bytes, {.method = Method::Lz77, .scrambled = true}});
        // The backslash stays part of the entry's name and makes no folder of its own, which the
        // count of entries below relies on.
        files.push_back({"Zlib/Deep\\" + name, bytes, {.method = Method::Zlib}});
    }
    // A low byte of 0 means plain, whatever the others hold; one of 0xFF scrambles with a key of 0.
    std::vector<Bytes> archives = {demo::packBundle(files)};
    for (const std::uint32_t key : {0x00u, 0x7Du, 0x100u, 0x1FFu})
        archives.push_back(demo::packArchive(files, key));

    for (const Bytes& bytes : archives) {
        const Archive archive(folder.write("a.hpi", bytes));
        for (const ArchiveFile& file : files) {
            const Entry* entry = archive.find(vpath::key(file.path));
            ASSERT_TRUE(entry) << file.path;
            EXPECT_EQ(entry->name, file.path);
            EXPECT_TRUE(std::ranges::equal(archive.read(*entry), file.bytes)) << file.path;
            EXPECT_TRUE(archive.holds(*entry)) << file.path;
            expectEveryPart(archive, *entry, file.bytes);
        }
        // The directory lists folders as entries too: Plain, Stored, Lz77 and Zlib come on top of
        // the files.
        EXPECT_EQ(archive.entries.size(), files.size() + 4);
    }
}

// A retail archive of one file, x, with room for faults. Directory from 20 on, data behind it.
struct Retail {
    std::uint32_t nameOffset = 60, info = 50, compression = 0, dataOffset = 80, size = 4, directoryEnd = 80;
    std::uint32_t entries = 1, folder = 0;
    Bytes data = {'d', 'a', 't', 'a'};

    // Header in bytes 0 to 19, then the directory: the entry count and the offset of the record
    // list at 20, and the one record at 28 with name offset, info offset and folder flag. The info
    // at 50 holds data offset, size and compression, the name is at 60 and the data at 80. The
    // resizes pad with zeros up to these fixed offsets, so a new field must fit in the gaps or the
    // offsets must move with it.
    Bytes pack() const {
        Writer out;
        out.text("HAPI");
        for (const std::uint32_t word : {0x10000u, directoryEnd, 0u, 20u}) out.u32(word);
        for (const std::uint32_t word : {entries, 28u, nameOffset, info}) out.u32(word);
        out.u8(folder);
        out.bytes.resize(50);
        out.u32(dataOffset), out.u32(size), out.u8(compression);
        out.bytes.resize(60);
        out.text("x");
        out.bytes.resize(80);
        out.add(data);
        return out.bytes;
    }
};

TEST(Archive, NamesWhatIsWrongWithADamagedDirectory) {
    const test::TempFolder folder;
    const Bytes good = Retail().pack();
    Bytes savegame = good, stranger = good;
    // The four letters land on the version word, which follows the magic.
    std::ranges::copy(std::string_view("BANK"), savegame.begin() + 4);
    stranger[0] = 'X';
    // A directory end of 85 lies behind the 84 bytes of the file, and 100 records would run past
    // the directory. A name at 80 is just behind the directory and an info at 10 just before it.
    // An info of 20 with the folder flag set leads back to the root, which would never end if it
    // were followed.
    for (const auto& [bytes, text] : std::vector<std::pair<Bytes, std::string>>{
             {{good.begin(), good.begin() + 31}, "too short for an HPI header"},
             {stranger, "not an HPI archive"},
             {savegame, "unsupported HPI version"},
             {Retail{.directoryEnd = 85}.pack(), "the file is incomplete, copy it again"},
             {Retail{.entries = 100}.pack(), "v1 directory offset out of range"},
             {Retail{.nameOffset = 80}.pack(), "v1 directory offset out of range"},
             {Retail{.info = 10}.pack(), "v1 directory offset out of range"},
             {Retail{.info = 20, .folder = 1}.pack(), "v1 directory contains itself"}}) {
        const auto file = folder.write("bad.hpi", bytes);
        EXPECT_EQ(errorOf([&] { Archive{file}; }), file.string() + ": " + text);
    }
    EXPECT_EQ(errorOf([&] { Archive{folder.path / "none.hpi"}; }),
              "cannot open " + (folder.path / "none.hpi").string());
}

// A bundle of one file, x, with room for faults: records from 32 on, names behind them.
struct Bundle {
    std::uint32_t recordStart = 32, nameSize = 3, folders = 0, firstFolder = 0, files = 1, nameOffset = 1;
    std::string names = {'\0', 'x', '\0'};

    // The header takes 32 bytes, the records 44 and the names start at 76. The root record has 20
    // bytes: name, first folder, number of folders, first file, number of files; the file record
    // behind it has 24. The file's data, 4 bytes from 28, is simply the last word of the header,
    // so no data block is needed.
    Bytes pack() const {
        Writer out;
        out.text("HAPI");
        for (const std::uint32_t word : {0x20000u, recordStart, 44u, 76u, nameSize, 28u, 0u}) out.u32(word);
        for (const std::uint32_t word : {0u, firstFolder, folders, 20u, files}) out.u32(word);
        for (const std::uint32_t word : {nameOffset, 28u, 4u, 0u, 0u, 0u}) out.u32(word);
        out.text(names);
        return out.bytes;
    }
};

TEST(Archive, NamesWhatIsWrongWithADamagedBundle) {
    const test::TempFolder folder;
    ASSERT_EQ(Archive(folder.write("good.kmp", Bundle().pack())).entries.at(0).name, "x");
    // The sound bundle has 79 bytes, so four bytes of names from 76 on are one too many. Names
    // that begin with SQSH are taken for a compressed block: alone the tag is too short for a
    // block header, and with 15 bytes of 1 behind it the header is whole but its lengths are far
    // too large. With folders = 1 and firstFolder = 0 the root is its own child.
    for (const auto& [bundle, text] : std::vector<std::pair<Bundle, std::string>>{
             {{.recordStart = 80}, "the file is incomplete, copy it again"},
             {{.nameSize = 4}, "block overruns archive"},
             {{.names = "SQSH"}, "SQSH block overruns archive"},
             {{.names = "SQSH" + std::string(15, '\1')}, "SQSH block overruns archive"},
             {{.folders = 1}, "directory contains itself"},
             {{.folders = 1, .firstFolder = 25}, "dir entry out of range"},
             {{.files = 2}, "file entry out of range"},
             {{.nameOffset = 3}, "name offset out of range"}}) {
        const auto file = folder.write("bad.kmp", bundle.pack());
        EXPECT_EQ(errorOf([&] { Archive{file}; }), file.string() + ": " + text);
    }
}

// Every chunk says itself how much it holds, so packers may cut a file where they like.
TEST(Archive, ReadsChunksOfAnySize) {
    const test::TempFolder folder;
    const Bytes bytes = contents(100'000);
    const Bytes first = demo::packChunk(ByteView(bytes).first(40'000), Method::Zlib, false);
    const Bytes second = demo::packChunk(ByteView(bytes).subspan(40'000), Method::Zlib, false);
    Writer out;
    // The lengths of the chunks come first, as a table, and the chunks follow in the same order.
    out.u32(first.size()), out.u32(second.size());
    out.add(first), out.add(second);
    const Archive archive(
        folder.write("a.hpi", Retail{.compression = 1, .size = 100'000, .data = out.bytes}.pack()));
    EXPECT_EQ(archive.read(archive.entries.at(0)), bytes);
    expectEveryPart(archive, archive.entries.at(0), bytes);

    // Another directory claims more than these chunks hold: from either end the search for a part runs out of
    // them.
    const Archive boaster(folder.write(
        "b.hpi", Retail{.compression = 1,
                        .size = 131'072,
                        .data =
                            [&] {
                                Writer small;
                                const Bytes chunk =
                                    demo::packChunk(ByteView(bytes).first(10'000), Method::Zlib, false);
                                small.u32(chunk.size()), small.u32(chunk.size());
                                small.add(chunk), small.add(chunk);
                                return small.bytes;
                            }()}
                     .pack()));
    // The two chunks hold 20,000 bytes together. Counted from the front they end before 30,000;
    // counted back from the claimed 131,072 they reach down to 111,072, still above 100,000.
    for (const std::uint64_t start : {30'000, 100'000})
        EXPECT_EQ(errorOf([&] { boaster.readPart(boaster.entries.at(0), start, 10); }),
                  "x: decompressed size mismatch");
}

TEST(Archive, NamesWhatIsWrongWithDamagedContents) {
    const test::TempFolder folder;
    // Packs one chunk behind its table of a single length. A length of 0 stands for the true one,
    // and another value makes the table lie about it.
    const auto chunked = [](Bytes chunk, std::uint32_t size, std::uint32_t length = 0) {
        Writer out;
        out.u32(length != 0 ? length : chunk.size());
        out.add(chunk);
        return Retail{.compression = 1, .size = size, .data = out.bytes};
    };
    const Bytes bytes = contents(500);
    const Bytes zlib = demo::packChunk(bytes, Method::Zlib, false),
                lz77 = demo::packChunk(bytes, Method::Lz77, false);
    const auto changed = [](Bytes chunk, std::size_t at, int value) {
        chunk[at] = static_cast<std::uint8_t>(value);
        return chunk;
    };
    // Data of 5 bytes from 80 ends behind the 84 bytes of the file, and an offset behind the end
    // is refused even for size 0. The chunk itself starts at 84, after its length. Byte 5 of a
    // chunk selects the method; byte 11 is the low byte of the unpacked size, so 0xF3 turns 500,
    // which is 0x1F4, into 499. Byte 19 is the first of the packed data, and -3 is zlib's code for
    // corrupt data.
    for (const auto& [archive, text] : std::vector<std::pair<Retail, std::string>>{
             {{.size = 5}, "data overruns archive"},
             {{.dataOffset = 4000000000, .size = 0}, "data overruns archive"},
             {chunked(zlib, 499), "SQSH chunk claims an impossible size"},
             {chunked(zlib, 501), "decompressed size mismatch"},
             {chunked(zlib, 500, 5000), "data overruns archive"},
             {chunked(changed(zlib, 8, 0xFF), 500), "SQSH chunk overruns archive"},
             {chunked(changed(zlib, 0, 'X'), 500), "expected SQSH chunk at offset 84"},
             {chunked(changed(zlib, 5, 3), 500), "unsupported SQSH compression method 3"},
             {chunked(changed(zlib, 19, 0), 500), "zlib uncompress failed (rc=-3)"},
             {chunked(changed(lz77, 11, 0xF3), 500), "LZ77 size mismatch"},
             {chunked(demo::packChunk({}, Method::Stored, false), 500), "decompressed size mismatch"}}) {
        // Opening stays outside errorOf, because these faults must not keep the archive from being
        // opened.
        const Archive opened(folder.write("bad.hpi", archive.pack()));
        EXPECT_EQ(errorOf([&] { opened.read(opened.entries.at(0)); }), "x: " + text);
    }
}

// Twenty kilobytes that would stand for gigabytes: a thousand files share one long name.
TEST(Archive, RefusesNamesThatMultiply) {
    const test::TempFolder folder;
    const auto pack = [&](std::size_t nameLength, std::uint32_t count) {
        Writer names, folders;
        names.text("a"), names.u8(0);
        names.text(std::string(nameLength, 'n')), names.u8(0);
        // The root is named "a" here, so it becomes an entry and puts "a/" before the name of each
        // file.
        for (const std::uint32_t word : {0u, 20u, 0u, 20u, count}) folders.u32(word);
        for (std::uint32_t i = 0; i < count; ++i)
            for (const std::uint32_t word : {2u, 0u, 0u, 0u, 0u, 0u}) folders.u32(word);
        Writer out;
        out.text("HAPI"), out.u32(0x20000);
        const std::uint32_t start = 32;
        for (const std::uint32_t word : {start, folders.at(), start + folders.at(), names.at(), start, 0u})
            out.u32(word);
        out.add(folders.bytes), out.add(names.bytes);
        return folder.write("a.kmp", out.bytes);
    };
    // "a/" and 4094 letters make a path of 4096 bytes, the longest that passes; one letter more is
    // refused. The eleventh entry is the folder.
    EXPECT_EQ(Archive(pack(4094, 10)).entries.size(), 11u);
    EXPECT_NE(errorOf([&] { Archive{pack(4095, 10)}; }).find("path of more than 4096 bytes"),
              std::string::npos);
    // 17,000 paths of 4096 bytes need 69,632,000 bytes, above the 67,108,864 of 64 MiB, though the
    // name is stored once.
    EXPECT_NE(errorOf([&] { Archive{pack(4094, 17000)}; }).find("more than 64 MiB of names"),
              std::string::npos);
}

TEST(Archive, DescribesItsHeader) {
    const test::TempFolder folder;
    // The directory runs from 20 to 80, hence 60 bytes, and the four bytes of data make the file
    // 84 long.
    EXPECT_EQ(describe(inspect(folder.write("a.hpi", Retail().pack()))),
              "magic:      HAPI (ok)\n"
              "version:    0x00010000 (classic Varnholt)\n"
              "directory:  0x00000014..0x00000050 (60 bytes)\n"
              "header key: 0x00000000 (not encrypted)\n"
              "size:       84 bytes\n");
}

}  // namespace
}  // namespace vh::hpi
