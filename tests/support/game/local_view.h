#pragma once

#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "tests/support/client/captured_match.h"
#include "ui/settings/settings_store.h"

namespace vh::test {

// A whole view on a local match of the demo, drawn with whatever renderer the Gpu has:
//
//     Surface surface(1280, 720);
//     LocalView local(surface.gpu, surface.clock);
//     const auto tank = local.add("tartnk", 400, 400);
//     local.lookAt({400, 400});
//     local.play(30);
//     local.draw();
//
// `data` stands in for the files of the demo.
struct LocalView {
    LocalView(Gpu& gpu, HandClock& handClock, const std::string& map = "plainfield",
              const sim::MatchConfig& config = matchOf(2), const Settings& wanted = {},
              std::optional<hpi::Vfs> data = {});

    sim::World& world() { return view->driver.idleWorld(); }
    client::Stage& stage() { return *view->stage; }
    const client::Frame& frame() const { return view->snapshots.frame(); }

    // The frame has it after the next tick.
    std::int32_t add(const std::string& type, float x, float z, int owner = 0, bool complete = true);
    void lookAt(client::WorldPoint ground, float zoom = 1);

    // The frames of the shell's loop without their drawing, each `dt` seconds after the one before.
    void play(int frames, float dt = client::tickSeconds);
    // Draws with all terrain ready, as it would be after some frames.
    void draw();

    HandClock& clock;
    SettingsStore settings;
    std::unique_ptr<client::GameView> view;
};

}  // namespace vh::test
