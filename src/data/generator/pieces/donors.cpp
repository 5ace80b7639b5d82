/*
 * Picks the donors for one random map and answers questions about their tiles. `chooseDonors`
 * makes several passes over the donors, each asking for what the chosen ones still lack, within
 * one shared budget of tiles. The constructor of `Donors` then loads the maps of the chosen donors
 * alone; the other entries stay without a map, so the tile methods may be called only for chosen
 * donors. Facts about a tile are worked out at the first request and kept under its number in the
 * donor.
 */
#include "data/generator/pieces/donors.h"

#include "data/generator/harvest/cache.h"

#include <algorithm>
#include <numeric>

namespace vh::mapgen {

namespace {

using harvest::Kind;

// How many pieces of each sort some donors give.
struct Yield {
    std::array<int, 5> kinds{};
    std::array<int, 16> masks{};

    int of(Kind kind) const { return kinds[static_cast<std::size_t>(kind)]; }
    void add(const harvest::Piece& piece) {
        ++kinds[static_cast<std::size_t>(piece.kind)];
        ++masks[piece.mask];
    }
};

class DonorChoice {
  public:
    DonorChoice(const Draft& draft, const harvest::Library& all)
        : library(all), order(library.donors.size()), yields(library.donors.size()) {
        std::iota(order.begin(), order.end(), 0);
        // Sorting by the draft's hash of each number mixes the donors, and equal hashes keep the
        // library's order.
        std::ranges::stable_sort(order, {},
                                 [&](std::size_t i) { return draft.hashed(Stream::DonorOrder, i + 1); });
        for (const harvest::Piece& piece : library.pieces)
            yields[static_cast<std::size_t>(piece.donor)].add(piece);
    }

    // Goes through the donors, and takes each that the budget allows and that `isWanted` asks for.
    void takeEach(auto isWanted) {
        constexpr int mostTiles = 16384;
        for (const std::size_t donor : order) {
            const int tiles = library.donors[donor].tilesUsed;
            // A donor that is too large is passed over, but smaller ones after it may still fit:
            // at 15000 tiles, one of 2000 is skipped and one of 1000 can be taken.
            if (std::ranges::count(chosen, donor) > 0 || budget + tiles > mostTiles ||
                !isWanted(yields[donor]))
                continue;
            chosen.push_back(donor);
            budget += tiles;
            // `held` grows before the next donor is judged, so a condition that reads it stops
            // asking once it is met.
            for (const harvest::Piece& piece : library.pieces)
                if (std::cmp_equal(piece.donor, donor)) held.add(piece);
        }
    }

    Choices chosen;
    Yield held;

  private:
    const harvest::Library& library;
    Choices order;
    std::vector<Yield> yields;
    int budget = 0;
};

Choices chooseDonors(const Draft& draft, const harvest::Library& library) {
    DonorChoice choice(draft, library);
    const Yield& held = choice.held;
    // Takes donors until there are four and at least 32 pieces of pure land. The later passes have
    // only the budget that this one leaves.
    choice.takeEach([&](const Yield&) { return choice.chosen.size() < 4 || held.masks[allLand] < 32; });
    // `Coast` is absent because the loops below ask for coasts by their masks.
    for (const Kind kind : {Kind::FlatLand, Kind::RoughLand, Kind::OpenWater, Kind::WaterWithRises})
        choice.takeEach([&](const Yield& offer) { return held.of(kind) == 0 && offer.of(kind) > 0; });
    for (const auto& masks : {straightCoasts, capes, bays})
        for (const CornerMask mask : masks)
            choice.takeEach(
                [&](const Yield& offer) { return held.masks[mask] == 0 && offer.masks[mask] > 0; });
    if (draft.has(versions::seamRepair) && draft.amounts.water > 0)
        choice.takeEach([&](const Yield& offer) {
            // Covers each mix of land and water at the corners, and asks for eight pieces of it
            // where the passes above were content with one.
            for (CornerMask mask = 1; mask < allLand; ++mask)
                if (held.masks[mask] < 8 && offer.masks[mask] > 0) return true;
            return false;
        });
    return choice.chosen;
}

using Pixel = Place<struct PixelScale>;
constexpr int tileSide = 32;

Colours::Rgb colourSum(ByteView picture, const Area<Pixel>& part, const Colours& colours) {
    Colours::Rgb sum{};
    for (const Pixel pixel : part)
        for (std::size_t channel = 0; channel < sum.size(); ++channel)
            sum[channel] += colours[picture[indexOf(pixel, tileSide)]][channel];
    return sum;
}

// Each sample is the mean of 4 x 4 pixels.
std::array<EdgeColours, 4> edgesOf(ByteView picture, const Colours& colours) {
    constexpr int side = 4;
    std::array<EdgeColours, 4> edges{};
    for (const Side which : sides) {
        // Eight samples of three channels fill 24 of the 32 bytes. The rest stay zero and add
        // nothing to `difference`.
        auto byte = edges[which].begin();
        for (const Pixel sample : Area<Pixel>{{}, tileSide / side, tileSide / side}.edge(which))
            for (const int sum :
                 colourSum(picture, {{sample.x * side, sample.y * side}, side, side}, colours))
                *byte++ = static_cast<std::uint8_t>(sum / (side * side));
    }
    return edges;
}

}  // namespace

Donors::Donors(const Draft& draft, const GameFiles& files, const Colours& palette)
    : colours(palette),
      greenIsAvoided(draft.has(versions::seamRepair) && draft.recipe.world == worlds::urban &&
                     colours.arePresent()),
      cut(harvest::library(draft.recipe.world, files,
                           harvest::editionFor(draft.recipe.world, draft.recipe.version))),
      loaded(cut->donors.size()) {
    for (const std::size_t number : chooseDonors(draft, *cut)) {
        draft.checkStop();
        const harvest::Donor& donor = cut->donors[number];
        Loaded& entry = loaded[number];
        entry.map = harvest::donorMap(files, *cut, donor);
        entry.tiles.resize(static_cast<std::size_t>(donor.tileCount));
        int height = 0;
        // Scales all 256 possible heights once, so that `heightAt` needs only a lookup.
        for (std::uint8_t& scaled : entry.heightScale) scaled = harvest::rawHeight(*cut, donor, height++);
    }
}

ByteView Donors::pictureOf(Source source) const {
    return pixelsOf(mapOf(source.donor).tileGfx, tileAt(source));
}

std::uint16_t Donors::intern(Source source, TileGraphics& graphics) {
    std::optional<std::uint16_t>& number = factsOf(source).number;
    // All places in the donor that show the same tile share this number. Once it is set,
    // `graphics` is not consulted, so one `Donors` must serve a single `TileGraphics`.
    if (!number) number = graphics.internTile(pictureOf(source));
    return *number;
}

const EdgeColours& Donors::edgeSignature(Source source, Side side) {
    auto& edges = factsOf(source).edges;
    if (!edges) edges = edgesOf(pictureOf(source), colours);
    return (*edges)[side];
}

bool Donors::isGreenTile(Source source) {
    std::optional<bool>& isGreen = factsOf(source).green;
    if (!isGreen) {
        const auto [red, green, blue] = colourSum(pictureOf(source), {{}, tileSide, tileSide}, colours);
        // The sums cover the whole tile, so this in effect compares means: green at 100 passes
        // with red and blue at 79 but not at 80, and must itself exceed 50.
        isGreen = 4 * green > 5 * red && 4 * green > 5 * blue && green > 50 * tnt::tilePixels;
    }
    return *isGreen;
}

}  // namespace vh::mapgen
