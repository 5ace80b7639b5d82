#pragma once

#include "client/frame/frame.h"
#include "client/orders/metal_spots.h"
#include "net/wire/command.h"

#include <array>
#include <cstdint>
#include <map>
#include <optional>
#include <vector>

namespace vh::client {

struct Control;
struct Moment;
class WorldDoor;

// All that the interface asks the World before it gives an order: where the selected builder may build, and
// to whom units may be given. Questions for the picture never wait for a tick that runs and may answer with
// what was true a moment ago. Questions for a click wait.
class Placement {
  public:
    Placement(const WorldDoor& door, const Control& control);

    // The World may be tried again, after it was busy in the last frame.
    void newFrame() { worldBusyThisFrame = false; }

    // Whether the ghost shows the site as free. It never waits for the World, so it may be a frame behind.
    bool canPlacePreview(const Moment& m, const sim::UnitType& type, WorldPoint at);
    // Whether only features are in the way of the ghost, and the builder can reclaim them.
    bool placePreviewClearable(const Moment& m, const sim::UnitType& type, WorldPoint at);
    // Whether a click there would order the building: at once, after clearing, or in place of a lesser
    // extractor.
    bool ghostFits(const Moment& m, const sim::UnitType& type, WorldPoint at);
    // Whether a click on the minimap would order the building. Such a click replaces no extractor.
    bool minimapPlaceOk(const Moment& m, const sim::UnitType& type, WorldPoint at);
    std::array<bool, seatCount> eligibleGiftRecipients(const Moment& m);

    // Extractors stand on deposits and geothermal plants on vents. The first question for a type waits.
    bool snapsToMetal(const Moment& m, const sim::UnitType& type);
    const std::vector<metalspots::Spot>& metalSpots(const Moment& m, const sim::UnitType& type);
    // The nearest spot within 128 map units, if any. The point itself for a type that does not snap.
    std::optional<WorldPoint> snapToMetal(const Moment& m, const sim::UnitType& type, WorldPoint at);
    // The spots between two corners on which the type can be built, each the nearest to the one before.
    std::vector<metalspots::Spot> metalBoxSpots(const Moment& m, const sim::UnitType& type, WorldPoint from,
                                                WorldPoint to);

    // Whether the site is free now. It waits for the World, so it is for a click and not for every frame.
    bool canPlaceLocked(const Moment& m, const sim::UnitType& type, WorldPoint at) const;
    // How many features the builder must reclaim to build there; 0 when that would not help.
    std::size_t clearableAt(const Moment& m, const sim::UnitType& type, WorldPoint at) const;
    // The id of the lesser extractor that the builder would take down for this one, or 0.
    std::int32_t upgradableExtractorAt(const Moment& m, const sim::UnitType& type, WorldPoint at) const;
    // The commands for a row of buildings, with moves between them that keep the builder out of its own way.
    // The row is remembered: the next may be dragged before this one has come back from the server.
    std::vector<net::Command> planBuildLine(const sim::UnitType& type, WorldPoint from, WorldPoint to);
    // The selected units that the player may give to that seat.
    std::vector<std::int32_t> givableUnits(const Moment& m, int recipient) const;

    // The first selected unit, or 0.
    std::int32_t placementBuilderId() const;

    struct LastLine {
        std::int32_t builder = 0;
        sim::Cell cell;  // Where the builder will stand after it.
        std::uint32_t tick = 0;
        std::vector<sim::CellRect> sites;
    };

  private:
    struct Verdict {
        bool placeable = false, clearable = false;
    };
    struct PlacePreview {
        const sim::UnitType* type = nullptr;
        WorldPoint at;
        std::int32_t builder = 0;
        std::optional<std::uint32_t> tick;  // Of the verdict; none before the first.
        Verdict verdict;
    };

    Verdict preview(const Moment& m, const sim::UnitType& type, WorldPoint at);
    bool builderCanClear(const Moment& m) const;
    std::int32_t lesserExtractorAt(const Moment& m, const sim::UnitType& type, WorldPoint at) const;

    const WorldDoor& door;
    const Control& control;
    std::vector<PlacePreview> placePreviews;
    bool worldBusyThisFrame = false;
    bool lastPlaceable = true;
    std::optional<bool> mapHasDeposits;
    std::map<const sim::UnitType*, std::vector<metalspots::Spot>> spotCache;
    LastLine lastLine;
    std::array<bool, seatCount> giftRecipientsCache{};
};

net::Command buildCommand(std::int32_t builder, const sim::UnitType& type, WorldPoint at, std::uint8_t queue);

}  // namespace vh::client
