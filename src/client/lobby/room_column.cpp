#include "client/lobby/room_column.h"

#include "base/strings.h"
#include "client/lobby/generator_controls.h"
#include "client/room/lobby_state.h"

namespace vh::client {

namespace {

constexpr float previewTop = 84, chatBottom = canvasHeight - 28, modsSize = 1.3F;

struct ModItem {
    std::string name;
    SDL_Color colour;
};

std::vector<ModItem> modItems(const LobbyState& state) {
    constexpr SDL_Color alwaysOn{170, 200, 170, 255}, cosmetic{200, 205, 215, 255}, game{150, 190, 235, 255};
    const net::ModTransfer& mods = state.links.session.mods;
    const bool shared = state.mods.roomUsesGameMods(), host = state.links.isHost();
    const ModColumn own = state.mods.column(hpi::ModKind::Cosmetic);
    std::vector<ModItem> items;
    for (const std::string& pack : own.always) items.push_back({pack, alwaysOn});
    if (state.links.playsMission()) return items;

    if (!shared) items.insert(items.begin(), {"GAME OFF (HOST)", faint});
    if (shared && host)
        for (const std::string& pack : mods.alwaysModPacks()) items.push_back({pack, alwaysOn});
    for (const std::string& pack : own.chosen)
        if (holdsPack(own.installed, pack)) items.push_back({pack, cosmetic});
    if (shared && host)
        for (const std::string& pack : mods.selectedModPacks()) items.push_back({pack, game});
    if (shared && !host && mods.package)
        for (const std::string_view pack : piecesOf(mods.package->name, ','))
            items.push_back({std::string(withoutBlanks(pack)), game});
    return items;
}

// As many as fit, and then the number of the others.
void drawModItems(Pen& pen, const std::vector<ModItem>& items, float x, float right, float y) {
    if (items.empty()) pen.text("NONE", x, y, modsSize, faint);
    for (std::size_t i = 0; i < items.size(); ++i) {
        const float end = right - (i + 1 < items.size() ? uiTextWidth(" +99", modsSize) : 0);
        if (i > 0) {
            if (x + uiTextWidth(", " + items[i].name, modsSize) > end)
                return pen.text(" +" + std::to_string(items.size() - i), x, y, modsSize, faint);
            pen.text(", ", x, y, modsSize, faint);
            x += uiTextWidth(", ", modsSize);
        }
        x += pen.shortened(items[i].name, x, y, std::max(20.0F, end - x), modsSize, items[i].colour);
    }
}

}  // namespace

RoomColumn::RoomColumn(Pen& lobbyPen, LobbyState& lobby, MapPreview& mapPreview, BigMap& fullSize)
    : pen(lobbyPen),
      state(lobby),
      preview(mapPreview),
      bigMap(fullSize),
      chat(pen, state.links.session.lobby) {}

void RoomColumn::draw() {
    flashWithMap({columnLeft, 58, width, 20});
    pen.fitted(state.maps.mapTitle(state.links.room().map), columnLeft, 62, width, 1.8F, 1.4F, soft);
    const float y = drawMods(state.links.playsMission() ? previewTop + 3 : drawMap());
    if (!state.links.singlePlayer()) chat.draw({columnLeft, y, width, chatBottom - y});
    if (preview.generatedMap() && !state.links.playsMission())
        drawRecipeBox(pen, preview.mapName(), previewBox(), width);
}

void RoomColumn::flashWithMap(const Rect& area) {
    pen.pulse(area,
              std::max(state.news.fieldFlash(RoomField::Map), state.news.fieldFlash(RoomField::MapScenario)));
}

Rect RoomColumn::previewBox() const {
    const float tallest = state.links.singlePlayer() ? width : canvasHeight - 316;
    const float scale = std::min(tallest / mapShape.h, width / mapShape.w);
    return {columnLeft, previewTop, std::round(mapShape.w * scale), std::round(mapShape.h * scale)};
}

float RoomColumn::drawMap() {
    const LobbyLinks& links = state.links;
    if (!state.picker.isOpen()) {
        preview.showRoomMap();
        mapShape = preview.pictureSize().w > 0 ? preview.pictureSize() : PixelSize{1, 1};
    }
    const Rect box = previewBox();
    flashWithMap(box.inset(-3));
    if (state.picker.isOpen()) pen.box(box, {18, 20, 28, 255}, wellEdge);
    else if (state.scenario.placesUnits())
        preview.draw(box, {}, [this] { bigMap.open(BigMap::Markers::Plain); });
    else preview.draw(box, preview.seatColours(), [this] { bigMap.open(BigMap::Markers::OfSeats); });

    if (!links.isHost() || !links.isFreePlay() || !state.opener.pinnedMap.empty()) return box.bottom() + 10;
    pen.ui.button({columnLeft, box.bottom() + 6, 120, 20}, "CHANGE MAP...",
                  links.editable() && !links.session.map.mapChangePending(), [this] { state.picker.open(); },
                  {.textScale = 1.3F});
    return box.bottom() + 36;
}

float RoomColumn::drawMods(float y) {
    const LobbyLinks& links = state.links;
    const float x = columnLeft + 4, right = columnLeft + width;
    pen.pulse({columnLeft, y - 4, width, 18}, state.news.fieldFlash(RoomField::GameMods));
    pen.text("MODS: ", x, y, modsSize, plain);
    drawModItems(pen, modItems(state), x + uiTextWidth("MODS: ", modsSize),
                 right - (links.playsMission() ? 0 : 70), y);
    if (!links.playsMission())
        pen.ui.button({right - 64, y - 4, 64, 18}, "MODS...", true, [this] { state.modsScreenOpen = true; },
                      {.textScale = modsSize});

    const bool awaitsHost = state.mods.roomUsesGameMods() && !links.isHost() && !links.session.mods.package;
    y += 20;
    for (const std::string& line :
         {std::string(awaitsHost ? "GAME MODS: WAITING FOR THE HOST" : ""), state.mods.status()}) {
        if (line.empty()) continue;
        pen.shortened(line, x, y - 2, width - 4, 1.1F, transfer);
        y += 12;
    }
    if (!state.mods.doubts().empty()) {
        pen.shortened("A PART OF THEM DOES NOTHING: SEE MODS", x, y - 2, width - 4, 1.1F, redTone);
        y += 12;
    }
    return y;
}

}  // namespace vh::client
