#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "client/view/camera_moves.h"
#include "sim/setup/match_setup.h"
#include "sim/world/world.h"

namespace vh::client {

void showMatch(GameView& v) {
    v.driver.beginMatch(v.viewer.viewpoint());
    v.stage->features.loadFeatures(v.driver.door(), v.terrain.map());
    v.camera.setMapSize(v.terrain.mapSize().w, v.terrain.mapSize().h);
    startAtCommander(v.camera, v.stage->control, v.snapshots.frame(), v.viewer.localPlayer);
}

void startLocalMatch(GameView& v, sim::MatchConfig config) {
    config.dataSet = &v.data.vfs;
    config.mapName = v.data.mapPath;
    v.driver.idleWorld().resetForMatch();
    sim::setupMatch(v.driver.idleWorld(), v.data.registry, config);
    showMatch(v);
}

}  // namespace vh::client
