/*
 * Packs a list of files into one archive, in either of two layouts. Both sort the paths into a
 * tree of folders, whose file entries hold a name and a number in the list, and both cut chunked
 * files into slices packed on their own. The classic layout puts the directory first and fills in
 * the places of the data afterwards; the newer one writes the data first, so that every place is
 * known when its directory is built.
 */
#include "demo/writers/archives.h"

#include "base/ascii.h"
#include "demo/parallel.h"
#include "demo/writers/compression.h"
#include "demo/writers/writers.h"

#include <algorithm>
#include <stdexcept>
#include <vector>

namespace vh::demo {
namespace {

constexpr std::size_t slice = 65536;

struct Folder {
    std::string name;
    std::vector<Folder> folders;
    std::vector<std::pair<std::string, std::size_t>> files;  // name, number in the list
};

// Folders that differ only in letter case are one, under the spelling that came first. Files are not: a
// second spelling of a name is a second file, and which one counts is for the reader to know.
Folder folderTree(std::span<const ArchiveFile> files) {
    Folder root;
    for (std::size_t i = 0; i < files.size(); ++i) {
        // The walk starts at the root for each file, and only the folder it stands in gains
        // entries, so `at` stays valid while lists grow. "Maps/a" and "maps/b" end up as files 0
        // and 1 of one folder, Maps.
        Folder* at = &root;
        std::string_view rest = files[i].path;
        for (std::size_t slash; (slash = rest.find('/')) != std::string_view::npos;
             rest.remove_prefix(slash + 1)) {
            const std::string_view name = rest.substr(0, slash);
            auto known =
                std::ranges::find_if(at->folders, [&](const Folder& f) { return sameName(f.name, name); });
            if (known == at->folders.end()) {
                at->folders.push_back({std::string(name), {}, {}});
                known = at->folders.end() - 1;
            }
            at = &*known;
        }
        at->files.emplace_back(rest, i);
    }
    return root;
}

// 150000 bytes become slices of 65536, 65536 and 18928; an empty file has none.
std::vector<Bytes> slicesOf(const ArchiveFile& file) {
    std::vector<Bytes> slices;
    for (std::size_t at = 0; at < file.bytes.size(); at += slice)
        slices.push_back(packChunk(file.bytes.subspan(at, std::min(slice, file.bytes.size() - at)),
                                   file.packing.method, file.packing.scrambled));
    return slices;
}

// Offsets are 32 bits wide in both forms.
void checkSize(const Writer& out) {
    if (out.bytes.size() > UINT32_MAX) throw std::runtime_error("an archive would grow beyond 4 GiB");
}

// ---- the classic form

// Places inside the directory that wait for the offset of a file's data.
using DataPlaces = std::vector<std::size_t>;

// Writes a count, the place of the entries, the entries of 9 bytes, and then for each entry its
// name directly followed by what it stands for. With a single file "a" and the directory at 20,
// the entry lies at 28, the name at 37 and the file's record at 39.
void writeFolder(Writer& out, const Folder& folder, std::span<const ArchiveFile> files, DataPlaces& places) {
    const std::size_t count = folder.folders.size() + folder.files.size();
    out.u32(count);
    out.u32(out.at() + 4);
    std::size_t entry = out.at();
    // Entries must lie together, so their room is taken before names and inner folders are
    // appended behind them.
    out.bytes.resize(out.bytes.size() + 9 * count);

    const auto name = [&](const std::string& text, bool isFolder) {
        out.patch32(entry, out.at());
        out.text(text);
        out.u8(0);
        out.patch32(entry + 4, out.at());
        out.bytes[entry + 8] = isFolder;
        entry += 9;
    };
    for (const Folder& inner : folder.folders) {
        name(inner.name, true);
        writeFolder(out, inner, files, places);
    }
    for (const auto& [text, number] : folder.files) {
        name(text, false);
        places[number] = out.at();
        out.u32(0);
        out.u32(files[number].bytes.size());
        // Tells the method asked for, as 1 to 3, or 0 for a file as it is; a chunk that fell back
        // to storing says so in its own header.
        out.u8(files[number].packing.chunked ? 1 + static_cast<int>(files[number].packing.method) : 0);
    }
}

// The two complements cancel, so a byte is XORed with the low key byte turned left by two bits and
// with its position in the whole archive; doing it twice restores it. For a low byte of 0x41 the
// turned value is 0x05.
void scramble(Bytes& archive, std::size_t from, std::uint32_t headerKey) {
    const std::uint32_t low = headerKey & 0xFF;
    if (low == 0) return;
    const std::uint32_t key = ~(low << 2 | low >> 6) & 0xFF;
    for (std::size_t at = from; at < archive.size(); ++at)
        archive[at] = static_cast<std::uint8_t>(~archive[at] ^ key ^ at);
}

// ---- the newer form

struct Bundle {
    // Places of names and folder records count from the start of their own block, not from that of
    // the archive.
    Writer names;
    Writer folders;
    std::vector<std::uint32_t> offsets, packedSizes;  // by file

