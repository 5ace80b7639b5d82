#pragma once

#include "client/frame/tick_events.h"
#include "client/sound/battle_music.h"
#include "client/sound/emotes.h"
#include "client/sound/speech.h"
#include "media/audio/gui_sounds.h"
#include "media/audio/playlist.h"
#include "media/audio/sound_bank.h"
#include "media/audio/sound_classes.h"

#include <span>
#include <string_view>

namespace vh {
struct Settings;
}

namespace vh::client {

struct Messages;
struct Moment;

// All that a view sounds like: clicks, the voices of units, guns and hits, music. It decides what the player
// may hear and hands that to its bank. Main thread only; without a device it stays silent and the game goes
// on.
class GameSound {
  public:
    // For the output device, the stream's tap, and `silenced`.
    audio::SoundBank bank;
    // Sounds of scripts from before this tick are dropped: a resumed match races through them.
    std::uint32_t soundsFrom = 0;

    // Opens the output. `seed` chooses the order of the music.
    GameSound(const hpi::Vfs& data, Messages& messages, std::uint32_t seed);

    // The music reads the data set on a thread. Call the first before the data set changes in any way, and
    // the second when it has been replaced: all starts anew, as for another match.
    void stopReaders();
    void reload();
    // Levels, number of voices, and the player's own music files.
    void applySettings(const Settings& settings);

    // ---- For the interface.

    // `key` is one of the interface sound table. `area` and `detail` tell the log what was pressed.
    void playGuiSound(std::string_view key, std::string_view area, std::string_view detail);
    void playClickTone(int kind);
    // A unit answers "select", "move", "attack", "patrol" or "guard". One without a voice clicks at orders.
    void voice(const Moment& m, std::int32_t unit, std::string_view event);

    // ---- For the cosmetic step and the scripts.

    // The interface sounds, script sounds, speech, shots and hits of the ticks that have become due.
    void playTick(const Moment& m, std::span<const std::int32_t> selection, const TickEvents& events);
    // Plays it if the viewer may hear it. The lowest priorities are heard only from selected units.
    void playUnitSound(const Moment& m, std::span<const std::int32_t> selection,
                       const QueuedUnitSound& sound);
    // After a jump in a replay: shots from before that tick have been heard, later ones have not.
    void resetDisplay(std::uint32_t tick) { lastShotTick = tick; }

    // ---- Once a frame.

    // Sounds come from where they are in the view.
    void listen(const Moment& m);
    void manageMusic(const Moment& m);
    void emoteSounds(const Moment& m) { emotes.update(m, bank); }

  private:
    const std::string* pick(std::string_view soundClass, std::string_view event);
    void requestSpeech(const Moment& m, const TickSpeech& request);
    void playTurn(const Moment& m, const std::optional<SpeechQueue::Turn>& turn);
    void playLaunches(const Moment& m);
    void playHit(const Moment& m, const sim::HitFx& hit);

    const hpi::Vfs& vfs;
    Messages& messages;
    audio::SoundClasses soundClasses;
    guisound::Table guiSounds;
    std::uint32_t pickCounter = 0;
    SpeechQueue speechQueue;
    std::uint32_t lastShotTick = 0;
    std::uint32_t emgCounter = 0;
    EmoteSounds emotes;
    battlemusic::BattleMusic battleMusic;
    audio::Playlist playlist{bank};
};

// Whether the sound of a unit's script gets through the fog: the unit must stand on explored ground.
bool unitSoundVisibleR(const Moment& m, const sim::ScriptSound& sound);

}  // namespace vh::client
