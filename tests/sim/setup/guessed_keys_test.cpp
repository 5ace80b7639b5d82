/*
 * Proves that the game finds certain data keys by what they mean and not by how they are spelled.
 * RenamedDemo lays an edited copy of some files over the demo's data, digestAfterABattle plays a
 * short match on it, and the hash of the final state must equal that of the unedited demo. The
 * table of sides is shared by the whole process, so RenamedDemo loads it from the edited data and
 * puts the demo's back when it goes; two of them must not overlap.
 */
#include "base/ascii.h"
#include "data/archives/gameplay_digest.h"
#include "data/archives/installation.h"
#include "data/archives/sides.h"
#include "data/text/keys.h"
#include "sim/setup/findings.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"
#include "tests/support/data_set.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

struct Rename {
    std::string_view files, key;  // the beginning of their paths
};

// Renames a key wherever it stands in front of a "=".
Bytes renamed(const Bytes& text, std::string_view key) {
    // The search runs on the lowered text and the copy on the original, so the case of the file is
    // kept; both must have the same length. With the key "name", "\tName=x" becomes
    // "\ttheir_Name=x".
    const std::string small =
        lowered(std::string_view(reinterpret_cast<const char*>(text.data()), text.size()));
    Bytes result;
    for (std::size_t at = 0; at < text.size();) {
        const bool begins = at == 0 || small[at - 1] == '\t' || small[at - 1] == '\n';
        // compare succeeds only if the whole key fits, so the index after it is at most size(),
        // where a string holds a zero. Asking for "=" right there spares longer keys that begin
        // the same way.
        if (begins && small.compare(at, key.size(), key) == 0 && small[at + key.size()] == '=')
            for (const char c : std::string_view("their_")) result.push_back(static_cast<std::uint8_t>(c));
        result.push_back(text[at++]);
    }
    return result;
}

// The demo as it would be if its makers had called some keys otherwise.
struct RenamedDemo {
    // Declared before data, which points to it as its base, and so destroyed after it. For the
    // same reason an object must not be copied or moved.
    hpi::Vfs demo = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    hpi::Vfs data;

    explicit RenamedDemo(std::span<const Rename> renames) {
        hpi::FileMap edited;
        for (const Rename& rename : renames) {
            bool found = false;
            for (const std::string& path : demo.list(rename.files.substr(0, rename.files.find('/')))) {
                const std::string key = hpi::MountSet::key(path);
                if (!key.starts_with(rename.files)) continue;
                // A file edited by an earlier rename is kept, so several renames of one file add
                // up.
                Bytes& text = edited.try_emplace(key, demo.read(key)).first->second;
                Bytes changed = renamed(text, rename.key);
                found |= changed != text;
                text = std::move(changed);
            }
            // A rename that changes no file would let the test pass without testing anything.
            EXPECT_TRUE(found) << "the demo has no " << rename.key;
        }
        data.base = &demo;
        data.modOverlay = std::make_shared<const hpi::FileMap>(std::move(edited));
        sides::load(data);
    }
    ~RenamedDemo() { sides::load(demo); }
};

std::uint64_t digestAfterABattle(const hpi::Vfs& data) {
    TypeRegistry types;
    setupRegistry(types, data);
    // Equal hashes are not enough: the registry must not be in doubt about a key either.
    EXPECT_EQ(findingsIn(types).doubts(), std::vector<std::string>{});
    MatchConfig config;
    config.dataSet = &data;
    config.mapName = "maps/alderbrook.tnt";
    for (int seat = 0; seat < 2; ++seat) config.slots.push_back({.active = true, .side = seat, .team = seat});
    config.seed = 7;
    config.unitCap = 100;
    config.startingArmy = config.startingArmyAtOnce = true;
    World world;
    setupMatch(world, types, config);
    for (int tick = 0; tick < 90; ++tick) world.tick();
    return world.stateHash();
}

TEST(GuessedKeys, AreFoundByTheirMeaningUnderAnyName) {
    const Rename renames[] = {
        {"gamedata/sidedata.tdf", guessed::sideName},
        {"gamedata/sidedata.tdf", guessed::sidePrefix},
        {"gamedata/sidedata.tdf", guessed::sideCommander},
        {"gamedata/moveinfo.tdf", guessed::moveClassName},
        {"units/", guessed::movementClass},
        {"units/", guessed::selfDestructAs},
        {"units/", guessed::weapon[0]},
        {"units/", guessed::weapon[1]},
        {"units/", guessed::weapon[2]},
    };
    // The expected value takes the same road with no renames, so that the names are the only
    // difference.
    const std::uint64_t expected = digestAfterABattle(RenamedDemo({}).data);
    for (const Rename& rename : renames)
        EXPECT_EQ(digestAfterABattle(RenamedDemo({&rename, 1}).data), expected) << rename.key;
    EXPECT_EQ(digestAfterABattle(RenamedDemo(renames).data), expected);
}

}  // namespace
}  // namespace vh::sim
