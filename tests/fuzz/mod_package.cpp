#include "net/packages/mod_package.h"

// Each input comes with its right digest, so that it gets past the checksum.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace vh::net;
    try {
        const auto package = mods::decode(vh::Bytes(data, data + size), maps::digestOf({data, size}));
        for (const auto& [path, content] : *package->files)
            if (path.starts_with('/') || ("/" + path + "/").find("/../") != path.npos) __builtin_trap();
    } catch (const std::runtime_error&) {}
    return 0;
}
