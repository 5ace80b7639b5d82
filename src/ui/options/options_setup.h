#pragma once

#include "base/stop_token.h"
#include "media/audio/music_files.h"

#include <functional>
#include <string>

namespace vh {

class VoiceEngine;

enum class OptionsPage { Graphics, Interface, Game, Voice, Audio };

// Asks the player for a path and returns it, or nothing. It runs on a thread of its own, and must return soon
// after `stop` is set.
using PathDialog = std::function<std::string(const std::string& title, const std::string& startFolder,
                                             const StopToken& stop)>;

struct DataFolderRow {
    std::string current = {};     // the installation that this run plays
    std::string lockReason = {};  // why no other can be chosen here; empty when one can
    PathDialog pick = {};         // empty for the system's dialog
};

// What the owner of an options screen gives it. Everything but the page may be left out.
struct OptionsSetup {
    OptionsPage page = OptionsPage::Game;
    // Is called after every change of a value, to put the settings into force. The screen saves them itself.
    std::function<void()> changed = {};
    // Is called when another playback device has been chosen, to reopen what plays.
    std::function<void()> deviceChanged = {};

    // For the GAME page.
    DataFolderRow folder = {};
    // For the AUDIO page. With 0 channels the device is asked how many speakers it has.
    int channels = 0;
    std::vector<music::SideTracks> musicGroups = {};
    PathDialog pickMusic = {};  // empty for the system's dialog
    // For the VOICE CHAT page. The engine monitors the microphone while the screen lives; its owner keeps
    // calling its `configure` and `update`.
    VoiceEngine* voice = nullptr;
    std::function<void()> openHotkeys = {};
};

}  // namespace vh
