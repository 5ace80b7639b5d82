#pragma once

#include "base/bytes.h"

#include <array>
#include <cstdint>
#include <filesystem>
#include <memory>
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

HeaderInfo inspect(const std::filesystem::path& file);
std::string describe(const HeaderInfo& info);

// An opened archive. The directory is read at once, the contents on demand; reads may run on several threads.
class Archive {
  public:
    explicit Archive(const std::filesystem::path& file);
    Archive(Archive&&) noexcept;
    Archive& operator=(Archive&&) noexcept;
    ~Archive();

    const Entry* find(std::string_view key) const;  // first file of that name in any letter case, or null
    Bytes read(const Entry& entry) const;

    std::filesystem::path path;
    HeaderInfo header;
    std::vector<Entry> entries;

  private:
    struct Contents;
    std::unique_ptr<Contents> contents;
};

}  // namespace vh::hpi
