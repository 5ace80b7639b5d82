#pragma once

#include "media/audio/pcm.h"

// The two tunes to which units dance. No data set has them, so they are computed: ten seconds of mono each,
// the same at every call.
namespace vh::audio {

// Four to the floor at 120 beats a minute, over A minor, F, C and G.
Pcm buildDisco();
// A galloping riff in E minor at 152 beats a minute.
Pcm buildMetal();

}  // namespace vh::audio
