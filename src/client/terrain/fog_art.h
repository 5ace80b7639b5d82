#pragma once

#include "data/art/palette.h"

#include <array>
#include <optional>

namespace vh::hpi {
class Vfs;
}

namespace vh::terrain {

// What gives the fog of war its classic look: ragged edges, and the palette's greys for ground seen before.
struct FogArt {
    static constexpr int pieceSide = 32;
    static constexpr int pieceCount =
        14;  // one for each way in which some, but not all, of four corners are fogged
    static constexpr int variants = 4;
    static constexpr int sheetWidth = pieceCount * pieceSide;
    static constexpr int sheetHeight = 2 * variants * pieceSide;

    // A row of pieces for each grey variant, then one for each black variant. Fogged pixels are 255.
    Bytes masks = Bytes(sheetWidth * sheetHeight);
    // The palette's colour nearest to each level of grey.
    std::array<gaf::Color, 256> greyToPalette{};

    gaf::Color greyOf(gaf::Color colour) const {
        return greyToPalette[(colour.red + colour.green + colour.blue) / 3];
    }
};

// Gives nothing, and logs why, when the palette or the pieces cannot be read.
std::optional<FogArt> loadFogArt(const hpi::Vfs& data);

}  // namespace vh::terrain
