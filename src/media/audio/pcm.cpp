#include "media/audio/pcm.h"

#include "media/audio/speakers.h"

#include <SDL.h>
#include <algorithm>
#include <cmath>
#include <memory>
#include <string_view>

namespace vh::audio {

namespace {

struct Format {
    SDL_AudioFormat samples;
    int channels, rate;

    std::size_t frameBytes() const {
        return SDL_AUDIO_BITSIZE(samples) / 8U * static_cast<unsigned>(channels);
    }
};

// Converts a second at a time: SDL's own buffers then stay small, and every stretch is a whole number of
// frames at both rates.
std::optional<Pcm> converted(ByteView bytes, Format from, int rate, int channels, std::uint64_t maxBytes) {
    const std::uint64_t frames = bytes.size() / from.frameBytes();
    const std::uint64_t count = frames * rate / from.rate * channels;
    if (count * sizeof(std::int16_t) > maxBytes) {
        SDL_SetError("track too long");
        return std::nullopt;
    }
    const std::unique_ptr<SDL_AudioStream, decltype(&SDL_FreeAudioStream)> stream(
        SDL_NewAudioStream(from.samples, static_cast<Uint8>(from.channels), from.rate, AUDIO_S16SYS,
                           static_cast<Uint8>(channels), rate),
        SDL_FreeAudioStream);
    if (!stream) return std::nullopt;

    Pcm pcm{std::vector<std::int16_t>(count), rate, channels};
    std::size_t filled = 0;
    for (ByteView rest = bytes.first(frames * from.frameBytes()); !rest.empty() && filled < count;) {
        const std::size_t length = std::min(rest.size(), from.frameBytes() * from.rate);
        if (SDL_AudioStreamPut(stream.get(), rest.data(), static_cast<int>(length)) != 0) return std::nullopt;
        rest = rest.subspan(length);
        if (rest.empty()) SDL_AudioStreamFlush(stream.get());
        const int got = SDL_AudioStreamGet(stream.get(), pcm.samples.data() + filled,
                                           static_cast<int>((count - filled) * sizeof(std::int16_t)));
        if (got < 0) return std::nullopt;
        filled += static_cast<std::size_t>(got) / sizeof(std::int16_t);
    }
    return pcm;
}

bool isNamed(ByteView file, std::uint64_t chunk, std::string_view name) {
    return fits(file, chunk, name.size()) && std::ranges::equal(file.subspan(chunk, name.size()), name);
}

// A chunk of odd length is followed by a byte that counts for nothing. Some programs leave it out, and what
// they write next is then one of these.
bool chunkBegins(ByteView file, std::uint64_t at) {
    constexpr std::string_view names[] = {"fmt ", "data", "fact", "LIST", "smpl", "cue ", "inst", "bext"};
    return std::ranges::any_of(names, [&](std::string_view name) { return isNamed(file, at, name); });
}

// SDL makes room for the length that a chunk claims, gives nothing for data that is cut short, and loses its
// way where a chunk of odd length lacks its last byte. So it gets a copy in which a chunk that passes the end
// of the file ends with it, and every chunk has an even length. Samples without a length, as a recorder
// leaves them that was cut off, go on to the end.
Bytes asSdlExpects(ByteView file) {
    constexpr std::size_t riffHeader = 12, chunkHeader = 8, lengthField = 4;
    // SDL also takes a file without the RIFF chunk around it, whose chunks follow this word at once.
    constexpr std::string_view form = "WAVE";
    const bool isBare = fits(file, 0, form.size()) && std::ranges::equal(file.first(form.size()), form);
    std::uint64_t chunk = isBare ? form.size() : riffHeader;
    const ByteView start = file.first(std::min<std::uint64_t>(chunk, file.size()));
    Bytes copy(start.begin(), start.end());
    while (fits(file, chunk, chunkHeader)) {
        const std::uint64_t left = file.size() - chunk - chunkHeader;
        std::uint64_t length = std::min<std::uint64_t>(u32At(file, chunk + lengthField), left);
        if (length == 0 && isNamed(file, chunk, "data") && !chunkBegins(file, chunk + chunkHeader))
            length = left;
        const ByteView whole = file.subspan(chunk, chunkHeader + length);
        const std::size_t header = copy.size();
        copy.insert(copy.end(), whole.begin(), whole.end());
        setU32(copy, header + lengthField, static_cast<std::uint32_t>(length));
        chunk += whole.size();
        if (length % 2 == 0) continue;
        copy.push_back(0);
        if (!chunkBegins(file, chunk)) ++chunk;
    }
    return copy;
}

// The largest mean of the squared samples over any 200 ms, looked at every 50 ms.
double loudestPower(const Pcm& pcm) {
    const std::size_t second = static_cast<std::size_t>(pcm.channels) * static_cast<std::size_t>(pcm.rate);
    const std::size_t window = std::max<std::size_t>(second / 5, 1),
                      hop = std::max<std::size_t>(second / 20, 1);
    double loudest = 0;
    for (std::size_t start = 0; start < pcm.samples.size(); start += hop) {
        const std::size_t end = std::min(start + window, pcm.samples.size());
        std::int64_t sum = 0;
        for (std::size_t i = start; i < end; ++i) sum += pcm.samples[i] * pcm.samples[i];
        loudest = std::max(loudest, static_cast<double>(sum) / static_cast<double>(end - start));
        if (end == pcm.samples.size()) break;
    }
    return loudest;
}

}  // namespace

bool playableFormat(std::int64_t channels, std::int64_t rate) {
    return channels >= 1 && channels <= maxChannels && rate >= lowestRate && rate <= highestRate;
}

std::optional<Pcm> readWav(ByteView file, std::string* error, std::uint64_t maxBytes) {
    const auto fail = [&](const char* reason) {
        if (error) *error = reason;
        return std::nullopt;
    };
    if (file.empty()) return fail("empty file");
    if (file.size() > maxBytes) return fail("track too long");

    const Bytes honest = asSdlExpects(file);
    SDL_AudioSpec spec{};
    Uint8* data = nullptr;
    Uint32 length = 0;
    SDL_RWops* const source = SDL_RWFromConstMem(honest.data(), static_cast<int>(honest.size()));
    if (!SDL_LoadWAV_RW(source, SDL_TRUE, &spec, &data, &length)) return fail(SDL_GetError());
    const std::unique_ptr<Uint8, decltype(&SDL_FreeWAV)> owner(data, SDL_FreeWAV);
    if (!playableFormat(spec.channels, spec.freq)) return fail("unsupported WAV format");

    std::optional<Pcm> pcm = converted({data, length}, {spec.format, spec.channels, spec.freq}, spec.freq,
                                       spec.channels, maxBytes);
    if (!pcm) return fail(SDL_GetError());
    return pcm;
}

bool convert(Pcm& pcm, int rate, int channels, std::uint64_t maxBytes) {
    if (rate == pcm.rate && channels == pcm.channels) return true;
    const ByteView bytes(reinterpret_cast<const std::uint8_t*>(pcm.samples.data()),
                         pcm.samples.size() * sizeof(std::int16_t));
    std::optional<Pcm> result =
        converted(bytes, {AUDIO_S16SYS, pcm.channels, pcm.rate}, rate, channels, maxBytes);
    if (result) pcm = std::move(*result);
    return result.has_value();
}

void applyLevel(std::span<std::int16_t> samples, int level) {
    for (std::int16_t& sample : samples)
        sample = static_cast<std::int16_t>(sample * std::clamp(level, 0, fullLevel) / fullLevel);
}

int peakOf(const Pcm& pcm) {
    int peak = 0;
    for (const int sample : pcm.samples) peak = std::max(peak, std::abs(sample));
    return peak;
}

float evenLevelGain(const Pcm& pcm) {
    constexpr double fullScale = 32768, tenDecibels = 3.1622777, wantedLevel = 0.17782794, highestPeak = 0.95;
    const double level = std::sqrt(loudestPower(pcm)) / fullScale;
    if (level <= 0) return 1;
    const double gain = std::min({tenDecibels, wantedLevel / level, highestPeak * fullScale / peakOf(pcm)});
    return static_cast<float>(std::max(gain, 1.0));
}

}  // namespace vh::audio
