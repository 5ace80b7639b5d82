/*
 * Draws a whole map, scaled to fit a rectangle, with the pictures of its features on top.
 * Construction loads the map into `view` and ends in `placeFeatures`, which turns the plane of
 * feature indices into `placed`, a list of positions and sprite pointers. `draw` only walks that
 * list, so features change solely when `placeFeatures` runs again. The pointers lead into
 * `sprites`, a `std::map`, whose entries stay where they are while others are added.
 */
#include "client/terrain/big_map_view.h"

#include "base/ascii.h"
#include "data/archives/vfs.h"
#include "data/generator/generate.h"
#include "sim/setup/map_features.h"

namespace vh::client {

// `view` reads `*vfs` and `mapName`, so both must stay declared before it in the class; the
// parameters are already moved from by then.
BigMapView::BigMapView(Gpu& owner, const WallClock& clock, std::unique_ptr<hpi::Vfs> data,
                       std::string mapPath, int players)
    : gpu(owner),
      vfs(std::move(data)),
      mapName(std::move(mapPath)),
      playerCount(players),
      view(gpu, clock, *vfs, mapgen::genOrLoad(*vfs, mapName)) {
    placeFeatures();
}

BigMapView::BigMapView(Gpu& owner, const WallClock& clock, std::unique_ptr<hpi::Vfs> data, tnt::Map map)
    : gpu(owner), vfs(std::move(data)), view(gpu, clock, *vfs, std::move(map)) {
    placeFeatures();
}

BigMapView::~BigMapView() = default;

void BigMapView::setPlayers(int count) {
    // The new count is stored even when nothing is placed again, as for a map without a name.
    if (std::exchange(playerCount, count) != count && !mapName.empty()) placeFeatures();
}

Rect BigMapView::draw(const Rect& area) {
    // A map without area would make the next line divide by zero.
    if (worldW() <= 0 || worldH() <= 0 || area.empty()) return {};
    // The tighter direction decides: a world of 4096 by 2048 in an area of 800 by 600 gets 800 /
    // 4096, so it fills 800 by 400 and sits 100 pixels down.
    const float fit = std::min(area.w / worldW(), area.h / worldH());
    const int width = std::max(1, int(fit * worldW())), height = std::max(1, int(fit * worldH()));
    const SDL_Rect port{int(area.x + (area.w - float(width)) / 2), int(area.y + (area.h - float(height)) / 2),
                        width, height};
    // Cutting to whole pixels can make the two ratios differ slightly. The larger one covers the
    // port to its last row and column.
    const float zoom = std::max(float(width) / worldW(), float(height) / worldH());

    const RenderState outside(gpu);
    // From here on SDL takes coordinates relative to the port, which is why the map and its
    // features start at 0, 0.
    SDL_RenderSetViewport(gpu.renderer(), &port);
    view.draw({0, 0, zoom, width, height});
    for (const auto& [x, z, sprite] : placed)
        drawTexture(gpu, sprite->texture.get(),
                    {(x - sprite->originX) * zoom, (z - sprite->originY) * zoom,
                     float(sprite->texture.width()) * zoom, float(sprite->texture.height()) * zoom});
    return {float(port.x), float(port.y), float(width), float(height)};
}

const BigMapView::Sprite& BigMapView::spriteFor(const std::string& name) {
    // The entry is made before anything can fail, so a name without a picture is found again as an
    // empty sprite and not loaded twice.
    const auto [entry, isNew] = sprites.try_emplace(lowered(name));
    Sprite& sprite = entry->second;
    const auto def = isNew ? defs.find(entry->first) : defs.end();
    if (def == defs.end()) return sprite;
    const featureart::Picture picture = painter.image(def->second);
    if (picture.empty()) return sprite;
    sprite = {gpu.createUncounted(picture.width, picture.height), float(picture.originX),
              float(picture.originY)};
    if (!sprite.texture) return sprite;
    sprite.texture.upload(picture.pixels);
    SDL_SetTextureBlendMode(sprite.texture.get(), SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(sprite.texture.get(), SDL_ScaleModeLinear);
    return sprite;
}

void BigMapView::placeFeatures() {
    // Cleared first, so that a plane of the wrong size leaves no features instead of old ones.
    placed.clear();
    const tnt::Map& map = view.map();
    if (std::cmp_not_equal(map.featureAt.size(), std::int64_t{map.width} * map.height)) return;
    const auto ofSchema = mapName.empty() ? std::vector<sim::SchemaFeature>()
                                          : sim::readMapSchemaFeatures(*vfs, mapName, playerCount, -1);
    const auto [plane, names] = sim::installedMapFeaturePlane(map, *vfs, ofSchema);

    constexpr int cellSide = terrain::blockSide / 2;
    std::vector<const Sprite*> spriteOfName(names.size());
    // Cells run row by row, so features further down the map are drawn later, over those above
    // them. In a map 128 cells wide, cell 130 is column 2 of row 1.
    for (int cell = 0; cell < std::ssize(plane); ++cell) {
        // An index beyond the names stands for a cell without a feature to show.
        if (plane[cell] >= names.size()) continue;
        const Sprite*& sprite = spriteOfName[plane[cell]];
        if (!sprite) sprite = &spriteFor(names[plane[cell]]);
        if (sprite->texture)
            placed.push_back(
                {float(cell % map.width * cellSide), float(cell / map.width * cellSide), sprite});
    }
}

}  // namespace vh::client
