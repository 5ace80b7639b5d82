/*
 * Fetches the unitinfo section of a unit file, treating unreadable data as no section, and settles
 * the lower-case name of the unit.
 */
#include "data/archives/unit_files.h"

#include "base/ascii.h"
#include "data/archives/vfs.h"

namespace vh::hpi {

std::optional<tdf::Node> readUnitInfo(const Vfs& data, const std::string& file) try {
    if (!data.has(file)) return std::nullopt;
    tdf::Node root = tdf::parseText(data.read(file), file);
    const auto unitInfo = root.children.find("unitinfo");
    // `root` is a local that ends here, so its section can be moved out, not copied.
    return unitInfo == root.children.end() ? std::nullopt : std::optional(std::move(unitInfo->second));
} catch (const std::runtime_error&) {
    return std::nullopt;
}

std::string unitNameOf(const tdf::Node& unitInfo, std::string_view file) {
    const std::string name = lowered(unitInfo.valueOr("unitname", ""));
    return name.empty() ? lowered(vpath::stem(file)) : name;
}

}  // namespace vh::hpi
