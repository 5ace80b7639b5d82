#pragma once

#include "data/archives/vfs.h"
#include "sim/types/type_registry.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace vh::srv {

// The files and unit types that games are played with. Built once and then only read, from any thread.
struct DataSet {
    std::shared_ptr<const DataSet> base;  // What `files` stands on, if this set adds game mods to another.
    hpi::Vfs files;
    sim::TypeRegistry types;
    std::uint64_t hash = 0;  // The gameplay digest, which every client must share.
};

std::shared_ptr<const DataSet> loadInstallation(const std::filesystem::path& folder);
std::shared_ptr<const DataSet> withGameMods(std::shared_ptr<const DataSet> base,
                                            std::shared_ptr<const hpi::FileMap> mods);

// Says why no game can be played with this data, or nothing.
std::string whatIsMissing(const DataSet& data);

// The data set with the files of one map package on top. `data` must outlive the result; `map` may be null.
hpi::Vfs withMap(const DataSet& data, std::shared_ptr<const hpi::FileMap> map);

// The names that the data offers for computer players; none when its list is missing or damaged.
std::vector<std::string> readAiNames(const DataSet& data);

}  // namespace vh::srv
