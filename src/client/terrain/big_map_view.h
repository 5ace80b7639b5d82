#pragma once

#include "client/terrain/feature_pictures.h"
#include "client/terrain/map_view.h"

#include <memory>

namespace vh::client {

// A whole map with its features, fitted into a rectangle. It owns the data set that it reads, so the lobby
// can drop it at any time. The constructors and `setPlayers` throw when the map cannot be read.
class BigMapView {
  public:
    BigMapView(Gpu& gpu, const WallClock& clock, std::unique_ptr<hpi::Vfs> data, std::string mapPath,
               int players);
    // A map that exists only in memory has no schemas, and so only the features of its own plane.
    BigMapView(Gpu& gpu, const WallClock& clock, std::unique_ptr<hpi::Vfs> data, tnt::Map map);
    ~BigMapView();

    // Shows the features that a match of so many players would begin with.
    void setPlayers(int count);
    // Centres the map in `area` and returns the rectangle that it fills, which is empty when nothing was
    // drawn.
    Rect draw(const Rect& area);

    float worldW() const { return float(view.map().tilesWide * terrain::blockSide); }
    float worldH() const { return float(view.map().tilesHigh * terrain::blockSide); }
    bool settled() const { return view.settled(); }

  private:
    struct Sprite {
        Texture texture;
        float originX = 0, originY = 0;
    };
    struct Placed {
        float x, z;  // the top left corner of its footprint
        const Sprite* sprite;
    };

    const Sprite& spriteFor(const std::string& name);
    void placeFeatures();

    Gpu& gpu;
    std::unique_ptr<hpi::Vfs> vfs;
    std::string mapName;
    int playerCount = -1;
    terrain::MapView view;
    std::unordered_map<std::string, featureart::Def> defs = featureart::loadDefs(*vfs);
    featureart::Painter painter{*vfs};
    std::map<std::string, Sprite> sprites;  // also those without a picture, so that each is tried once
    std::vector<Placed> placed;
};

}  // namespace vh::client
