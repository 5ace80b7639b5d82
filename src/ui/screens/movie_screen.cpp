/*
 * Finds a movie in the game data and plays it until it ends, the player skips it or the program is
 * to quit. `playIntro` reads the whole file, checks its header for line doubling, opens it and
 * hands it to the loop in `play`. There the clock says which frame is due, frames are decoded up
 * to it, their sound is queued and the newest picture is drawn. The queued sound moves the clock
 * in turn. A movie that can't be found, read or opened is passed over without a message.
 */
#include "ui/screens/movie_screen.h"

#include "base/ascii.h"
#include "base/files.h"
#include "media/audio/device.h"
#include "media/audio/pcm.h"
#include "media/video/deblock.h"
#include "media/video/movie.h"
#include "platform/quit.h"
#include "platform/wall_clock.h"
#include "ui/gfx/events.h"
#include "ui/gfx/gpu.h"
#include "ui/gfx/screen_overlay.h"
#include "ui/settings/fullscreen.h"
#include "ui/settings/settings_store.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>
#include <utility>

namespace vh {
namespace {

namespace fs = std::filesystem;

// `isWanted` gets the name in lower case, so letter case on disk does not matter. A folder that
// can't be read ends the search and gives an empty path.
fs::path firstEntry(const fs::path& folder, const auto& isWanted) {
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        if (isWanted(*entry, lowered(utf8(entry->path().filename())))) return entry->path();
    return {};
}

// Plays a movie's sound and tells the time by it, so that the pictures keep in step with what is heard.
class MovieClock {
  public:
    MovieClock(const video::Movie& movie, const WallClock& wallClock, int volume)
        : clock(wallClock), level(volume), bytesPerSecond(2.0 * movie.audioChannels() * movie.audioRate()) {
        if (bytesPerSecond > 0 && startAudio()) {
            SDL_AudioSpec wanted{};
            wanted.freq = movie.audioRate();
            wanted.format = AUDIO_S16LSB;
            wanted.channels = static_cast<Uint8>(movie.audioChannels());
            wanted.samples = 1024;
            // Without a callback in `wanted`, SDL plays what `play` queues. If no device opens,
            // the clock runs on wall time alone.
            device = openAudioDevice(wanted, nullptr, 0);
            if (device) device.start();
        }
        askedNs = clock.ns();
    }

    void play(Bytes& sound) {
        const std::span samples(reinterpret_cast<std::int16_t*>(sound.data()), sound.size() / 2);
        audio::applyLevel(samples, level);
        const auto size = static_cast<Uint32>(samples.size_bytes());
        // Only sound that SDL accepted is counted, since `seconds` takes the queued bytes less the
        // waiting ones as heard.
        if (device && size > 0 && SDL_QueueAudio(device.id(), samples.data(), size) == 0) queued += size;
    }

    double seconds() {
        const std::uint64_t waiting = device ? SDL_GetQueuedAudioSize(device.id()) : 0;
        const std::uint64_t nowNs = clock.ns(), passedNs = nowNs - std::exchange(askedNs, nowNs);
        // More sound is read only as time moves, so time has to move through a silence too.
        if (waiting == 0) silentNs += passedNs;
        // Stereo at 22050 Hz has 88200 bytes a second, so 176400 queued and 88200 waiting mean one
        // second heard. Without sound `queued` stays 0, which also prevents a division by zero.
        const double heard = queued > 0 ? static_cast<double>(queued - waiting) / bytesPerSecond : 0;
        return heard + static_cast<double>(silentNs) / 1e9;
    }

  private:
    const WallClock& clock;
    const int level;
    const double bytesPerSecond;
    AudioDevice device;
    std::uint64_t queued = 0, silentNs = 0, askedNs = 0;
};

class MoviePicture {
  public:
    MoviePicture(Gpu& target, const MovieShape& shown) : gpu(target), shape(shown) {
        const PixelSize size = shape.textureSize();
        texture = gpu.create(size.w, size.h, SDL_TEXTUREACCESS_STREAMING);
        if (!texture) return;
        SDL_SetTextureScaleMode(texture.get(),
                                shape.lineDoubled ? SDL_ScaleModeNearest : SDL_ScaleModeLinear);
        SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_NONE);
        if (shape.lineDoubled) doubled.resize(texture.bytes());
    }

    explicit operator bool() const { return static_cast<bool>(texture); }

    void replace(Bytes& rgba) {
        if (gpu.art.videoDeblock) video::deblock(rgba, shape.size.w, shape.size.h);
        const std::size_t row = std::size_t{4} * shape.size.w;
        // Picture row 3 goes to texture row 6; the odd texture rows are not written and keep what
        // `resize` gave them.
        for (int y = 0; shape.lineDoubled && y < shape.size.h; ++y)
            std::copy_n(&rgba[y * row], row, &doubled[2 * y * row]);
        texture.upload(shape.lineDoubled ? doubled : rgba);
    }