    std::uint32_t name(const std::string& text) {
        const std::uint32_t at = names.at();
        names.text(text);
        names.u8(0);
        return at;
    }

    // The record at `record` is there already, filled with zeros.
    void write(const Folder& folder, std::size_t record, std::span<const ArchiveFile> files) {
        // Room for all inner folders and files is taken at once, since the records of each kind
        // must lie together. Below a root with 2 folders and 3 files, the folders start at 20, the
        // files at 60, and the block grows to 132.
        const std::size_t inner = folders.at(), ours = inner + 20 * folder.folders.size();
        folders.bytes.resize(ours + 24 * folder.files.size());
        const std::size_t words[] = {name(folder.name), inner, folder.folders.size(), ours,
                                     folder.files.size()};
        for (std::size_t i = 0; i < 5; ++i)
            folders.patch32(record + 4 * i, static_cast<std::uint32_t>(words[i]));
        std::size_t place = ours;
        for (const auto& [text, number] : folder.files) {
            folders.patch32(place, name(text));
            folders.patch32(place + 4, offsets[number]);
            folders.patch32(place + 8, static_cast<std::uint32_t>(files[number].bytes.size()));
            folders.patch32(place + 12, packedSizes[number]);
            // The last 8 bytes of a file's record stay zero.
            place += 24;
        }
        for (std::size_t i = 0; i < folder.folders.size(); ++i)
            write(folder.folders[i], inner + 20 * i, files);
    }
};

}  // namespace

Bytes packArchive(std::span<const ArchiveFile> files, std::uint32_t key) {
    Writer out;
    out.text("HAPI");
    out.u32(0x00010000);
    out.u32(0);  // where the directory ends
    out.u32(key);
    const std::uint32_t start = out.at() + 4;
    out.u32(start);

    DataPlaces places(files.size());
    writeFolder(out, folderTree(files), files, places);
    out.patch32(8, out.at());

    // Packing is shared out, but the writing below goes in order, as each place depends on the
    // sizes before it.
    const std::vector<std::vector<Bytes>> packed = onAllProcessors(files.size(), [&](std::size_t i) {
        return files[i].packing.chunked ? slicesOf(files[i]) : std::vector<Bytes>();
    });
    for (std::size_t i = 0; i < files.size(); ++i) {
        out.patch32(places[i], out.at());
        if (!files[i].packing.chunked) out.add(files[i].bytes);
        // The sizes of all chunks come first, so that a reader can find a slice without unpacking
        // those before it.
        for (const Bytes& chunk : packed[i]) out.u32(chunk.size());
        for (const Bytes& chunk : packed[i]) out.add(chunk);
        checkSize(out);
    }
    // Has to come last: a word patched later would stay plain among scrambled bytes.
    scramble(out.bytes, start, key);
    return std::move(out.bytes);
}

Bytes packBundle(std::span<const ArchiveFile> files) {
    Writer out;
    out.text("HAPI");
    out.u32(0x00020000);
    // This makes 28 bytes in all: the 8 already written and five words filled in below.
    out.bytes.resize(28);
    out.patch32(24, out.at());

    Bundle bundle;
    for (const ArchiveFile& file : files) {
        bundle.offsets.push_back(out.at());
        if (file.packing.chunked)
            for (const Bytes& chunk : slicesOf(file)) out.add(chunk);
        else out.add(file.bytes);
        // A file that lies as it is gets 0; for the others the headers of the chunks count too.
        bundle.packedSizes.push_back(file.packing.chunked ? out.at() - bundle.offsets.back() : 0);
        checkSize(out);
    }
    bundle.folders.bytes.resize(20);
    bundle.write(folderTree(files), 0, files);

    // One block packed and one as it is: readers tell them apart by the mark of a chunk.
    const Bytes folders = packChunk(bundle.folders.bytes, Method::Zlib, false);
    out.patch32(8, out.at());
    out.patch32(12, static_cast<std::uint32_t>(folders.size()));
    out.add(folders);
    out.patch32(16, out.at());
    out.patch32(20, bundle.names.at());
    out.add(bundle.names.bytes);
    return std::move(out.bytes);
}

}  // namespace vh::demo
