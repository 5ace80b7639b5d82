#pragma once

#include "media/audio/device.h"
#include "media/voice/records.h"
#include "ui/settings/settings.h"

namespace vh {

// Returns what the voice engine needs to know of the settings and of the game's present output.
inline voice::Config voiceConfig(const Settings& settings) {
    return {.enabled = settings.voiceEnabled,
            .micEnabled = settings.voiceMicEnabled,
            .activation = settings.voiceActivation,
            .activationLevel = settings.voiceActivationLevel,
            .micGain = settings.voiceMicVolume,
            .outVolume = settings.voiceOutputVolume,
            .micName = settings.voiceMicDevice,
            .outName = settings.voiceOutputSameAsGame ? currentAudioDevice() : settings.voiceOutputDevice};
}

}  // namespace vh
