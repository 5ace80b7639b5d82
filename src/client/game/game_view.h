#pragma once

#include "client/driver/sim_driver.h"
#include "client/frame/snapshots.h"
#include "client/sound/game_sound.h"
#include "client/terrain/terrain_view.h"
#include "client/view/game_data.h"
#include "client/view/messages.h"
#include "client/view/moment.h"
#include "client/view/requests.h"
#include "client/work/thread_pool.h"
#include "sim/world/scenario_state.h"
#include "ui/gfx/events.h"
#include "ui/text/cursor_set.h"

#include <memory>

namespace vh {
class LoadScreen;
class ScreenOverlay;
class SettingsStore;
class VoiceEngine;
}  // namespace vh
namespace vh::net {
class MpClient;
}

namespace vh::client {

class Benchmark;
class Lobby;
class NetMatch;
class ReplayPlayer;
class VoiceChat;
struct Stage;

// What the shell lends to a view. All of it outlives the view.
struct Lent {
    Gpu& gpu;
    SettingsStore& settings;
    WallClock& clock;
    net::MpClient* session = nullptr;  // Null for a replay and for a local World.
    VoiceEngine* voice = nullptr;
    ScreenOverlay* overlay = nullptr;
};

// What a view is opened on.
struct ViewSource {
    hpi::Vfs vfs;
    std::string mapPath;
    std::filesystem::path dataDir = {};
    hpi::ModUse modUse = {};
};

// Where in its campaign a mission stands.
struct Chapter {
    int number = 0;  // From 1.
    std::string title;
};

// All that lives for one visit to a server, or for one replay. It only owns: each part keeps its own state,
// and the roads in this folder say who is called when. Nothing outside this folder sees the whole.
//
// A member refers only to members before it, so they can die in the usual order. Whoever has a thread joins
// it in its own destructor.
struct GameView {
    // Throws when the map or the types cannot be read. The World stays empty until a match is started.
    GameView(const Lent& lent, ViewSource source);
    ~GameView();
    GameView(const GameView&) = delete;
    GameView& operator=(const GameView&) = delete;

    Moment moment() const;

    Lent lent;
    GameData data;
    ViewPrefs prefs;
    Viewer viewer;
    PixelSize window;              // As of the last prepare().
    float streamBannerBottom = 0;  // From `bannerCorner`; 0 while the stream shows no banner.
    Camera camera;
    Pointer pointer;
    Held held;  // The keys and buttons that are down in this frame.
    Messages messages;
    Requests requests;
    Outbox outbox;
    Chapter chapter;
    sim::RuleTrace ruleTrace;  // Hears what the rules of a scenario do, on the thread that ticks.

    ThreadPool pool;
    Snapshots snapshots;
    SimDriver driver;
    TerrainView terrain;
    GameSound sound;
    CursorSet cursors;

    std::unique_ptr<Lobby> lobby;  // Until the match starts, if the player sets its room up or chooses one.

    // A view has a session, or a replay, or neither and then a local World.
    std::unique_ptr<NetMatch> net;
    std::unique_ptr<ReplayPlayer> replay;
    std::unique_ptr<Benchmark> benchmark;    // Of a networked match that is one.
    std::unique_ptr<VoiceChat> voice;        // With a session and a voice engine.
    std::unique_ptr<LoadScreen> loadScreen;  // From the start of a networked match to its first tick.

    std::unique_ptr<Stage> stage;  // Null only for a moment within a match start.
};

}  // namespace vh::client
