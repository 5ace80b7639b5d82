/*
 * Holds one map's picture, caption and start positions, and draws them. showRoomMap() or
 * showPick() comes before drawing: turnTo() compares keys, and only a new key leads to a read of
 * the map's files or to a request to the roller. A generated map is asked for again on each such
 * call until it is there. The world size, in the units of the start positions, turns those
 * positions into places on the picture.
 */
#include "client/lobby/map_preview.h"

#include "client/room/map_list.h"
#include "client/room/map_seats.h"
#include "client/view/game_data.h"
#include "client/view/viewer.h"
#include "data/archives/play_data.h"
#include "data/archives/virtual_path.h"
#include "data/art/palette.h"
#include "data/generator/map_id.h"
#include "data/maps/map_picture.h"
#include "data/maps/minimap.h"
#include "sim/setup/schemas.h"

#include <algorithm>
#include <numbers>

namespace vh::client {

namespace {

using mapgen::cellsPerSizeUnit;
// World units along one map cell. A map 128 cells wide is 2048 units wide, the scale in which
// start positions are given.
constexpr int cellSide = 16;

// Returns the part of the map's small picture that the map covers.
PixelSize radarSize(const tnt::Map& map) {
    if (map.minimapWidth == terrain::minimapSide && map.minimapHeight == terrain::minimapSide) {
        const auto [width, height] = terrain::minimapContent(map);
        return {width, height};
    }
    // Other pictures are measured by their content: the width is the furthest column of any row
    // that isn't filler, the height the last such row. If row 0 ends at x = 2 and row 1 at x = 1,
    // with filler below, the result is 3 by 2.
    constexpr std::uint8_t filler = 100;
    PixelSize covered;
    for (int y = 0; y < map.minimapHeight; ++y)
        for (int x = 0; x < map.minimapWidth; ++x)
            if (map.minimap[std::size_t(y) * map.minimapWidth + x] != filler)
                covered = {std::max(covered.w, x + 1), y + 1};
    // A picture of nothing but filler counts as covered whole, so the texture never gets a size of
    // zero from it.
    return covered.w > 0 ? covered : PixelSize{map.minimapWidth, map.minimapHeight};
}

Texture radarPicture(Gpu& gpu, const tnt::Map& map, const gaf::Palette& palette) {
    // Guards the indexing below. The product is taken in 64 bits, so large sides can't overflow
    // it. An empty texture makes the preview fall back to its placeholder.
    if (map.minimap.empty() || std::ssize(map.minimap) < std::int64_t{map.minimapWidth} * map.minimapHeight)
        return {};
    const PixelSize size = radarSize(map);
    Bytes pixels;
    for (int y = 0; y < size.h; ++y)
        for (int x = 0; x < size.w; ++x) {
            const gaf::Color colour = palette.colors[map.minimap[std::size_t(y) * map.minimapWidth + x]];
            pixels.insert(pixels.end(), {colour.red, colour.green, colour.blue, 255});
        }
    Texture texture = gpu.create(size.w, size.h);
    if (!texture || !texture.upload(pixels)) return {};
    SDL_SetTextureScaleMode(texture.get(), SDL_ScaleModeLinear);
    return texture;
}

// Prefers what the .ota file beside the map says and computes what it lacks: the size from the
// cells, the players from the number of starts. A missing file counts as empty text. The result
// reads like "8 x 8   4 PLAYER", or has the size alone if no player count is found.
std::string captionOf(const hpi::Vfs& data, const std::string& path, const tnt::Map& map) {
    const Bytes file = data.tryRead(vpath::replaceExtension(path, ".ota")).value_or(Bytes{});
    const std::string ota(file.begin(), file.end());
    std::string size = otaField(ota, "size"), players = otaField(ota, "numplayers");
    if (size.empty())
        size = std::to_string(map.width / cellsPerSizeUnit) + " x " +
               std::to_string(map.height / cellsPerSizeUnit);
    if (const int starts = startCountOf(data, path); players.empty() && starts > 0)
        players = std::to_string(starts);
    return players.empty() ? size : size + "   " + players + " PLAYER";
}

// Appends 20 triangles that share the centre. Corner 20 lies a full turn on from corner 0 and
// closes the disc.
void pushDisc(Vertices& list, SDL_FPoint centre, float radius, SDL_Color colour) {
    constexpr int corners = 20;
    const auto corner = [&](int i) {
        const float angle = 2 * std::numbers::pi_v<float> * i / corners;
        return SDL_Vertex{
            {centre.x + radius * std::cos(angle), centre.y + radius * std::sin(angle)}, colour, {}};
    };
    for (int i = 0; i < corners; ++i)
        list.insert(list.end(), {{centre, colour, {}}, corner(i), corner(i + 1)});
}

// The discs go into one list from the largest to the smallest, since later triangles cover earlier
// ones. A radius of 11 gives a black disc of 13, a light ring of 12 and the colour on top.
void drawMarker(Pen& pen, SDL_FPoint at, float radius, SDL_Color colour, std::size_t number) {
    Vertices discs;
    pushDisc(discs, at, radius + 2, {0, 0, 0, 255});
    pushDisc(discs, at, radius + 1, {235, 235, 240, 255});
    pushDisc(discs, at, radius, colour);
    drawTriangles(pen.gpu, discs);
    // Weighs the channels by perceived brightness, in thousandths, with the limit at 150 of 255.
    // Pure green gives 149685 and counts as dark, so its number is light; yellow gives 225930 and
    // gets a dark one.
    const bool isDark = 299 * colour.r + 587 * colour.g + 114 * colour.b <= 150000;
    const float size = radius * (number < 10 ? 0.19F : 0.15F);
    pen.centred(std::to_string(number), at.x, at.y - size * capitalHeight / 2, size,
                isDark ? SDL_Color{250, 250, 252, 255} : SDL_Color{16, 16, 20, 255});
}

// Returns where a share of a side lies, but at least `margin` from both its ends.
float placeOn(float begin, float length, float position, float whole, float margin) {
    // On a very short side the margins would cross, and std::clamp is undefined when its lower
    // bound exceeds the upper. With begin 100, length 200 and margin 13, position 0 of 1000 lands
    // at 113 and position 500 at 200. A whole of zero gives the middle.
    margin = std::min(margin, length / 2);
    return begin + std::clamp(whole > 0 ? position / whole * length : length / 2, margin, length - margin);
}

}  // namespace

// Returns true if the caller has to load the new map. The old data is dropped here, so a failed
// read leaves an empty preview and not the previous map.
bool MapPreview::turnTo(const std::string& newKey, const std::string& newName) {
    if (newKey == shownKey) return false;
    shownKey = newKey;
    name = newName;
    packageFiles = nullptr;
    pending = mapgen::isGeneratedMapId(name);
    // From one generated map to the next, the old picture, world size and starts stay together
    // until awaitGenerated() replaces them. After an installed map there is nothing to keep, and
    // the reset below runs.
    if (pending && generated) return true;
    if (!pending) roller.cancel();
    generated = nullptr;
    picture.reset();
    world = {};
    sizeAndPlayers.clear();
    starts.reset();
    return true;
}

void MapPreview::showRoomMap() {
    const std::string& map = links.room().map;
    const net::maps::PackagePtr package = mapgen::isGeneratedMapId(map) ? nullptr : links.session.map.package;
    // The digest is part of the key, so a package with the same map name but other content is read
    // again. The prefix separates the room's map from a pick, which may come from other files.
    if (turnTo("room:" + map + "#" + (package ? package->digest : ""), map)) {
        path = package ? package->name : hpi::findMap(links.data.vfs, map);
        if (package) packageFiles = package->files;
        readMap();
    }
    if (pending) awaitGenerated();
    findStarts();
}

void MapPreview::showPick(const std::string& mapName, const std::string& mapPath) {
    if (turnTo("pick:" + mapPath, mapName)) {
        path = mapPath;
        readMap();
    }
    if (pending) awaitGenerated();
    findStarts();
}

// A packaged map brings its own files and skips the cache. Otherwise a cached copy, if there is
// one, replaces both the path and the overlay; the two belong together.
MapPreview::WholeMap MapPreview::wholeMap() const {
    WholeMap map{pictureData(), path};
    if (auto cached = packageFiles ? std::nullopt : links.data.vfs.cachedMap(path))
        std::tie(map.path, map.data.packageOverlay) = std::move(*cached);
    return map;
}

// Enough for the small picture, the size and the start positions. A large map has 70 MB.
hpi::Vfs MapPreview::pictureData() const {
    hpi::Vfs data;
    // Only a pointer to the installed data, which must outlive the returned object.
    data.base = &links.data.vfs;
    data.packageOverlay = packageFiles;
    return data;
}

void MapPreview::readMap() {
    // A generated map has no terrain to read here; awaitGenerated() fills in the same members once
    // it is made.
    if (path.empty() || pending) return;
    const hpi::Vfs data = pictureData();
    const std::optional<tnt::Map> map = tnt::loadPicture(data, path);
    if (!map) return logRoomLine("room: no preview of '" + name + "'");
    world = {float(map->width) * cellSide, float(map->height) * cellSide};
    picture = radarPicture(pen.gpu, *map, terrain::loadGamePalette(links.data.vfs));
    sizeAndPlayers = captionOf(data, path, *map);
}

void MapPreview::awaitGenerated() {
    const MapRoller::Rolled* const rolled = roller.roll(name);
    // Null means that the map is still being made, and the next frame asks again.
    if (!rolled) return;
    pending = false;
    generated = rolled->map;
    // The previous generated map's picture was kept up to this point. It goes even when the new
    // one failed, so that it can't pass for the map now named.
    picture.reset();
    sizeAndPlayers.clear();
    starts.reset();
    if (!generated) return logRoomLine("room: no preview of '" + name + "': " + rolled->error);
    world = {float(generated->width) * cellSide, float(generated->height) * cellSide};
    picture = radarPicture(pen.gpu, *generated, terrain::loadGamePalette(links.data.vfs));
    sizeAndPlayers = captionOf(links.data.vfs, path, *generated);
}

void MapPreview::findStarts() {
    // While a map is awaited, the starts on view still belong to the old picture and must not be
    // replaced.
    if (pending) return;
    const int wanted = schemaPlayers(links.room());
    // The positions depend on the number of players, so a change of seats parses them again. A new
    // map has reset them and gets here even with the same count.
    if (starts && wanted == playerCount) return;
    playerCount = wanted;
    starts = sim::parseStartPositions(pictureData(), path, playerCount, -1);
}

// Turns the list of starts by seat into colours by start. With three starts and seats at 2 and 0,
// entry 2 gets the first seat's colour, entry 0 the second's, and entry 1 stays empty. Seats with
// a spot out of range are skipped.
StartColours MapPreview::seatColours() const {
    StartColours colours(starts ? starts->size() : 0);
    if (colours.empty()) return colours;
    const auto& palette = links.viewer.seats.colorPalette;
    const std::vector<int> spots = startsOfSeats(links.room(), static_cast<int>(colours.size()));
    for (std::size_t seat = 0; seat < spots.size(); ++seat)
        if (spots[seat] >= 0 && spots[seat] < std::ssize(colours))
            colours[spots[seat]] = palette[links.room().slots[seat].colour % palette.size()];
    return colours;
}

Rect MapPreview::drawPicture(const Rect& area) {
    if (!picture) return {};
    // The smaller ratio keeps the proportions. A picture of 100 by 50 in an area of 200 by 200 is
    // drawn at 200 by 100, with 50 free above and below.
    const float scale = std::min(area.w / picture.width(), area.h / picture.height());
    const float width = picture.width() * scale, height = picture.height() * scale;
    const Rect shown(area.x + (area.w - width) / 2, area.y + (area.h - height) / 2, width, height);
    drawTexture(pen.gpu, picture.get(), shown);
    return shown;
}

void MapPreview::draw(const Rect& area, const StartColours& colours, std::function<void()> enlarge) {
    fill(pen.gpu, area, {18, 20, 28, 255});
    drawStartMarkers(drawPicture(area), colours, 11);
    // Only a finished map can be enlarged. While another is being generated, the old picture stays
    // visible but takes no click.
    if (picture && !pending) {
        pen.ui.hots.addClick(area, std::move(enlarge));
        pen.ui.clickHint(area);
    } else {
        drawPlaceholder(area);
    }
    outline(pen.gpu, area, wellEdge);
}

// With an old picture, a band over it tells that the next map is coming. Without one, an error of
// the roller takes precedence over the plain waiting or missing text.
void MapPreview::drawPlaceholder(const Rect& area) {
    const Rect band(area.x, area.y + area.h / 2 - 14, area.w, 28);
    if (picture) {
        fill(pen.gpu, band, {12, 14, 20, 200});
        uiTextCentred(pen.gpu, "GENERATING", band, 1.6F, {200, 205, 220, 255});
    } else if (!roller.errorOf(name).empty()) {
        pen.centred("MAP UNAVAILABLE", band.x + band.w / 2, band.y - 2, 1.4F, soft);
        pen.centred("CHECK RETAIL DATA", band.x + band.w / 2, band.y + 18, 1.4F, {220, 140, 120, 255});
    } else {
        uiTextCentred(pen.gpu, pending ? "GENERATING" : "NO PREVIEW", band, 1.6F, {120, 125, 140, 255});
    }
}

void MapPreview::drawStartMarkers(const Rect& area, const StartColours& colours, float largestRadius) {
    if (!starts || area.empty()) return;
    constexpr SDL_Color nobody{34, 36, 46, 255};
    // The radius is 6 percent of the shorter side, at least 7, but never above the given largest.
    // With a largest of 11, a side of 150 gives 9 and a side of 300 gives 11.
    const float radius = std::min(largestRadius, std::max(7.0F, 0.06F * std::min(area.w, area.h)));
    for (std::size_t i = 0; i < starts->size(); ++i) {
        const auto [x, z] = (*starts)[i];
        const SDL_FPoint at{placeOn(area.x, area.w, x, world.x, radius + 2),
                            placeOn(area.y, area.h, z, world.y, radius + 2)};
        drawMarker(pen, at, radius, i < colours.size() ? colours[i].value_or(nobody) : nobody, i + 1);
    }
}

}  // namespace vh::client