    void draw() const {
        gpu.resetState();
        gpu.clear({0, 0, 0, 255});
        const Rect place = shape.placeIn(gpu.outputSize());
        SDL_RenderCopyF(gpu.renderer(), texture.get(), nullptr, &place);
    }

  private:
    Gpu& gpu;
    const MovieShape shape;
    Texture texture;
    Bytes doubled;
};

bool playerSkips(const ScreenContext& lent) {
    Settings& settings = lent.settings.value;
    bool skips = false;
    for (SDL_Event event; pollEvent(lent.gpu, event);) {
        // The fullscreen key is used up here and does not skip the movie. The loop goes on after a
        // skip, which empties the queue.
        if (toggleFullscreenKey(event, settings.hotkeys, settings.fullscreen)) lent.settings.save();
        else
            skips |= event.type == SDL_QUIT || event.type == SDL_KEYDOWN || event.type == SDL_MOUSEBUTTONDOWN;
    }
    return skips;
}

void play(const ScreenContext& lent, video::Movie& movie, const MovieShape& shape) {
    MoviePicture picture(lent.gpu, shape);
    if (!picture) return;
    MovieClock time(movie, lent.clock, lent.settings.value.masterVol);
    const double fps = movie.fps() > 1 ? movie.fps() : 30;
    SDL_ShowCursor(SDL_DISABLE);

    Bytes rgba, sound;
    for (int decoded = 0; !platform::quitRequested() && !playerSkips(lent);) {
        const int before = decoded;
        // At 15 frames a second, half a second makes 7.5 due, so frames 0 to 7 get decoded. After
        // a delay all missed frames are decoded, but only the last is uploaded. A frame of another
        // size ends the movie, as the texture was made for `shape`.
        for (const double due = time.seconds() * fps; decoded <= due; ++decoded)
            if (!movie.nextFrame(rgba) || PixelSize{movie.width(), movie.height()} != shape.size) return;
        sound.clear();
        movie.drainAudio(sound);
        time.play(sound);

        if (decoded != before) picture.replace(rgba);
        picture.draw();
        if (lent.overlay) lent.overlay->capture();
        SDL_RenderPresent(lent.gpu.renderer());
        lent.clock.sleep(std::chrono::milliseconds(4));
    }
}

}  // namespace

fs::path findMovie(const fs::path& dataDir, std::string_view name) {
    const fs::path folder = firstEntry(
        dataDir, [](const fs::directory_entry&, std::string_view found) { return found == "data"; });
    return firstEntry(folder, [name](const fs::directory_entry& entry, std::string_view found) {
        std::error_code unreadable;
        return found == name && entry.is_regular_file(unreadable);
    });
}

// True for a Smacker file whose flags have the interlaced bit but not the doubled one: 2 passes, 4
// and 6 do not. The size is checked first, so a short file is not read past its end.
bool isLineDoubled(ByteView file) {
    constexpr std::size_t headerSize = 24, flagsAt = 20;
    constexpr int interlaced = 2, doubled = 4;
    return file.size() >= headerSize && std::ranges::equal(file.first(3), viewOf("SMK")) &&
           (file[flagsAt] & (interlaced | doubled)) == interlaced;
}

Rect MovieShape::placeIn(PixelSize window) const {
    const double width = lineDoubled ? size.w : pixelAspect * size.w, height = textureSize().h;
    double scale = std::min(window.w / width, window.h / height);
    // A whole scale gives all lines the same height: a 320 by 400 texture in a 1000 by 900 window
    // gets 2 instead of 2.25, with margins of 180 and 50. Below 1 the scale stays fractional, so
    // the picture still fits.
    if (lineDoubled && scale >= 1) scale = std::floor(scale);
    const auto margin = [&](double room) { return lineDoubled ? std::floor(room / 2) : room / 2; };
    return Rect(margin(window.w - width * scale), margin(window.h - height * scale), width * scale,
                height * scale);
}

void playIntro(const ScreenContext& lent, const fs::path& dataDir, std::string_view name) {
    const fs::path path = headlessVideo() ? fs::path() : findMovie(dataDir, name);
    if (path.empty()) return;
    Bytes file;
    try {
        file = readFile(path);
    } catch (const std::runtime_error&) {
        return;
    }
    // The header must be looked at before `open` takes the bytes.
    const bool lineDoubled = isLineDoubled(file);
    video::Movie movie;
    if (!movie.open(std::move(file))) return;
    play(lent, movie, {{movie.width(), movie.height()}, movie.pixelAspect(), lineDoubled});

    // The key or click that skipped the movie is not meant for the next screen.
    SDL_PumpEvents();
    // Quit events lie outside this range and stay in the queue.
    SDL_FlushEvents(SDL_KEYDOWN, SDL_MOUSEBUTTONUP);
}

}  // namespace vh
