#include "data/archives/archive.h"

#include "base/files.h"
#include "data/archives/chunk.h"
#include "data/archives/virtual_path.h"
#include "platform/large_results.h"

#include <algorithm>
#include <cstdio>
#include <stdexcept>

namespace vh::hpi {

namespace {

HeaderInfo readHeader(const platform::OpenFile& file) {
    std::array<std::uint8_t, 32> bytes;
    if (!file.read(0, bytes)) throw std::runtime_error("too short for an HPI header");
    HeaderInfo info;
    info.magic.assign(bytes.begin(), bytes.begin() + 4);
    info.version = u32At(bytes, 4);
    for (std::size_t i = 0; i < info.words.size(); ++i) info.words[i] = u32At(bytes, 8 + 4 * i);
    info.fileSize = file.size();
    return info;
}

// Every scrambled byte depends on the key and on its own place in the file.
void unscramble(std::span<std::uint8_t> bytes, std::uint64_t offset, std::uint8_t key) {
    for (std::uint8_t& byte : bytes) byte = static_cast<std::uint8_t>(~(byte ^ key ^ offset++));
}

// The contents of retail archives are packed in slices of this size, each a chunk.
constexpr std::uint64_t slice = 65536;

constexpr const char* incomplete = "the file is incomplete, copy it again";

// Counts what a directory lists, and stops it at the limits.
class Listing {
  public:
    Listing(std::vector<Entry>& listed, std::string_view kindOfDirectory)
        : entries(listed), kind(kindOfDirectory) {}

    void enter(std::uint32_t record, std::uint64_t children) {
        if (parents.size() > limits::depth) throw std::runtime_error(kind + " too deep");
        if (std::ranges::find(parents, record) != parents.end())
            throw std::runtime_error(kind + " contains itself");
        total += children + 1;
        if (total > limits::entries) throw std::runtime_error("too many " + kind + " entries");
        parents.push_back(record);
    }
    void leave() { parents.pop_back(); }

    std::string join(const std::string& parent, std::string_view name) {
        std::string path = parent;
        if (!parent.empty()) path += '/';
        path += name;
        nameBytes += path.size();
        if (path.size() > limits::path) throw std::runtime_error("path of more than 4096 bytes");
        if (nameBytes > limits::directory) throw std::runtime_error("more than 64 MiB of names");
        return path;
    }
    void add(Entry entry) { entries.push_back(std::move(entry)); }

  private:
    std::vector<Entry>& entries;
    std::string kind;
    std::vector<std::uint32_t> parents;
    std::uint64_t total = 0;
    std::uint64_t nameBytes = 0;
};

std::string_view nameAt(ByteView bytes, std::uint64_t offset) {
    const ByteView rest = bytes.subspan(offset, std::min(bytes.size() - offset, limits::path + 1));
    const auto end = std::ranges::find(rest, std::uint8_t{0});
    return {reinterpret_cast<const char*>(rest.data()), static_cast<std::size_t>(end - rest.begin())};
}

// Retail archives: one region at the head of the file, with records and names in any order. Offsets count
// from the start of the file.
class RetailDirectory {
  public:
    RetailDirectory(ByteView region, std::uint32_t firstOffset, std::vector<Entry>& entries)
        : bytes(region), start(firstOffset), listing(entries, "v1 directory") {}

    void list(std::uint32_t record, const std::string& path) {
        check(record, 8);
        const std::uint32_t count = u32At(bytes, record);
        const std::uint32_t array = u32At(bytes, record + 4);
        if (count > 0) check(array, 9 * std::uint64_t{count});
        listing.enter(record, count);
        for (std::uint64_t at = array; at < array + 9 * std::uint64_t{count}; at += 9) {
            const std::uint32_t name = u32At(bytes, at);
            const std::uint32_t info = u32At(bytes, at + 4);
            check(name, 1);
            Entry entry;
            entry.name = listing.join(path, nameAt(bytes, name));
            entry.isDirectory = bytes[at + 8] != 0;
            if (entry.isDirectory) {
                const std::string folder = entry.name;
                listing.add(std::move(entry));
                list(info, folder);
                continue;
            }
            check(info, 9);
            entry.offset = u32At(bytes, info);
            entry.size = u32At(bytes, info + 4);
            entry.v1Compression = bytes[info + 8];
            listing.add(std::move(entry));
        }
        listing.leave();
    }

  private:
    void check(std::uint64_t offset, std::uint64_t length) const {
        if (offset < start || !fits(bytes, offset, length))
            throw std::runtime_error("v1 directory offset out of range");
    }

