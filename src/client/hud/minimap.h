#pragma once

#include "client/hud/hud_links.h"
#include "client/hud/minimap_picture.h"
#include "client/overlays/range_stats.h"
#include "client/terrain/fog_texture.h"
#include "ui/gfx/shapes.h"

#include <future>
#include <optional>
#include <vector>

namespace vh::client {

class Census;
class MinimapMarkers;

// The map in the column, or over the whole view: ground, fog, units, ranges and the camera's frame.
class Minimap {
  public:
    Minimap(const HudLinks& links, const Census& census);
    ~Minimap() { resetMinimap(); }

    // Starts to paint the ground on a thread, or takes over what that has finished. Call it every frame.
    void buildMinimap(std::uint64_t nowMs);
    // Waits for the thread, which reads the terrain, and drops the picture.
    void resetMinimap();
    // For when the renderer has lost its targets, and perhaps more.
    void invalidateRenderTargets() { fog.invalidate(); }
    // Null until the picture is ready.
    SDL_Texture* texture() const { return ground.get(); }

    void draw(const Moment& m);
    // Centres the camera on the point of the map; false when it lies beside the minimap.
    bool minimapClick(const Moment& m, WindowPoint at) const;

  private:
    struct Marker {
        std::int16_t x = 0, y = 0, side = 0;
        SDL_Color colour{};
    };

    void drawStretched(const Moment& m, SDL_Texture* layer, float mapWidth, float mapHeight,
                       const Rect& map) const;
    void drawFog(const Moment& m, const Rect& map);
    void drawMarkers(const Moment& m, const Rect& map);
    void collectMarkers(const Moment& m, const Rect& canvas);
    void paintMarkers();
    void drawRings(const Moment& m, const Rect& map);
    void addRings(const MinimapMarkers& markers, WindowPoint centre, const RangeRingStats& stats);

    const HudLinks& links;
    const Census& census;

    std::stop_source stop;
    std::future<MapPicture> painting;
    std::uint64_t retryAtMs = 0;
    MapPicture picture;  // Without its pixels, once they are in the texture.
    Texture ground;

    FogTexture fog;
    bool fogColoured = false;

    // Thousands of squares are painted into one texture for each tick; the frames between only copy it.
    Texture markerLayer;
    std::uint32_t markerGeneration = 0;
    std::array<std::vector<Marker>, 3> markerLists;  // Structures, mobile units, selected units.
    std::vector<SDL_Color> markerPixels;
    std::vector<bool> isSelected;  // By slot of the frame.

    std::vector<RangeRing> rings;
    Vertices ringVertices;
};

}  // namespace vh::client
