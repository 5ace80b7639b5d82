/*
 * Shows the preview's map over the whole window, with its start markers, recipe and title. Opening
 * builds a BigMapView from the preview's data, and the existence of that view is the only sign of
 * being open. follow keeps it in step with the preview, and draw needs an open view, as it uses
 * the pointer untested.
 */
#include "client/lobby/big_map.h"

#include "client/room/map_list.h"
#include "client/room/recipe_editor.h"
#include "client/terrain/big_map_view.h"
#include "data/archives/vfs.h"

#include <utility>

namespace vh::client {

BigMap::BigMap(Pen& lobbyPen, const WallClock& wallClock, MapPreview& mapPreview, const MapList& mapList)
    : pen(lobbyPen), clock(wallClock), preview(mapPreview), maps(mapList) {}

// Defined here because the header only declares BigMapView, and the unique_ptr needs the full type
// to delete it.
BigMap::~BigMap() = default;

void BigMap::open(Markers look) {
    close();
    key = preview.key();
    players = preview.players();
    markers = look;
    try {
        MapPreview::WholeMap map = preview.wholeMap();
        auto data = std::make_unique<hpi::Vfs>(std::move(map.data));
        if (const tnt::Map* const generated = preview.generatedMap())
            view = std::make_unique<BigMapView>(pen.gpu, clock, std::move(data), *generated);
        else view = std::make_unique<BigMapView>(pen.gpu, clock, std::move(data), map.path, players);
    } catch (const std::exception& fault) {
        logRoomLine("room: cannot show '" + preview.mapName() + "': " + fault.what());
    }
}

void BigMap::close() { view.reset(); }

void BigMap::follow() {
    if (key != preview.key()) close();
    // The exchange stores the new count and compares the old one. Going from 2 to 4 players stores
    // 4, finds 2 unequal to 4 and updates the view.
    if (!view || std::exchange(players, preview.players()) == preview.players()) return;
    try {
        view->setPlayers(players);
    } catch (const std::exception&) {
        close();
    }
}

void BigMap::draw(PixelSize window, float scale) {
    constexpr float margin = 16, recipeSize = 1.1F, lineHeight = 13;
    const float width = window.w / scale, height = window.h / scale;
    const std::vector<std::string> recipe =
        packItems(genRecipeItems(preview.mapName()), recipeSize, width - 2 * margin);
    // Two recipe lines need 50 + 26 + 4 = 80 canvas units, which the map area gives up.
    const float footer = 50 + (recipe.empty() ? 0 : lineHeight * recipe.size() + 4);
    fill(pen.gpu, Rect(0, 0, window.w, window.h), {8, 9, 13, 255});
    const Rect area(margin * scale, margin * scale, (width - 2 * margin) * scale,
                    (height - margin - footer) * scale);
    // The small picture fills the holes while the terrain is still being decoded.
    if (!view->settled()) preview.drawPicture(area);
    const Rect map = view->draw(area);
    if (!map.empty()) {
        const SDL_FPoint world = preview.worldSize();
        // The markers cover only the preview's share of the view's world. A map 800 pixels wide,
        // with world widths of 4000 and 4096, gives them about 781.
        preview.drawStartMarkers(
            {map.x, map.y, map.w * world.x / view->worldW(), map.h * world.y / view->worldH()},
            markers == Markers::OfSeats ? preview.seatColours() : StartColours{}, margin * scale);
    }

    const RenderState before(pen.gpu);
    // From here on positions are in canvas units, so the code above had to multiply by the scale
    // itself.
    SDL_RenderSetScale(pen.gpu.renderer(), scale, scale);
    for (std::size_t i = 0; i < recipe.size(); ++i)
        pen.centred(recipe[i], width / 2, height - footer + 2 + lineHeight * i, recipeSize, plain);
    pen.ui.button({margin, height - 40, 120, 30}, "BACK", true, [this] { close(); });
    pen.centred(uiTextFit(maps.mapTitle(preview.mapName()), 1.8F, width - 312, true), width / 2, height - 32,
                1.8F, plain);
}

}  // namespace vh::client
