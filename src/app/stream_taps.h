#pragma once

namespace vh::audio {
class SoundBank;
}

// The sound of a live stream. Both sources end before the shell's stream does, and their taps with them.
namespace vh::app {

struct Shell;

void tapMenuMusic(Shell& shell);
// The game is heard only while the menu's music does not play: a stream has one track.
void tapGameSound(Shell& shell, audio::SoundBank& bank);

}  // namespace vh::app
