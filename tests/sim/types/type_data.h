#pragma once

#include "sim/types/type_registry.h"
#include "tests/support/data_set.h"
#include "tests/support/script_source.h"

#include <string>
#include <vector>

namespace vh::test {

// One piece and nothing on it.
inline Bytes bareModel() {
    Bytes model(52);
    model[0] = 1;
    return model;
}

// Files of a small data set, and the registry made of them.
class TypeData {
  public:
    TypeData& add(std::string path, std::string text) {
        texts.emplace_back(std::move(path), std::move(text));
        return *this;
    }
    // With a model and a script, so that nothing is missing.
    TypeData& unit(const std::string& name, const std::string& keys) {
        bare.push_back("objects3d/" + name + ".3do");
        scripts.push_back("scripts/" + name + ".cob");
        return add("units/" + name + ".fbi", "[UNITINFO] { unitname=" + name + "; " + keys + " }");
    }

    void load(sim::TypeRegistry& registry) const {
        std::vector<DataFile> files;
        for (const auto& [path, text] : texts) files.emplace_back(path, std::string_view(text));
        for (const std::string& path : bare) files.emplace_back(path, bareModel());
        for (const std::string& path : scripts) files.emplace_back(path, ScriptSource{}.bytes());
        const hpi::Vfs data = dataSet(files);
        registry.loadMoveInfo(data, "gamedata/moveinfo.tdf");
        registry.loadDir(data, "units");
        registry.loadBuildTree(data, "canbuild");
    }

  private:
    std::vector<std::pair<std::string, std::string>> texts;
    std::vector<std::string> bare, scripts;
};

}  // namespace vh::test
