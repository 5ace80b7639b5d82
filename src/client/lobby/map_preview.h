#pragma once

#include "client/lobby/pen.h"
#include "client/room/lobby_links.h"
#include "client/room/map_roller.h"
#include "data/archives/vfs.h"
#include "ui/gfx/gpu.h"

namespace vh::client {

// The colour of whoever begins at each start position. Positions that it lacks, or leaves empty, are grey.
using StartColours = std::vector<std::optional<SDL_Color>>;

// The small picture of a map with its start positions. There is one for the whole lobby: it shows the room's
// map, or the one that the picker has chosen.
class MapPreview {
  public:
    MapPreview(Pen& lobbyPen, const LobbyLinks& shared, MapRoller& mapRoller)
        : pen(lobbyPen), links(shared), roller(mapRoller) {}

    // Both read the terrain only when the map has changed. A change of seats only finds the starts again.
    // A generated map takes some frames, and the one before it is shown meanwhile.
    void showRoomMap();
    void showPick(const std::string& name, const std::string& path);

    const std::string& mapName() const { return name; }
    // Null unless a generated map is shown and has been made.
    const tnt::Map* generatedMap() const { return pending ? nullptr : generated.get(); }
    // Differs whenever the terrain does.
    const std::string& key() const { return shownKey; }
    // The map with all that it needs, and its path in there.
    struct WholeMap {
        hpi::Vfs data;
        std::string path;
    };
    WholeMap wholeMap() const;
    int players() const { return playerCount; }
    SDL_FPoint worldSize() const { return world; }
    // Empty when the map has no picture.
    PixelSize pictureSize() const { return {picture.width(), picture.height()}; }
    const std::string& caption() const { return sizeAndPlayers; }

    // Returns the colours of the room's players by where they would begin.
    StartColours seatColours() const;
    // Draws the bare picture, as large as fits into the middle of `area`, and returns where it lies.
    Rect drawPicture(const Rect& area);
    // Fits the picture into `area`. A click on it runs `enlarge`.
    void draw(const Rect& area, const StartColours& colours, std::function<void()> enlarge);
    // Draws the numbered discs over a picture of the whole map that fills `area`.
    void drawStartMarkers(const Rect& area, const StartColours& colours, float largestRadius);

  private:
    bool turnTo(const std::string& newKey, const std::string& newName);
    hpi::Vfs pictureData() const;
    void readMap();
    void awaitGenerated();
    void findStarts();
    void drawPlaceholder(const Rect& area);

    Pen& pen;
    const LobbyLinks& links;
    MapRoller& roller;
    std::shared_ptr<const tnt::Map> generated;
    bool pending = false;  // The generated map that is asked for has not come yet.
    std::string shownKey, name, path;
    std::shared_ptr<const hpi::FileMap> packageFiles;  // None for an installed map.
    Texture picture;
    SDL_FPoint world{};
    std::string sizeAndPlayers;
    int playerCount = -1;
    std::optional<std::vector<std::pair<float, float>>> starts;
};

}  // namespace vh::client
