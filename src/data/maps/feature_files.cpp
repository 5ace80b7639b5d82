#include "data/maps/feature_files.h"

#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"
#include "data/text/tdf.h"

#include <exception>
#include <set>
#include <string>

namespace vh::tnt {

void forEachFeatureFile(const hpi::Vfs& data, const std::function<void(const tdf::Node& file)>& use) {
    std::set<std::string> keys;
    for (const std::string& path : data.list("features"))
        if (vpath::extension(path) == ".tdf") keys.insert(vpath::key(path));

    for (const std::string& key : keys) {
        tdf::Node file;
        try {
            file = tdf::parseText(data.read(key), key);
        } catch (const std::exception&) {
            continue;
        }
        use(file);
    }
}

}  // namespace vh::tnt
