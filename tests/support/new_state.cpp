/*
 * Tells whoever gets another digest than the expected one what to do about it. demoDigest
 * condenses the demo into one number, and afterNewDataOrRule compares it with the recorded one: if
 * they agree, the data is ruled out and a rule has changed, otherwise the data gets the blame.
 */
#include "tests/support/new_state.h"

#include "data/archives/gameplay_digest.h"
#include "data/archives/installation.h"
#include "tests/support/data_set.h"
#include "tests/support/expected_digests.h"

namespace vh::test {

std::uint64_t demoDigest() {
    const hpi::Vfs data = hpi::mountRetailRoot(demoInstallation(), {}, {});
    // Starts from the hash of the gameplay data. The maps are added in the order of their list.
    hpi::Fnv digest(hpi::gameplayHash(data));
    for (const std::string& map : data.list("maps")) digest.add(data.read(map));
    return digest.value();
}

std::string afterANewRule() {
    return "A rule of the game has changed. If you meant it to, write the new number into "
           "tests/support/expected_digests.h,\nand say in the commit which rule. If you did not, "
           "docs/determinism.md shows how to find the line that did it.";
}

std::string afterNewDataOrRule() {
    if (demoDigest() == expected::demoData) return "The demo is as it was. " + afterANewRule();
    return "The demo's units, weapons, features or maps have changed, so a match on it goes another way. "
           "That is "
           "as it should be:\nwrite the new number into tests/support/expected_digests.h.";
}

}  // namespace vh::test
