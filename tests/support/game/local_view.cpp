#include "tests/support/game/local_view.h"

#include "data/archives/installation.h"
#include "tests/support/data_set.h"

#include <SDL_stdinc.h>

namespace vh::test {

LocalView::LocalView(Gpu& gpu, HandClock& handClock, const std::string& map, const sim::MatchConfig& config,
                     const Settings& wanted, std::optional<hpi::Vfs> data)
    : clock(handClock) {
    SDL_setenv("SDL_AUDIODRIVER", "dummy", 0);  // No test makes a noise on a developer's machine.
    settings.value = wanted;
    view = std::make_unique<client::GameView>(
        client::Lent{gpu, settings, clock},
        client::ViewSource{data ? std::move(*data) : hpi::mountRetailRoot(demoInstallation(), {}, {}),
                           "maps/" + map + ".tnt", demoInstallation()});
    client::startLocalMatch(*view, config);
    client::prepare(*view, gpu.outputSize());
}

std::int32_t LocalView::add(const std::string& type, float x, float z, int owner, bool complete) {
    return addUnit(world(), view->data.registry, type, x, z, owner, complete);
}

void LocalView::lookAt(client::WorldPoint ground, float zoom) {
    const client::Moment m = view->moment();
    view->camera.zoom = zoom;
    view->camera.centreOn({ground.x, ground.z - m.ground.terrainLift(ground)}, m.layout.view);
    client::prepare(*view, view->window);
}

void LocalView::play(int frames, float dt) {
    for (int frame = 0; frame < frames; ++frame) {
        client::prepare(*view, view->window);
        client::advance(*view, dt);
        clock.advance(std::chrono::duration_cast<std::chrono::nanoseconds>(std::chrono::duration<float>(dt)));
        client::present(*view);
    }
}

void LocalView::draw() {
    client::prepare(*view, view->window);
    view->terrain.view.finishChunks();
    view->lent.gpu.clear({18, 18, 26, 255});
    client::draw(*view);
}

}  // namespace vh::test
