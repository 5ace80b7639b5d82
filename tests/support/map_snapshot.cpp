#include "tests/support/map_snapshot.h"

#include "data/archives/play_data.h"
#include "data/archives/virtual_path.h"
#include "data/maps/scenario.h"
#include "demo/writers/archives.h"

#include <algorithm>
#include <fstream>

namespace vh::test {

std::filesystem::path writeMapSnapshot(const hpi::Vfs& data, const std::filesystem::path& folder) {
    const auto sizeOf = [&](const auto& map) { return data.sizeOf(map.second); };
    const std::string smallest = std::ranges::min(hpi::listMaps(data), {}, sizeOf).second;
    tnt::Scenario scenario = tnt::Scenario::parse(data.read(vpath::replaceExtension(smallest, ".ota")));
    scenario.aiProfile = "Trial";

    const Bytes terrain = data.read(smallest);
    const std::string text = scenario.write();
    const demo::ArchiveFile files[] = {{"kmap/Trial.TNT", terrain, {}},
                                       {"kmap/Trial.ota", viewOf(text), {}},
                                       {"ai/Trial.txt", viewOf("plan any\nweight tarlit 2\n"), {}},
                                       {"notes.txt", viewOf("move the second start"), {}}};
    const Bytes bundle = demo::packBundle(files);
    const std::filesystem::path file = folder / "Trial.kmp";
    std::ofstream(file, std::ios::binary)
        .write(reinterpret_cast<const char*>(bundle.data()), static_cast<std::streamsize>(bundle.size()));
    return file;
}

}  // namespace vh::test
