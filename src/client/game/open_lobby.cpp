#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/lobby/lobby.h"

namespace vh::client {

namespace {

void withoutReaders(GameView& v, const std::function<void()>& change) {
    v.lobby->stopPreviewReaders();
    v.stage->hud.minimap.resetMinimap();
    v.terrain.quiesce();
    v.sound.stopReaders();
    change();
    v.sound.reload();
}

}  // namespace

LobbyState& openLobby(GameView& v) {
    const LobbyState::Parts parts{
        *v.lent.session, v.lent.settings,
        v.data,          v.viewer,
        v.requests,      [&v](const std::function<void()>& change) { withoutReaders(v, change); }};
    const auto playSound = [&v](const std::string& key, const std::string& label) {
        v.sound.playGuiSound(key, "lobby", label);
    };
    v.lobby = std::make_unique<Lobby>(parts, v.lent.gpu, v.lent.clock, playSound);
    return v.lobby->state;
}

}  // namespace vh::client
