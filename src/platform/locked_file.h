#pragma once

#include "base/bytes.h"

#include <filesystem>
#include <optional>
#include <utility>

namespace vh::platform {

enum class Renamed : std::uint8_t { Done, NameTaken, Failed };
enum class IfTaken : std::uint8_t { Refuse, Replace };

// A file that is being written and must survive a crash. While the object lives nobody else, in this process
// or another, can open the file as a LockedFile; reading it stays possible. One thread may `sync` while
// another writes.
class LockedFile {
  public:
    // A new, empty file. Nothing when the name is taken or the folder cannot be written.
    static std::optional<LockedFile> create(const std::filesystem::path& file);
    // An existing file. Nothing when it is missing or somebody holds it.
    static std::optional<LockedFile> open(const std::filesystem::path& file);

    LockedFile(LockedFile&& other) noexcept
        : handle(std::exchange(other.handle, closed)), name(std::move(other.name)) {}
    LockedFile& operator=(LockedFile&& other) noexcept {
        std::swap(handle, other.handle);
        std::swap(name, other.name);
        return *this;
    }
    ~LockedFile();

    const std::filesystem::path& path() const { return name; }
    std::optional<std::uint64_t> size() const;

    // Each is false unless all of it was done. A failed write may have left a part behind.
    [[nodiscard]] bool read(std::uint64_t offset, std::span<std::uint8_t> into) const;
    [[nodiscard]] bool write(std::uint64_t offset, ByteView bytes) const;
    [[nodiscard]] bool truncate(std::uint64_t size) const;
    [[nodiscard]] bool sync() const;

    // Gives the file another name on the same disk, durably and without letting go of it.
    [[nodiscard]] Renamed rename(const std::filesystem::path& to, IfTaken ifTaken);
    // Deletes the file and returns false if that fails. The system may keep it until this object is
    // destroyed.
    bool remove();

  private:
    static constexpr std::intptr_t closed = -1;
    std::intptr_t handle = closed;
    std::filesystem::path name;

    LockedFile(std::intptr_t opened, std::filesystem::path file) : handle(opened), name(std::move(file)) {}
    static std::optional<LockedFile> lock(std::intptr_t opened, const std::filesystem::path& file);
};

}  // namespace vh::platform
