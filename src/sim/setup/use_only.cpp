/*
 * Reads the names a map's Use Only list holds, admitting just the text file that lies beside the
 * map and shares its name, and tells whether a unit file exists at all.
 */
#include "sim/setup/use_only.h"

#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"
#include "data/text/tdf.h"

namespace vh::sim {

std::vector<std::string> readUseOnlyList(const hpi::Vfs& data, const std::string& mapPath,
                                         const std::string& fileName) {
    if (vpath::filename(fileName) != fileName || fileName == "." || fileName == "..")
        throw std::runtime_error("Authored Use Only file must be a map companion: " + fileName);
    // With `maps/isle.ota` and `isle.tdf`, the first 13 - 8 = 5 characters stay, slash included,
    // which gives `maps/isle.tdf`.
    const std::string path = mapPath.substr(0, mapPath.size() - vpath::filename(mapPath).size()) + fileName;
    if (vpath::key(path) != vpath::key(vpath::replaceExtension(mapPath, ".tdf")))
        throw std::runtime_error("Authored Use Only file must match the map name: " + fileName);
    if (!data.has(path)) throw UseOnlyMissing("Missing authored Use Only file: " + path);
    return tdf::parseText(data.read(path), path).childNames;
}

bool balanceUnitFile(const hpi::Vfs& data, const std::string& name) {
    return data.has("units/" + name + ".fbi");
}

}  // namespace vh::sim