    ByteView bytes;
    std::uint32_t start;
    Listing listing;
};

// Bundles: records in one block, names in another.
class BundleDirectory {
  public:
    BundleDirectory(ByteView recordBlock, ByteView nameBlock, std::vector<Entry>& entries)
        : records(recordBlock), names(nameBlock), listing(entries, "directory") {}

    void list(std::uint32_t record, const std::string& parent) {
        need(records, record, 20, "dir entry");
        const std::uint32_t folders = u32At(records, record + 4);
        const std::uint32_t folderCount = u32At(records, record + 8);
        const std::uint32_t files = u32At(records, record + 12);
        const std::uint32_t fileCount = u32At(records, record + 16);
        if (folderCount > 0) need(records, folders, 20 * std::uint64_t{folderCount}, "dir entry");
        if (fileCount > 0) need(records, files, 24 * std::uint64_t{fileCount}, "file entry");
        listing.enter(record, fileCount);

        // The root has no name. Any other folder without one is as if its content lay in its parent.
        const std::string_view own = name(record);
        const std::string path = own.empty() ? parent : listing.join(parent, own);
        if (!path.empty()) listing.add({.name = path, .isDirectory = true});
        for (std::uint32_t i = 0; i < folderCount; ++i) list(folders + 20 * i, path);
        for (std::uint32_t i = 0; i < fileCount; ++i) {
            const std::uint64_t at = files + 24 * std::uint64_t{i};
            listing.add({.name = listing.join(path, name(at)),
                         .offset = u32At(records, at + 4),
                         .size = u32At(records, at + 8),
                         .packedSize = u32At(records, at + 12),
                         .tag = u32At(records, at + 16)});
        }
        listing.leave();
    }

  private:
    std::string_view name(std::uint64_t record) const {
        const std::uint32_t offset = u32At(records, record);
        need(names, offset, 1, "name offset");
        return nameAt(names, offset);
    }

