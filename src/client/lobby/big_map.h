#pragma once

#include "client/lobby/map_preview.h"

namespace vh::client {

class BigMapView;
class MapList;

// The map of the preview over the whole window, with its features.
class BigMap {
  public:
    BigMap(Pen& lobbyPen, const WallClock& wallClock, MapPreview& mapPreview, const MapList& mapList);
    ~BigMap();

    enum class Markers { Plain, OfSeats };

    bool isOpen() const { return view != nullptr; }
    // A map that cannot be read leaves it closed.
    void open(Markers look);
    // Its threads have ended when this returns.
    void close();
    // Closes when the preview has turned to another map.
    void follow();
    // Its button and texts are laid out in canvas units of `scale` pixels, from the window's corner.
    void draw(PixelSize window, float scale);

  private:
    Pen& pen;
    const WallClock& clock;
    MapPreview& preview;
    const MapList& maps;
    std::unique_ptr<BigMapView> view;
    std::string key;
    int players = -1;
    Markers markers = Markers::Plain;
};

}  // namespace vh::client
