/*
 * Joins the drawn map with its heights, both made from the one map that `view` owns, and turns the
 * camera into the window that the map view draws.
 */
#include "client/terrain/terrain_view.h"

#include "data/generator/generate.h"

namespace vh::client {

TerrainView::TerrainView(Gpu& gpu, const WallClock& clock, const hpi::Vfs& data, tnt::Map map)
    : view(gpu, clock, data, std::move(map)), vfs(data), heights(view.map()) {}

TerrainView::TerrainView(Gpu& gpu, const WallClock& clock, const hpi::Vfs& data, const std::string& mapPath)
    : TerrainView(gpu, clock, data, mapgen::genOrLoad(data, mapPath)) {}

PixelSize TerrainView::mapSize() const {
    return {map().tilesWide * terrain::blockSide, map().tilesHigh * terrain::blockSide};
}

void TerrainView::draw(const Camera& camera, PixelSize port, SDL_Texture* backdrop) {
    view.draw({camera.x, camera.z, camera.zoom, port.w, port.h}, backdrop);
}

void TerrainView::reload(const std::string& mapPath) {
    // The new map is read before `replace` is entered, so a failed read changes nothing. The
    // heights follow, as they come from the replaced map.
    view.replace(mapgen::genOrLoad(vfs, mapPath));
    heights = Ground(map());
}

}  // namespace vh::client
