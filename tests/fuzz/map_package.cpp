#include "net/packages/map_package.h"

// No digest is expected, so every input gets past the checksum. What is taken holds its map and only safe
// paths.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace vh::net::maps;
    PackagePtr package;
    try {
        package = decode(vh::Bytes(data, data + size), {});
    } catch (const std::runtime_error&) {
        return 0;
    }
    if (!package->files->contains(package->name)) __builtin_trap();
    for (const auto& [path, content] : *package->files)
        if (!safePath(path)) __builtin_trap();
    if (*decode(encode(package->name, *package->files), {})->files != *package->files) __builtin_trap();
    return 0;
}
