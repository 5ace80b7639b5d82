#include "net/packages/mod_package.h"

#include "data/archives/mods.h"
#include "net/wire/serializer.h"

#include <algorithm>

namespace vh::net::mods {

namespace {

constexpr std::string_view magic = "TOV2";
constexpr std::size_t longestPackName = 128;

void require(bool holds, const char* fault) {
    if (!holds) throw std::runtime_error(fault);
}

// Names and paths ascend strictly, so that one selection has one encoding.
std::string readPackNames(Reader& reader) {
    constexpr std::string_view refused("/\\\r\n\0", 5);
    const std::uint32_t count = reader.u32();
    require(count <= hpi::mostModPacks, "too many mod packs");
    std::string joined, previous;
    for (std::uint32_t i = 0; i < count; ++i) {
        std::string name = reader.str();
        require(name > previous && name.size() <= longestPackName && name.find_first_of(refused) == name.npos,
                "invalid mod pack name");
        joined.append(i == 0 ? "" : ", ").append(name);
        previous = std::move(name);
    }
    return joined;
}

hpi::FileMap readFiles(Reader& reader) {
    const std::uint32_t count = reader.u32();
    require(reader.ok, "invalid mod package length");
    require(count <= hpi::mostModFiles, "too many mod files");
    hpi::FileMap files;
    for (std::uint32_t i = 0; i < count; ++i) {
        std::string path = reader.str();
        require(maps::isPackagePath(path) && (files.empty() || path > files.rbegin()->first),
                "invalid mod file path");
        const ByteView content = reader.raw(reader.u32());
        if (maps::aiProfilePath(path))
            require(reader.ok && content.size() <= maps::maxAiProfileBytes,
                    "mod AI profile truncated or over 256 KiB");
        require(reader.ok, "truncated mod file");
        files.emplace_hint(files.end(), std::move(path), maps::largeCopy(content));
    }
    require(reader.left() == 0, "invalid mod package length");
    return files;
}

maps::PackagePtr parse(Bytes bytes, std::string digest) {
    const auto package = std::make_shared<maps::Package>();
    package->bytes = std::move(bytes);
    package->digest = std::move(digest);
    Reader reader(package->bytes);
    require(std::ranges::equal(reader.raw(magic.size()), viewOf(magic)), "invalid mod package version");
    package->name = readPackNames(reader);
    package->files = std::make_shared<const hpi::FileMap>(readFiles(reader));
    maps::requireModestPictures(*package->files);
    return package;
}

}  // namespace

maps::PackagePtr build(const std::filesystem::path& dataFolder, std::vector<std::string> packs) {
    std::ranges::sort(packs);
    Writer head;
    head.raw(viewOf(magic));
    head.u32(static_cast<std::uint32_t>(packs.size()));
    for (const std::string& name : packs) head.str(name);
    Bytes bytes = maps::withFileTable(head.payload, hpi::modFiles(dataFolder, hpi::ModKind::Game, packs),
                                      "mod", "mod package too large");
    std::string digest = maps::digestOf(bytes);
    return parse(std::move(bytes), std::move(digest));
}

maps::PackagePtr decode(Bytes bytes, std::string_view expectedDigest) {
    require(bytes.size() <= maps::maxPackageBytes && maps::digestOf(bytes) == expectedDigest,
            "mod package checksum mismatch");
    return parse(std::move(bytes), std::string(expectedDigest));
}

}  // namespace vh::net::mods
