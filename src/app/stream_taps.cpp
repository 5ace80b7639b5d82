#include "app/stream_taps.h"

#include "app/shell.h"
#include "media/audio/sound_bank.h"

namespace vh::app {

void tapMenuMusic(Shell& shell) {
    shell.music.setAudioTap(&shell.streaming.stream(),
                            [](void* stream, const std::int16_t* samples, int frames, int channels) {
                                static_cast<video::Stream*>(stream)->audio(samples, frames, channels);
                            });
}

void tapGameSound(Shell& shell, audio::SoundBank& bank) {
    bank.setAudioTap(&shell, [](void* user, const std::int16_t* samples, int frames, int channels) {
        Shell& tapped = *static_cast<Shell*>(user);
        if (!tapped.music.active()) tapped.streaming.stream().audio(samples, frames, channels);
    });
}

}  // namespace vh::app
