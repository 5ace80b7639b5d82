/*
 * Decodes arbitrary bytes as music and aborts on a result that has an unplayable format or an
 * incomplete last frame.
 */
#include "media/audio/music_files.h"

#include <cstdlib>

extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    const auto pcm = vh::music::decode({data, size}, vh::audio::outputRate, nullptr);
    if (pcm &&
        (!vh::audio::playableFormat(pcm->channels, pcm->rate) || pcm->samples.size() % pcm->channels != 0))
        std::abort();
    return 0;
}
