#pragma once

#include <cstdint>
#include <filesystem>
#include <span>
#include <utility>

namespace vh::platform {

// A file held open and read at any place, by any number of threads. It is copied from, never mapped: another
// program may cut a mapped file short, and touching the lost part ends the process.
class OpenFile {
  public:
    explicit OpenFile(const std::filesystem::path& file);  // throws "cannot open <path>"
    OpenFile(OpenFile&& other) noexcept
        : handle(std::exchange(other.handle, closed)), bytes(std::exchange(other.bytes, 0)) {}
    OpenFile& operator=(OpenFile&& other) noexcept {
        std::swap(handle, other.handle);
        std::swap(bytes, other.bytes);
        return *this;
    }
    ~OpenFile();

    std::uint64_t size() const { return bytes; }  // when it was opened

    // Fills `into` from `offset`. False when the file ends before that, or the disk fails.
    bool read(std::uint64_t offset, std::span<std::uint8_t> into) const;

  private:
    static constexpr std::intptr_t closed = -1;
    std::intptr_t handle = closed;
    std::uint64_t bytes = 0;
};

}  // namespace vh::platform
