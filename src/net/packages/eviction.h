#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>

// Packages are kept for replays. Once they fill the room that they may take, those that no replay names make
// way.
namespace vh::net {

struct StorageLimit {
    std::uint64_t quota = 0;             // bytes; 0 = no limit
    std::filesystem::path replays = {};  // the folder in which they lie, running recordings among them
    std::function<void(std::uint64_t bytes)> onRemoved = {};  // so that nothing goes without a word
    std::string inUse = {};  // the digests of packages whose replays are still to come
};

// Makes room for `needed` more bytes in a folder of packages, whose names are their digests. The oldest go
// first. Throws, and removes nothing, when there would still be too little room.
void makeRoom(const std::filesystem::path& folder, std::uint64_t needed, const StorageLimit& limit);

}  // namespace vh::net
