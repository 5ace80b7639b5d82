/*
 * Checks which files under features/ reach the callback of forEachFeatureFile, and in which order,
 * using a temporary folder of loose files.
 */
#include "data/maps/feature_files.h"

#include "data/archives/vfs.h"
#include "data/text/tdf.h"
#include "tests/support/temp_folder.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace vh::tnt {
namespace {

TEST(FeatureFiles, ComeInOneOrderHoweverTheyAreSpelledAndWithoutTheBrokenOnes) {
    const test::TempFolder folder;
    // By plain byte order the capital Z would come before the a, so the expected order shows that
    // case is ignored.
    folder.write("features/Zinc.TDF", "[last]{}");
    folder.write("features/ash.tdf", "[first]{}");
    folder.write("features/cut.tdf", "no section");
    folder.write("features/notes.txt", "[other]{}");
    hpi::Vfs data;
    data.addLayer(hpi::MountSet(folder.path, {.includeLoose = true}), "", false);

    std::vector<std::string> seen;
    forEachFeatureFile(data, [&](const tdf::Node& file) { seen.push_back(file.childNames.at(0)); });
    EXPECT_EQ(seen, (std::vector<std::string>{"first", "last"}));
}

}  // namespace
}  // namespace vh::tnt
