#pragma once

#include "data/generator/features/feature_lists.h"
#include "data/generator/pieces/quilt.h"

#include <optional>

namespace vh::mapgen {

// One side of a piece, laid out so that comparing it with the side that it faces reads two short arrays.
struct PieceSide {
    std::array<std::uint8_t, blockCells> heights{};
    std::array<std::uint8_t, blockTiles> shades{};
    std::array<std::uint8_t, blockTiles * sizeof(EdgeColours)> colours{};
    int shadeError = 0;                 // How far it is from the usual brightness of land, or of water.
    std::optional<int> shoreCut;        // The cell at which a shore crosses it.
    std::optional<std::size_t> beyond;  // The piece that lies next to it in the donor.
};

// What the picker needs to know of a piece. It is worked out once, since each is weighed thousands of times.
struct PieceFacts {
    std::array<PieceSide, 4> sides;
    Choices overlapping;  // The pieces that share ground with it in the donor.
    int landPercent = 0, shallowPercent = 0;
    int landShadeOff = 0,
        waterShadeOff = 0;  // How many tiles stand out from plain land, and from plain water.
    int stripeScore = 0;    // The length of the straight lines between water and anything else.
    int wholeFeatures = 0;  // On Water World: how many features it would bring along.
};

struct Survey {
    int landLum = 0, waterLum = 0;  // The usual brightness along the borders of land, and of open water.
    std::vector<PieceFacts> pieces;
};

Survey surveyPieces(Quilt& quilt, const FeatureLists& features);

}  // namespace vh::mapgen