    ByteView records;
    ByteView names;
    Listing listing;
};

// Bundles keep each block of their directory either as it is or as one chunk, whose own header then gives the
// sizes.
Bytes readBlock(const platform::OpenFile& file, std::uint64_t offset, std::uint64_t size) {
    if (offset > file.size()) throw std::runtime_error(incomplete);
    const std::uint64_t room = file.size() - offset;
    std::array<std::uint8_t, ChunkHeader::length> head{};
    if (room >= 4 && !file.read(offset, std::span(head).first(4)))
        throw std::runtime_error("block overruns archive");
    Bytes block;
    if (std::string_view(reinterpret_cast<const char*>(head.data()), 4) != "SQSH") {
        if (size > room || size > limits::directory) throw std::runtime_error("block overruns archive");
        block.resize(size);
        if (!file.read(offset, block)) throw std::runtime_error("block overruns archive");
        return block;
    }
    const char* const overrun = "SQSH block overruns archive";
    if (room < head.size()) throw std::runtime_error(overrun);
    if (!file.read(offset, head)) throw std::runtime_error("short read on SQSH block header");
    const ChunkHeader header = readChunkHeader(head, offset, UINT32_MAX, limits::directory);
    if (header.packedSize > room - head.size()) throw std::runtime_error(overrun);
    Bytes payload(header.packedSize);
    if (!file.read(offset + head.size(), payload))
        throw std::runtime_error("short read on SQSH block payload");
    unpackChunk(header, payload, block);
    return block;
}

}  // namespace

HeaderInfo inspect(const std::filesystem::path& file) {
    const platform::OpenFile opened(file);
    try {
        return readHeader(opened);
    } catch (const std::runtime_error& fault) {
        throw std::runtime_error(utf8(file) + ": " + fault.what());
    }
}

std::string describe(const HeaderInfo& info) {
    std::string text = "magic:      ";
    text += info.magic == "HAPI" ? "HAPI (ok)" : "'" + info.magic + "' (not an HPI archive?)";
    const auto add = [&text](const char* format, auto... values) {
        std::array<char, 160> line;
        std::snprintf(line.data(), line.size(), format, values...);
        text += line.data();
    };
    const char* kind = info.version == bundleVersion   ? "v2: ZE Ruzeze map bundle"
                       : info.version == 0x4B4E4142    ? "'BANK' savegame"
                       : info.version == retailVersion ? "classic Varnholt"
                                                       : "unknown";
    add("\nversion:    0x%08x (%s)\n", info.version, kind);
    const auto& words = info.words;
    if (info.version == retailVersion) {
        const std::uint32_t size = words[0], key = words[1], start = words[2];
        add("directory:  0x%08x..0x%08x (%u bytes)\n", start, size, size < start ? 0 : size - start);
        add("header key: 0x%08x (%s)\n", key, key != 0 ? "encrypted" : "not encrypted");
    } else {
        add("dir block:  0x%08x (%u bytes)\n", words[0], words[1]);
        add("name block: 0x%08x (%u bytes)\n", words[2], words[3]);
        add("data start: 0x%08x\n", words[4]);
    }
    return text + "size:       " + std::to_string(info.fileSize) + " bytes\n";
}

Archive::Archive(const std::filesystem::path& archive) : path(archive), file(archive) {
    try {
        header = readHeader(file);
        if (header.magic != "HAPI") throw std::runtime_error("not an HPI archive");
        if (header.version == retailVersion) listRetail();
        else if (header.version == bundleVersion) listBundle();
        else throw std::runtime_error("unsupported HPI version");
    } catch (const std::runtime_error& fault) {
        throw std::runtime_error(utf8(path) + ": " + fault.what());
    }
}

void Archive::listRetail() {
    const std::uint32_t size = header.words[0], start = header.words[2];
    const std::uint8_t low = static_cast<std::uint8_t>(header.words[1]);
    if (size < start || size > limits::directory) throw std::runtime_error("bad v1 directory bounds");
    if (size > header.fileSize) throw std::runtime_error(incomplete);
    Bytes region(size);
    if (!file.read(0, region)) throw std::runtime_error("short v1 directory");
    if (low != 0) {
        scrambleKey = static_cast<std::uint8_t>(~(low << 2 | low >> 6));
        unscramble(std::span(region).subspan(start), start, *scrambleKey);
    }
    RetailDirectory(region, start, entries).list(start, "");
}

void Archive::listBundle() {
    const Bytes records = readBlock(file, header.words[0], header.words[1]);
    const Bytes names = readBlock(file, header.words[2], header.words[3]);
    BundleDirectory(records, names, entries).list(0, "");
}

const Entry* Archive::find(std::string_view key) const {
    for (const Entry& entry : entries)
        if (!entry.isDirectory && vpath::hasKey(entry.name, key)) return &entry;
    return nullptr;
}

bool Archive::holds(const Entry& entry) const {
    if (entry.isDirectory || entry.size == 0) return true;
    const auto inside = [&](std::uint64_t length) {
        return entry.offset <= file.size() && length <= file.size() - entry.offset;
    };
    if (storedAsIs(entry)) return inside(entry.size);
    // The chunks of a bundle tell their lengths only one after the other.
    if (header.version != retailVersion) return inside(ChunkHeader::length);
    // Packing seldom makes anything longer, so that only the last entries are worth a look at their table.
    const std::uint64_t table = (entry.size + slice - 1) / slice * 4;
    if (inside(table + 2 * std::uint64_t{entry.size} + slice)) return true;
    if (!inside(table)) return false;
    Bytes lengths;
    load(entry.offset, table, lengths);
    std::uint64_t end = table;
    for (std::uint64_t at = 0; at < table; at += 4) end += u32At(lengths, at);
    return inside(end);
}

Bytes Archive::read(const Entry& entry) const {
    if (entry.isDirectory) throw std::runtime_error(entry.name + " is a directory");
    try {
        Bytes contents;
        if (storedAsIs(entry)) load(entry.offset, entry.size, contents);
        else unpack(entry, contents);
        return contents;
    } catch (const std::runtime_error& fault) {
        throw std::runtime_error(entry.name + ": " + fault.what());
    }
}

Bytes Archive::readPart(const Entry& entry, std::uint64_t offset, std::uint64_t length) const try {
    if (offset > entry.size || length > entry.size - offset) throw std::runtime_error("part out of range");
    Bytes part;
    if (storedAsIs(entry)) {
        load(entry.offset + offset, length, part);
    } else if (header.version == retailVersion) {
        part = unpackPart(entry, offset, length);
    } else {
        Bytes contents;
        unpack(entry, contents);
        const auto first = contents.begin() + static_cast<std::ptrdiff_t>(offset);
        part.assign(first, first + static_cast<std::ptrdiff_t>(length));
    }
    return part;
} catch (const std::runtime_error& fault) {
    throw std::runtime_error(entry.name + ": " + fault.what());
}

// Chunks may hold less than a slice, so their places follow only from the sizes of those on one side. What is
// asked for mostly lies near one end.
Bytes Archive::unpackPart(const Entry& entry, std::uint64_t offset, std::uint64_t length) const {
    const std::uint64_t count = (entry.size + slice - 1) / slice;
    Bytes bytes;
    load(entry.offset, 4 * count, bytes);
    std::vector<std::uint64_t> starts = {entry.offset + 4 * count};
    for (std::uint64_t i = 0; i < count; ++i) starts.push_back(starts.back() + u32At(bytes, 4 * i));
    const auto headerOf = [&](std::uint64_t chunk) {
        // The directory may claim more than all chunks hold; a step back from the first one ends up here,
        // too.
        if (chunk >= count) throw std::runtime_error("decompressed size mismatch");
        const std::uint64_t room = starts[chunk + 1] - starts[chunk];
        if (room < ChunkHeader::length) throw std::runtime_error("data overruns archive");
        load(starts[chunk], ChunkHeader::length, bytes);
        return readChunkHeader(std::span(bytes).first<ChunkHeader::length>(), starts[chunk],
                               room - ChunkHeader::length, slice);
    };

    std::uint64_t chunk = 0, at = 0;  // `at` is where the chunk's contents begin
    if (offset < entry.size / 2) {
        for (std::uint64_t size; (size = headerOf(chunk).unpackedSize) <= offset - at; at += size) ++chunk;
    } else {
        for (chunk = count, at = entry.size; at > offset;)
            at -= std::min<std::uint64_t>(at, headerOf(--chunk).unpackedSize);
    }
    Bytes part;
    const std::uint64_t skipped = offset - at;
    while (part.size() < skipped + length) {
        const ChunkHeader head = headerOf(chunk);
        load(starts[chunk++] + ChunkHeader::length, head.packedSize, bytes);
        unpackChunk(head, bytes, part);
    }
    part.resize(skipped + length);
    part.erase(part.begin(), part.begin() + static_cast<std::ptrdiff_t>(skipped));
    return part;
}

void Archive::load(std::uint64_t offset, std::uint64_t length, Bytes& bytes) const {
    const bool inside = offset <= file.size() && length <= file.size() - offset;
    if (inside) {
        platform::reserveLarge(bytes, length);
        bytes.resize(length);
    }
    if (!inside || !file.read(offset, bytes))
        throw std::runtime_error(header.version == retailVersion ? "data overruns archive"
                                                                 : "raw data overruns archive");
    if (scrambleKey) unscramble(bytes, offset, *scrambleKey);
}

void Archive::unpack(const Entry& entry, Bytes& contents) const {
    constexpr const char* sizeMismatch = "decompressed size mismatch";
    const bool retail = header.version == retailVersion;
    Bytes lengths, bytes;
    std::uint64_t at = entry.offset;
    if (retail) {
        // Each chunk holds at most one slice of the file; a table in front tells how long the chunks are.
        load(at, (entry.size + slice - 1) / slice * 4, lengths);
        at += lengths.size();
    }
    // An entry may claim any size. Ordinary contents never need more than this at once.
    constexpr std::uint64_t always = 16 << 20;
    platform::reserveLarge(contents, std::min<std::uint64_t>(entry.size, std::max(always, 16 * file.size())));

    for (std::uint64_t chunk = 0; contents.size() < entry.size; ++chunk) {
        if (retail && 4 * chunk == lengths.size()) throw std::runtime_error(sizeMismatch);
        const std::uint64_t missing = entry.size - contents.size();
        const std::uint64_t limit = retail ? std::min(missing, slice) : missing;
        const std::uint64_t rest = file.size() - std::min(at, file.size());
        const std::uint64_t room = retail ? u32At(lengths, 4 * chunk) : rest;
        if (room > rest) throw std::runtime_error("data overruns archive");
        if (room < ChunkHeader::length)
            throw std::runtime_error("expected SQSH chunk at offset " + std::to_string(at));
        load(at, ChunkHeader::length, bytes);
        const ChunkHeader head = readChunkHeader(std::span(bytes).first<ChunkHeader::length>(), at,
                                                 room - ChunkHeader::length, limit);
        load(at + ChunkHeader::length, head.packedSize, bytes);
        unpackChunk(head, bytes, contents);
        // A chunk that adds nothing would let one small file be walked for ever.
        if (entry.size - contents.size() == missing) throw std::runtime_error(sizeMismatch);
        at += retail ? room : ChunkHeader::length + head.packedSize;
    }
}

}  // namespace vh::hpi
