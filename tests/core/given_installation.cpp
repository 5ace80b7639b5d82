#include "data/archives/virtual_path.h"
#include "platform/this_process.h"
#include "tests/support/data_set.h"

namespace vh::test {

// The expected digests belong to the bytes of one demo, so another system reads it and writes none of its
// own.
const std::filesystem::path& demoInstallation() {
    static const std::filesystem::path path =
        u8path(platform::environmentValue("VH_TEST_INSTALLATION").value());
    return path;
}

}  // namespace vh::test
