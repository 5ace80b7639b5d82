/*
 * Collects the .tdf paths under features into a sorted set of name keys, then parses each file in
 * that order and hands on those with at least one section.
 */
#include "data/maps/feature_files.h"

#include "data/archives/optional_file.h"
#include "data/archives/virtual_path.h"

#include <set>
#include <string>

namespace vh::tnt {

void forEachFeatureFile(const hpi::Vfs& data, const std::function<void(const tdf::Node& file)>& use) {
    std::set<std::string> keys;
    for (const std::string& path : data.list("features"))
        if (vpath::extension(path) == ".tdf") keys.insert(vpath::key(path));

    for (const std::string& key : keys)
        if (const tdf::Node file = hpi::readOptionalText(data, key); !file.childNames.empty()) use(file);
}

}  // namespace vh::tnt
