#pragma once

#include "app/data_folder.h"
#include "app/window.h"
#include "data/archives/vfs.h"
#include "media/audio/menu_music.h"
#include "media/voice/voice_engine.h"
#include "net/session/session_token.h"
#include "ui/gfx/frame_pacer.h"
#include "ui/screens/screen_context.h"
#include "ui/streaming/streaming.h"

#include <filesystem>

namespace vh::app {

// What a server may still have to be told when the window is gone.
struct Identity {
    net::SessionToken token;
    std::uint64_t gameplayHash = 0;  // Of the installation without mods; 0 until a session has needed it.
};

// All that lasts from the first screen to the last. Screens and sessions borrow from it.
struct Shell {
    WallClock& clock;
    SettingsStore& settings;
    Identity& identity;
    std::filesystem::path program;
    DataFolder folder;
    hpi::Vfs data;
    Window window;
    FramePacer pacer{clock};
    Streaming streaming{window.gpu, settings, clock};
    MenuMusic music = {};  // It ends before the stream, which it feeds.
    VoiceEngine voice{clock};

    ScreenContext screens() { return {window.gpu, data, settings, clock, &streaming}; }
};

}  // namespace vh::app
