/*
 * Checks and builds what map and mod packages have in common: digests, paths, the file table and
 * the limits on size. Paths are judged purely as text. withFileTable adds up the exact size before
 * it writes, so that a table beyond the limits throws before memory is taken for it.
 * requireModestPictures weighs the .gaf files of a package against one shared budget.
 */
#include "net/packages/package.h"

#include "base/ascii.h"
#include "data/art/gaf.h"
#include "net/link/crypto.h"
#include "net/wire/serializer.h"
#include "platform/large_results.h"

#include <algorithm>

namespace vh::net::maps {

namespace {

constexpr std::size_t longestPath = 512;
constexpr std::size_t entryOverhead = 6;

}  // namespace

std::string digestOf(ByteView bytes) { return crypto::toHex(crypto::sha256(bytes)); }

bool validDigest(std::string_view text) {
    return text.size() == 2 * sizeof(crypto::Hash) && text.find_first_not_of("0123456789abcdef") == text.npos;
}

bool isPackagePath(std::string_view path) {
    const auto isRefused = [](char c) { return c != lowered(c) || c == '\\' || c == ':' || c == '\0'; };
    if (path.size() > longestPath || std::ranges::any_of(path, isRefused)) return false;
    // Each round takes one step off the front: "maps/a.txt" gives "maps", then "a.txt", which is
    // all that is left and ends the loop. An empty path, or a slash that is leading, trailing or
    // doubled, gives an empty step and is refused.
    for (;;) {
        const std::string_view step = path.substr(0, path.find('/'));
        if (step.empty() || step == "." || step == "..") return false;
        if (step.size() == path.size()) return true;
        path.remove_prefix(step.size() + 1);
    }
}

bool safePath(std::string_view path) {
    return isPackagePath(path) &&
           std::ranges::none_of(viewOf(path), [](std::uint8_t byte) { return byte < 0x20 || byte == 0x7f; });
}

// The search starts behind "ai/", so "ai/x/y.txt" is no profile.
bool aiProfilePath(std::string_view path) {
    return path.starts_with("ai/") && path.ends_with(".txt") && path.find('/', 3) == path.npos;
}

Bytes withFileTable(ByteView head, const hpi::FileMap& files, std::string_view kind, const char* tooLarge) {
    std::uint64_t size = head.size() + 4;
    for (const auto& [path, content] : files) {
        size += entryOverhead + path.size() + content.size();
        if (size > maxPackageBytes) throw std::runtime_error(tooLarge);
        if (aiProfilePath(path) && content.size() > maxAiProfileBytes)
            throw std::runtime_error(std::string(kind) + " AI profile " + path + " exceeds 256 KiB");
    }
    Writer writer;
    platform::reserveLarge(writer.payload, size);
    writer.raw(head);
    // The limit above keeps the lengths of the contents far below 32 bits.
    writer.u32(static_cast<std::uint32_t>(files.size()));
    for (const auto& [path, content] : files) {
        writer.str(path);
        writer.u32(static_cast<std::uint32_t>(content.size()));
        writer.raw(content);
    }
    return std::move(writer.payload);
}

void requireModestPictures(const hpi::FileMap& files) {
    constexpr std::uint64_t mostForAByte = 16;  // four for each pixel, and runs pack them four times smaller
    std::uint64_t allowed = freePictureBytes;
    for (const auto& [path, content] : files)
        if (path.ends_with(".gaf")) allowed += mostForAByte * content.size();
    std::uint64_t needed = 0;
    for (const auto& [path, content] : files) {
        // Earlier rounds have thrown if needed passed allowed, so this difference cannot wrap. The
        // extra 1 leaves room for a result that goes over the budget instead of just filling it.
        if (path.ends_with(".gaf")) needed += gaf::decodedSize(content, allowed + 1 - needed);
        if (needed > allowed)
            throw std::runtime_error("its pictures take more than " + std::to_string(allowed >> 20) +
                                     " MiB of memory");
    }
}

Bytes largeCopy(ByteView bytes) {
    Bytes copy;
    platform::reserveLarge(copy, bytes.size());
    copy.assign(bytes.begin(), bytes.end());
    return copy;
}

}  // namespace vh::net::maps
