#include "data/archives/play_data.h"

#include "base/ascii.h"
#include "data/archives/installation.h"
#include "data/archives/mods.h"
#include "data/archives/virtual_path.h"
#include "data/generator/map_id.h"

#include <algorithm>
#include <deque>
#include <memory>
#include <tuple>

namespace vh::hpi {

namespace {

struct CosmeticPack {
    std::string name;
    std::shared_ptr<FileMap> files;
    DigestStep step = DigestStep::None;  // the first that its files can change
};

using LeaveOut = std::function<void(const std::string& pack, const std::string& reason)>;

// In the order in which later packs win over earlier ones.
std::vector<std::string> packNames(const std::filesystem::path& root, std::vector<std::string> selection) {
    std::vector<std::string> names = alwaysEnabledPacks(root, ModKind::Cosmetic);
    if (names.size() > mostModPacks) names.resize(mostModPacks);
    const std::vector<std::string> selectable = modPacks(root, ModKind::Cosmetic);
    std::ranges::sort(selection);
    selection.erase(std::unique(selection.begin(), selection.end()), selection.end());
    std::erase_if(selection,
                  [&](const std::string& name) { return !std::ranges::binary_search(selectable, name); });
    if (selection.size() > mostModPacks) selection.resize(mostModPacks);
    names.insert(names.end(), selection.begin(), selection.end());
    return names;
}

// Each pack is measured as soon as it is loaded, so that no more than one stands above the limit at any time.
std::vector<CosmeticPack> loadPacks(const std::filesystem::path& root, const std::vector<std::string>& names,
                                    const LeaveOut& leaveOut) {
    std::vector<CosmeticPack> packs;
    std::uint64_t bytes = 0, files = 0;
    for (const std::string& name : names) {
        try {
            CosmeticPack pack{name, std::make_shared<FileMap>(modFiles(root, ModKind::Cosmetic, {name}))};
            std::uint64_t size = 0;
            for (const auto& [key, content] : *pack.files) {
                size += content.size();
                pack.step = std::max(pack.step, digestStepOf(key));
            }
            if (bytes + size > mostModBytes || files + pack.files->size() > mostModFiles) {
                leaveOut(name, "mod selection too large");
                continue;
            }
            bytes += size;
            files += pack.files->size();
            packs.push_back(std::move(pack));
        } catch (const std::exception& fault) {
            leaveOut(name, fault.what());
        }
    }
    return packs;
}

// Tells whether packs would change the match, by laying them over the data set without copying a file.
class Trial {
  public:
    explicit Trial(const Vfs& playData)
        : data(playData), files(digestFiles(data)), expected(digestFeatures(data, files)) {}

    bool changes(std::span<const CosmeticPack> packs) const {
        std::deque<Vfs> layers;  // each stands on the one before
        DigestStep step = DigestStep::None;
        for (const CosmeticPack& pack : packs) {
            if (pack.step == DigestStep::None) continue;
            const Vfs* below = layers.empty() ? &data : &layers.back();
            Vfs& layer = layers.emplace_back();
            layer.base = below;
            layer.modOverlay = pack.files;
            step = std::max(step, pack.step);
        }
        if (step == DigestStep::None) return false;
        const Vfs& top = layers.back();
        return digestFeatures(top, step == DigestStep::Files ? digestFiles(top) : files) != expected;
    }

  private:
    const Vfs& data;
    Fnv files;
    std::uint64_t expected;
};

void dropPacksThatChangeTheMatch(std::vector<CosmeticPack>& packs, const Vfs& data,
                                 const LeaveOut& leaveOut) {
    if (std::ranges::all_of(packs, [](const CosmeticPack& pack) { return pack.step == DigestStep::None; }))
        return;
    const Trial trial(data);
    const auto drop = [&](const auto& isGuilty) {
        std::erase_if(packs, [&](const CosmeticPack& pack) {
            if (!isGuilty(pack)) return false;
            leaveOut(pack.name, pack.step == DigestStep::Files ? "it changes generated maps or build menus"
                                                               : "its anims/ art changes gameplay timing");
            return true;
        });
    };
    if (!trial.changes(packs)) return;
    drop([&](const CosmeticPack& pack) { return trial.changes({&pack, 1}); });
    // Harmless one by one and not together: nobody can say which is to blame.
    if (trial.changes(packs)) drop([](const CosmeticPack& pack) { return pack.step != DigestStep::None; });
}

bool isMap(const std::string& path) { return vpath::extension(path) == ".tnt"; }

}  // namespace

Vfs mountPlayVfs(const std::filesystem::path& root, FileMap gameMods, std::vector<std::string> cosmeticPacks,
                 bool cosmeticsInUse, std::vector<std::string>* leftOut) {
    Vfs data = mountRetailRoot(root, {}, {});
    const auto mods = std::make_shared<FileMap>(std::move(gameMods));
    data.modOverlay = mods;
    if (!cosmeticsInUse) return data;

    const LeaveOut leaveOut = [leftOut](const std::string& pack, const std::string& reason) {
        if (leftOut) leftOut->push_back(pack + " (" + reason + ")");
    };
    std::vector<CosmeticPack> packs = loadPacks(root, packNames(root, std::move(cosmeticPacks)), leaveOut);
    dropPacksThatChangeTheMatch(packs, data, leaveOut);

    // merge() keeps what is there already, so the strongest come first. It moves files and copies none.
    const auto merged = std::make_shared<FileMap>();
    for (auto pack = packs.rbegin(); pack != packs.rend(); ++pack) merged->merge(*pack->files);
    merged->merge(*mods);
    data.modOverlay = merged;
    return data;
}

std::string findMap(const Vfs& data, const std::string& name) {
    if (mapgen::isGeneratedMapId(name)) return name;
    std::string wanted = lowered(name);
    if (wanted.size() > 4 && wanted.ends_with(".tnt")) wanted.resize(wanted.size() - 4);
    for (const char* folder : {"Maps", "kmap"})
        for (const std::string& path : data.list(folder))
            if (isMap(path) && lowered(vpath::stem(path)) == wanted) return path;
    return "";
}

std::vector<std::pair<std::string, std::string>> listMaps(const Vfs& data) {
    KeyMap<std::pair<std::string, std::string>> maps;
    for (const char* folder : {"Maps", "kmap"})
        for (const std::string& path : data.list(folder))
            if (isMap(path)) maps.try_emplace(lowered(vpath::stem(path)), vpath::stem(path), path);
    std::vector<std::pair<std::string, std::string>> result;
    for (auto& [key, map] : maps) result.push_back(std::move(map));
    std::ranges::sort(result);
    return result;
}

std::pair<std::string, std::string> usualMap(const Vfs& data) {
    const auto maps = listMaps(data);
    if (maps.empty()) return {};
    return std::ranges::min(maps, {}, [&](const auto& map) {
        const bool isWhole = data.has(vpath::replaceExtension(map.second, ".ota"));
        return std::tuple(!isWhole, mapgen::isSavedMapName(map.first), lowered(map.first));
    });
}

}  // namespace vh::hpi
