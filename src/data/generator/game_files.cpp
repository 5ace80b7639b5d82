/*
 * Gives the generator one fixed view of the game's files. GameFiles passes the same two skip flags
 * with its listing and its lookups, so a file that is listed is also read, measured and traced to
 * its archive under the same rules. Its constructor looks once at the archives present and decides
 * how isShipped will later tell the game's own archives from others. Colours and the tile and
 * digest helpers build on those reads.
 */
#include "data/generator/game_files.h"

#include "base/ascii.h"
#include "base/files.h"
#include "data/archives/fnv.h"
#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"
#include "data/maps/tnt.h"

#include <algorithm>
#include <set>

namespace vh::mapgen {

namespace {

constexpr bool skipMaps = true, skipOverlays = true;

// Every edition has the first archive, and most have the patch. Their other archives differ in their names,
// and only those that are known stand here.
constexpr std::string_view firstArchive = "varnho1.hpi", patch = "dod31.gp3";
// Compared letter for letter with names in lower case, so an entry in capitals would match
// nothing.
constexpr std::array<std::string_view, 1> mapArchives{"drumlin.hpi"};

bool isMapArchive(std::string_view archive) { return std::ranges::count(mapArchives, archive) > 0; }

// The game, its patches and its expansions come in these. Players publish in others.
bool isKindOfTheGame(const std::string& archive) {
    constexpr std::array<std::string_view, 3> kinds{".hpi", ".gp3", ".ccx"};
    return std::ranges::count(kinds, vpath::extension(archive)) > 0;
}

// Of all archives that do not lie in map folders, in lower case.
std::set<std::string> archivesOf(const hpi::Vfs& data) {
    // Follows the chain of bases down to the last, so archives of the lower data sets count too.
    std::set<std::string> names;
    for (const hpi::Vfs* part = &data; part; part = part->base)
        for (const hpi::Vfs::Layer& layer : part->layers)
            for (const hpi::Archive& archive : layer.set.openArchives())
                if (!layer.mapFolder) names.insert(lowered(utf8(archive.path.filename())));
    return names;
}

}  // namespace

// Keeps a reference, so the data set must outlive this object. The kind of an archive decides only
// when the first archive is there and no known archive of maps is.
GameFiles::GameFiles(const hpi::Vfs& dataSet) : data(dataSet) {
    const std::set<std::string> archives = archivesOf(data);
    namesUnknown =
        archives.contains(std::string(firstArchive)) && std::ranges::none_of(archives, isMapArchive);
}

std::vector<std::string> GameFiles::list(std::string_view folder, std::string_view extension) const {
    std::vector<std::string> keys;
    for (std::string& path : data.list(folder, skipMaps, skipOverlays))
        if (vpath::extension(path) == extension) keys.push_back(vpath::key(std::move(path)));
    // Sorts after the paths have become keys, since their spelling could order them differently.
    std::ranges::sort(keys);
    return keys;
}

std::optional<Bytes> GameFiles::tryRead(std::string_view path) const {
    return data.tryRead(path, skipMaps, skipOverlays);
}

std::optional<std::uint64_t> GameFiles::sizeOf(std::string_view path) const {
    return data.sizeOf(path, skipMaps, skipOverlays);
}

std::string GameFiles::archiveOf(std::string_view path) const {
    return data.archiveNameOf(path, skipMaps, skipOverlays);
}

bool GameFiles::isShipped(std::string_view path) const {
    const std::string archive = archiveOf(path);
    return archive == firstArchive || archive == patch || isMapArchive(archive) ||
           (namesUnknown && isKindOfTheGame(archive));
}

// The handler spans the whole body: a missing file is parsed as empty text, and a runtime error
// from reading or parsing gives an empty node.
tdf::Node GameFiles::readText(std::string_view path) const try {
    return tdf::parseText(tryRead(path).value_or(Bytes{}), path);
} catch (const std::runtime_error&) {
    return {};
}

Colours::Colours(const GameFiles& files) {
    constexpr std::size_t entrySize = 4;
    const Bytes file = files.tryRead(palettePath).value_or(Bytes{});
    // The table needs 256 * 4 = 1024 bytes, and the fourth byte of an entry is passed over. A
    // shorter file counts as none: index 200 then becomes {200, 200, 200}, with a luminance of
    // 2000.
    present = file.size() >= table.size() * entrySize;
    for (std::size_t index = 0; index < table.size(); ++index)
        for (std::size_t channel = 0; channel < 3; ++channel)
            table[index][channel] = present ? file[index * entrySize + channel] : static_cast<int>(index);
}

std::uint8_t Colours::shadeOf(ByteView pixels) const {
    int sum = 0;
    // Divides pixel by pixel, dropping each remainder. Dividing the sum instead could change
    // shades, and with them what is derived from them.
    for (const std::uint8_t pixel : pixels) sum += luminance(pixel) / 10;
    return static_cast<std::uint8_t>(sum / tnt::tilePixels);
}

ByteView pixelsOf(ByteView tileGfx, std::size_t tile) {
    return tileGfx.subspan(tile * tnt::tilePixels, tnt::tilePixels);
}

std::uint64_t digestOf(ByteView bytes) {
    hpi::Fnv digest(digestStart);
    digest.add(bytes);
    return digest.value();
}

}  // namespace vh::mapgen
