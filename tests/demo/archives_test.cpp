/*
 * Packs files of chosen sizes with three methods, as an archive under several keys and as a
 * bundle, then opens the result with hpi::Archive and compares the bytes. Samples makes the input,
 * and expectReadable() does the round trip through a file on disk.
 */
#include "demo/writers/archives.h"

#include "base/ascii.h"
#include "data/archives/archive.h"
#include "tests/support/temp_folder.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace vh::demo {
namespace {

// Text that packs well, with a stretch that does not.
Bytes sample(std::size_t size) {
    Bytes bytes(size);
    std::uint32_t chance = 1;
    for (std::size_t i = 0; i < size; ++i) {
        // The noise takes the top byte because the low bits of such a generator repeat after few
        // steps. The fixed start gives the same bytes in each run.
        chance = chance * 1664525 + 1013904223;
        bytes[i] = static_cast<std::uint8_t>(i / 9000 % 4 == 3 ? chance >> 24
                                                               : "maxdamage=820;\n"[i % 15] + i / 700);
    }
    return bytes;
}

// Every way to pack, with the sizes at which slices begin and end.
struct Samples {
    std::vector<Bytes> contents;
    std::vector<ArchiveFile> files;
    Samples() {
        // contents is filled completely before files is built from it, since a growing vector
        // moves its elements. Six sizes, three methods and three forms give 54 files.
        for (std::size_t size : {0, 1, 65535, 65536, 65537, 200000}) contents.push_back(sample(size));
        for (const Bytes& content : contents)
            for (Method method : {Method::Stored, Method::Lz77, Method::Zlib})
                for (int form = 0; form < 3; ++form)
                    files.push_back({"Folder" + std::to_string(form) + "/inner/" +
                                         std::to_string(content.size()) + "." +
                                         std::to_string(static_cast<int>(method)),
                                     content,
                                     {form > 0, method, form > 1}});
    }
};

void expectReadable(const Bytes& archive, const Samples& samples) {
    // Declared before the archive, so the archive is destroyed first and the folder after it.
    const test::TempFolder folder;
    const hpi::Archive opened(folder.write("a.hpi", archive));
    for (const ArchiveFile& file : samples.files) {
        const hpi::Entry* entry = opened.find(lowered(file.path));
        ASSERT_NE(entry, nullptr) << file.path;
        EXPECT_TRUE(std::ranges::equal(opened.read(*entry), file.bytes)) << file.path;
    }
}

TEST(DemoArchives, ReadBack) {
    const Samples samples;
    for (std::uint32_t key : {0x00000000u, 0x0000004Du, 0x00003100u}) {
        SCOPED_TRACE(key);
        expectReadable(packArchive(samples.files, key), samples);
    }
    expectReadable(packBundle(samples.files), samples);
}

}  // namespace
}  // namespace vh::demo
