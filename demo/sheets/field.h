#pragma once

#include "demo/art/model_picture.h"
#include "demo/land/relief.h"
#include "demo/sheets/board.h"
#include "demo/writers/land.h"

#include <functional>
#include <vector>

namespace vh::demo {

// A part of a map, a pixel for each map unit.
struct Frame {
    int left = 0, top = 0, width = 0, height = 0;
};

// The ways of units of one colour, each as the places where its unit was, the oldest first.
struct Trails {
    Rgb color;
    std::vector<std::vector<Spot>> ways;
};

// A piece of land with all that grows and stands on it, as the game would show it. Places are map units from
// the corner of the map.
class Field {
  public:
    Field(const MapFile& map, Frame frame);

    // Whatever stands farther south stands in front; `nearer` moves it in that order alone.
    void stand(Spot at, int nearer, std::function<void(Board&, int x, int y)> draw);
    void stand(Spot at, const Piece& model, const Look& look);
    void fly(Spot at, const Piece& model, const Look& look);

    Board draw(const std::vector<Trails>& trails = {}) const;

  private:
    struct Sprite {
        Spot at;
        int nearer;
        std::function<void(Board&, int, int)> draw;
    };

    double rowOf(Spot at) const;  // in the picture: high ground shows farther up
    void draw(Board& board, const Trails& trails) const;

    const MapFile& map;
    Frame frame;
    std::vector<Sprite> sprites;
};

}  // namespace vh::demo
