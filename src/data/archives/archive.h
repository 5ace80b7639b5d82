#pragma once

#include "base/bytes.h"
#include "platform/open_file.h"

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace vh::hpi {

// One file or folder of an archive. `name` is the whole path as stored, joined by slashes.
struct Entry {
    std::string name;
    bool isDirectory = false;
    std::uint32_t offset = 0;
    std::uint32_t size = 0;          // after decompression
    std::uint32_t packedSize = 0;    // bundles: 0 = stored as is
    std::uint32_t tag = 0;           // bundles: ranks entries of the same name
    std::uint8_t v1Compression = 0;  // retail archives: 0 = stored as is
};

struct HeaderInfo {
    std::string magic;
    std::uint32_t version = 0;
    std::array<std::uint32_t, 5> words{};
    std::uint64_t fileSize = 0;
};

// The two forms of archive that can be opened.
constexpr std::uint32_t retailVersion = 0x00010000;
constexpr std::uint32_t bundleVersion = 0x00020000;

// What one archive may hold. Directories can share their records and names, so that without these a few
// kilobytes would stand for any number of files.
namespace limits {
constexpr std::uint64_t directory = 64 << 20;  // bytes of records, and of all paths together
constexpr std::uint64_t entries = 0x100000;
constexpr std::uint64_t path = 4096;  // bytes of one
constexpr int depth = 64;             // folders within folders
}  // namespace limits

HeaderInfo inspect(const std::filesystem::path& file);
std::string describe(const HeaderInfo& info);

// An opened archive. The directory is read at once, the contents on demand; reads may run on several threads.
// The file stays open, so that directory and contents belong together even when an update replaces it.
class Archive {
  public:
    explicit Archive(const std::filesystem::path& file);

    const Entry* find(std::string_view key) const;  // first file with that name key, or null
    // False for contents that lie beyond the end of the file, as in a copy that was broken off.
    bool holds(const Entry& entry) const;
    Bytes read(const Entry& entry) const;
    // Reads and unpacks little more than what is asked for: the picture of a map takes a thousandth of it.
    Bytes readPart(const Entry& entry, std::uint64_t offset, std::uint64_t length) const;

    std::filesystem::path path;
    HeaderInfo header;
    std::vector<Entry> entries;

  private:
    void listRetail();
    void listBundle();
    void load(std::uint64_t offset, std::uint64_t length, Bytes& bytes) const;  // as stored, unscrambled
    void unpack(const Entry& entry, Bytes& contents) const;
    Bytes unpackPart(const Entry& entry, std::uint64_t offset, std::uint64_t length) const;
    bool storedAsIs(const Entry& entry) const {
        return header.version == retailVersion ? entry.v1Compression == 0 : entry.packedSize == 0;
    }

    platform::OpenFile file;
    std::optional<std::uint8_t> scrambleKey;  // retail archives; none = stored plain
};

}  // namespace vh::hpi
