#include "server/referee/data_set.h"

#include "data/archives/gameplay_digest.h"
#include "data/archives/installation.h"
#include "data/archives/optional_file.h"
#include "sim/setup/registry_setup.h"

namespace vh::srv {

namespace {

std::shared_ptr<const DataSet> completed(std::shared_ptr<DataSet> data) {
    sim::setupRegistry(data->types, data->files);
    data->hash = hpi::gameplayHash(data->files);
    return data;
}

}  // namespace

std::shared_ptr<const DataSet> loadInstallation(const std::filesystem::path& folder) {
    auto data = std::make_shared<DataSet>();
    data->files = hpi::mountRetailRoot(folder, {}, {});
    return completed(std::move(data));
}

std::shared_ptr<const DataSet> withGameMods(std::shared_ptr<const DataSet> base,
                                            std::shared_ptr<const hpi::FileMap> mods) {
    auto data = std::make_shared<DataSet>();
    data->files.base = &base->files;
    data->files.modOverlay = std::move(mods);
    data->base = std::move(base);
    return completed(std::move(data));
}

std::string whatIsMissing(const DataSet& data) {
    if (data.types.types().empty()) return "it holds no unit types";
    if (!data.files.has("gamedata/sidedata.tdf")) return "it has no gamedata/sidedata.tdf";
    return {};
}

hpi::Vfs withMap(const DataSet& data, std::shared_ptr<const hpi::FileMap> map) {
    hpi::Vfs files;
    files.base = &data.files;
    // Even an empty overlay hides the map folders. Their features would be in our match and in nobody else's.
    files.packageOverlay = map ? std::move(map) : std::make_shared<const hpi::FileMap>();
    return files;
}

std::vector<std::string> readAiNames(const DataSet& data) {
    const tdf::Node file = hpi::readOptionalText(data.files, "gamedata/ainames.tdf");
    std::vector<std::string> names;
    if (const tdf::Node* const section = file.child("AI_NAMES"))
        for (const auto& [key, name] : section->values)
            if (!name.empty()) names.push_back(name);
    return names;
}

}  // namespace vh::srv
