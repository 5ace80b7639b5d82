#pragma once

#include "client/terrain/map_view.h"
#include "client/view/ground.h"

namespace vh::client {

// The land of a match: its picture and its heights. The data set must outlive it, and may only be changed
// after `quiesce`. The constructor and `reload` throw when the map cannot be read; the old one then stays.
class TerrainView {
  public:
    TerrainView(Gpu& gpu, const WallClock& clock, const hpi::Vfs& data, tnt::Map map);
    TerrainView(Gpu& gpu, const WallClock& clock, const hpi::Vfs& data, const std::string& mapPath);

    const tnt::Map& map() const { return view.map(); }
    const Ground& ground() const { return heights; }
    // In world units.
    PixelSize mapSize() const;

    // Draws into the renderer's viewport, which has the size `port`. `backdrop` is a small picture of the
    // whole map that shows where nothing better is ready yet; it may be null.
    void draw(const Camera& camera, PixelSize port, SDL_Texture* backdrop = nullptr);

    void quiesce() { view.quiesce(); }
    void reload(const std::string& mapPath);

    terrain::MapView view;

  private:
    const hpi::Vfs& vfs;
    Ground heights;
};

}  // namespace vh::client
