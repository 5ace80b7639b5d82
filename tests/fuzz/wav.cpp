#include "media/audio/mixer.h"

// Reads a sound as the bank does, and plays its start.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace vh::audio;
    std::optional<Pcm> pcm = readWav({data, size});
    if (!pcm || !convert(*pcm, std::min(pcm->rate, outputRate), pcm->channels)) return 0;
    Mixer mixer(6);
    mixer.start({.pcm = &*pcm,
                 .cursor = Cursor::start(*pcm, 1, size % 2 != 0),
                 .volume = evenLevelGain(*pcm),
                 .pan = {}});
    std::array<std::int16_t, 6 * 200> block;
    mixer.mix(block);
    return 0;
}
