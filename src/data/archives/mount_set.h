#pragma once

#include "data/archives/archive.h"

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
    bool includeLoose = false;                            // loose files count too, and hide archive entries
    std::vector<std::string> extensions;                  // archives, lower case with the dot, in mount order
    std::function<bool(const std::string&)> keep;         // names it rejects are not part of the set
    std::vector<std::string> onlyArchives;                // when not empty: lower-case file names
    bool firstArchiveWins = false;                        // else the higher tag, then the first archive
    std::function<bool(const std::string&)> wantArchive;  // asked with the lower-case file name
};

// One folder of the disk as one read-only name space. Never changes once built.
class MountSet {
  public:
    MountSet(std::filesystem::path root, MountConfig config);

    // The form in which every index and comparison of data paths holds a name.
    static std::string key(std::string name);

    bool has(std::string_view name) const;
    std::optional<std::uint64_t> sizeOf(std::string_view name) const;
    Bytes read(std::string_view name) const;
    std::vector<std::string> list(std::string_view folder) const;
    std::vector<std::string> paths() const;
    std::string sourceOf(std::string_view name) const;

    // Archives are numbered in mount order; -1 = a loose file, or no such name.
    int archiveOf(std::string_view name) const;
    std::vector<std::string> archivePaths(int archive) const;
    std::optional<Bytes> readFromArchive(int archive, std::string_view name) const;
    const std::vector<Archive>& openArchives() const { return archives; }

  private:
    struct Win {
        std::int32_t archive;
        std::uint32_t entry;
    };

    std::filesystem::path root;
    MountConfig config;
    std::vector<Archive> archives;
    std::unordered_map<std::string, Win> index;
    std::unordered_map<std::string, std::string> looseFiles;  // name key to the spelling on disk
};

}  // namespace vh::hpi
