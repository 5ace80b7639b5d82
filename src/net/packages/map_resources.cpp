#include "net/packages/map_resources.h"

#include "data/archives/virtual_path.h"
#include "data/maps/scenario.h"
#include "data/text/tdf.h"
#include "net/packages/package.h"

namespace vh::net::maps {

namespace {

constexpr std::uint64_t definitionBudget = 8 << 20;

// A file that cannot be read or parsed defines nothing, as in a match. Only a broken limit ends the search.
template <class Read>
tdf::Node treeOrNothing(Read read) {
    try {
        return read();
    } catch (const tdf::ParseLimitError&) {
        throw;
    } catch (const std::runtime_error&) {
        return {};
    }
}

struct Definitions {
    std::map<std::string, tdf::Node> treeOfFile;
    std::map<std::string, std::string> fileOfFeature;  // of two files the later one
};

Definitions readDefinitions(const hpi::Vfs& data, const tdf::ParseLimits& limits) {
    PathSet paths;
    for (std::string& listed : data.list("features"))
        if (vpath::extension(listed) == ".tdf") paths.insert(vpath::key(std::move(listed)));

    Definitions definitions;
    std::uint64_t bytesRead = 0;
    for (const std::string& path : paths) {
        tdf::Node tree = treeOrNothing([&] {
            const Bytes text = data.read(path);
            bytesRead += text.size();
            if (bytesRead > definitionBudget || isStopped(limits.stop))
                throw tdf::ParseLimitError("feature parsing budget exceeded/cancelled");
            return tdf::parseText(text, path, limits);
        });
        for (const std::string& feature : tree.childNames)
            definitions.fileOfFeature[vpath::key(feature)] = path;
        definitions.treeOfFile.emplace(path, std::move(tree));
    }
    return definitions;
}

void addSchemaFeatures(const tdf::Node& scenario, std::vector<std::string>& names) {
    const tdf::Node* const header = scenario.child("globalheader");
    if (!header) return;
    for (const auto& [name, schema] : header->orderedChildren()) {
        const tdf::Node* const features = name.starts_with("schema ") ? schema->child("features") : nullptr;
        if (!features) continue;
        for (const auto& [number, placed] : features->orderedChildren())
            if (const std::string* feature = placed->value("featurename")) names.push_back(*feature);
    }
}

void addArt(const tdf::Node& feature, const hpi::Vfs& data, PathSet& resources) {
    for (const char* key : {"filename", "seqnamefrontflame", "seqnamebackflame"}) {
        const std::string name = feature.valueOr(key, "");
        const std::string path = vpath::key("anims/" + name + ".gaf");
        if (!name.empty() && safePath(path) && data.has(path)) resources.insert(path);
    }
}

std::string namedAiProfile(ByteView scenarioText) {
    try {
        std::string name = tnt::Scenario::parse(scenarioText).aiProfile;
        const std::size_t last = name.find_last_of("./\\");
        if (last != name.npos && name[last] == '.') name.resize(last);
        return name;
    } catch (const std::runtime_error&) {
        return {};
    }
}

}  // namespace

PathSet companionPaths(const std::string& mapPath) {
    PathSet paths;
    for (const char* extension : {".ota", ".crt", ".tdf", ".txt", ".editor", ".recipe"})
        paths.insert(vpath::replaceExtension(mapPath, extension));
    return paths;
}

PathSet aiProfilePaths(const hpi::FileMap& files, const std::string& mapPath) {
    PathSet paths = {"ai/default.txt"};
    const auto scenario = files.find(vpath::replaceExtension(mapPath, ".ota"));
    if (scenario == files.end()) return paths;
    const std::string name = namedAiProfile(scenario->second);
    const std::string path = vpath::key("ai/" + name + ".txt");
    if (!name.empty() && safePath(path) && aiProfilePath(path)) paths.insert(path);
    return paths;
}

PathSet featureResources(std::span<const std::string> featureNames, const std::string& mapPath,
                         const hpi::Vfs& data, const StopToken& stop) {
    // One count for all the texts, so that many small files cost no more than one large one may.
    tdf::ParseUsage usage;
    const tdf::ParseLimits limits{.stop = stop, .usage = &usage};
    const Definitions definitions = readDefinitions(data, limits);

    std::vector<std::string> wanted(featureNames.begin(), featureNames.end());
    if (const auto scenario = data.tryRead(vpath::replaceExtension(mapPath, ".ota")))
        addSchemaFeatures(treeOrNothing([&] { return tdf::parseText(*scenario, mapPath, limits); }), wanted);

    PathSet resources;
    while (!wanted.empty()) {
        const std::string name = vpath::key(std::move(wanted.back()));
        wanted.pop_back();
        const auto file = definitions.fileOfFeature.find(name);
        if (name.empty() || file == definitions.fileOfFeature.end() || !resources.insert(file->second).second)
            continue;
        // A file travels whole, so every feature in it must work.
        for (const auto& [other, feature] : definitions.treeOfFile.at(file->second).orderedChildren()) {
            for (const char* key : {"featureburnt", "featuredead"})
                if (const std::string* successor = feature->value(key)) wanted.push_back(*successor);
            addArt(*feature, data, resources);
        }
    }
    return resources;
}

}  // namespace vh::net::maps
