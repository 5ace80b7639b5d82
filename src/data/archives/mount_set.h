#pragma once

#include "data/archives/archive.h"
#include "data/archives/virtual_path.h"

#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace vh::hpi {

// Which archives of a folder are mounted, and which of two entries of one name is read.
struct MountConfig {
    bool includeLoose = false;                          // loose files count too, and hide archive entries
    std::vector<std::string> extensions = {};           // archives, lower case with the dot, in mount order
    std::function<bool(const std::string&)> keep = {};  // names it rejects are not part of the set
    std::vector<std::string> onlyArchives = {};         // when not empty: lower-case file names
    bool firstArchiveWins = false;                      // else the higher tag, then the first archive
    std::function<bool(const std::string&)> wantArchive = {};  // asked with the lower-case file name
    bool linkedArchives = true;                                // also archives linked in from elsewhere
};

// Hashes name keys so that a KeyMap can be searched with a string view, without making a string of it.
struct KeyHash {
    using is_transparent = void;
    std::size_t operator()(std::string_view key) const { return std::hash<std::string_view>{}(key); }
};
template <class Value>
using KeyMap = std::unordered_map<std::string, Value, KeyHash, std::equal_to<>>;

// One folder of the disk as one read-only name space. Asked names only ever probe the indexes that were made
// when it was built, so no name, whatever it holds, reaches a file outside the folder.
class MountSet {
  public:
    MountSet(std::filesystem::path folder, MountConfig choice);

    // The form in which every index and comparison of data paths holds a name.
    static std::string key(std::string name) { return vpath::key(std::move(name)); }

    bool has(std::string_view name) const;
    std::optional<std::uint64_t> sizeOf(std::string_view name) const;
    Bytes read(std::string_view name) const;
    std::vector<std::string> list(std::string_view folder) const;
    std::vector<std::string> paths() const;  // of everything in archives, as stored
    std::string sourceOf(std::string_view name) const;

    // Archives are numbered in mount order; -1 = a loose file, or no such name.
    int archiveOf(std::string_view name) const;
    std::vector<std::string> archivePaths(int archive) const;
    std::optional<Bytes> readFromArchive(int archive, std::string_view name) const;
    const std::vector<Archive>& openArchives() const { return archives; }

    // The place of a file that `find` has found. `find` takes a ready name key, so a caller that searches
    // several sets makes the key only once.
    struct File {
        int archive = -1;
        const Entry* entry = nullptr;                  // null = a loose file
        const std::filesystem::path* loose = nullptr;  // below the folder
    };
    std::optional<File> find(std::string_view key) const;
    std::optional<std::uint64_t> sizeOf(const File& file) const;
    Bytes read(const File& file) const;
    Bytes readPart(const File& file, std::uint64_t offset, std::uint64_t length) const;
    std::string sourceOf(const File& file) const;  // for the player: the archive or the file on the disk
    // Adds every name whose key begins with `start`, spelled as stored behind `prefix`.
    void collect(std::string_view start, const std::string& prefix, KeyMap<std::string>& names) const;

    void indexLooseFiles();  // again, after files came or went. Nobody may read meanwhile.

  private:
    void indexArchive(int number);

    std::filesystem::path root;
    MountConfig config;
    std::vector<Archive> archives;
    KeyMap<File> index;
    KeyMap<std::filesystem::path> looseFiles;
};

std::vector<std::string> sortedNames(KeyMap<std::string> names);  // the spellings, in byte order

}  // namespace vh::hpi
