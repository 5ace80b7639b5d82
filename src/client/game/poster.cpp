#include "client/game/poster.h"

#include "base/files.h"
#include "base/report.h"
#include "client/view/messages.h"
#include "data/art/png.h"
#include "platform/wall_clock.h"

#include <SDL_cpuinfo.h>
#include <algorithm>
#include <charconv>
#include <cstdio>
#include <fstream>
#include <mutex>
#include <thread>

namespace vh::client {

namespace fs = std::filesystem;

struct Poster::Job {
    PixelSize size;
    Bytes rgb;
    fs::path file;
    std::uint64_t startMs = 0;
    PixelSize tile = {};  // 0 until it is planned
    int next = 0;         // row by row
    std::uint64_t tileStartNs = 0, worstTileNs = 0;

    int across() const { return (size.w + tile.w - 1) / tile.w; }
    int tiles() const { return across() * ((size.h + tile.h - 1) / tile.h); }
};

struct Poster::Notes {
    std::mutex mutex;
    std::vector<std::string> lines;
};

namespace {

constexpr PixelSize largestTile{2048, 1152};
constexpr std::string_view prefix = "BIGSHOT";
constexpr int lastNumber = 9999;

std::optional<fs::path> writableFolder(std::span<const fs::path> homes) {
    for (const fs::path& home : homes) {
        if (home.empty()) continue;
        const fs::path folder = home / "screenshots", probe = folder / ".vh-write-test";
        std::error_code ignored;
        fs::create_directories(folder, ignored);
        if (!std::ofstream(probe, std::ios::binary)) continue;
        fs::remove(probe, ignored);
        return folder;
    }
    return std::nullopt;
}

// Posters that are still being written count too.
int highestNumberIn(const fs::path& folder) {
    int highest = 0;
    std::error_code error;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
        const std::string name = utf8(entry->path().filename());
        if (!name.starts_with(prefix) || (name.size() != 15 && name.size() != 20)) continue;
        int number = 0;
        std::from_chars(&name[prefix.size()], &name[prefix.size() + 4], number);
        highest = std::max(highest, number);
    }
    return highest;
}

// The system may grant more than it can back, so a failed allocation is not the only refusal.
std::optional<Bytes> blackImage(PixelSize size) {
    const std::uint64_t bytes = 3ULL * size.w * size.h;
    if (bytes > std::uint64_t(SDL_GetSystemRAM()) * TextureBudget::mib / 2) return std::nullopt;
    try {
        return Bytes(bytes);
    } catch (const std::bad_alloc&) {
        return std::nullopt;
    }
}

// Returns what the player is to be told. Half a poster never has the final name.
std::vector<std::string> save(const fs::path& file, PixelSize size, const Bytes& rgb) {
    fs::path part = file;
    part += ".part";
    try {
        const SteadyClock writing;
        const std::uint64_t start = writing.ms();
        png::writeRgb(part, size.w, size.h, rgb);
        fs::rename(part, file);
        logLine("poster: wrote %s in %lld ms", utf8(file).c_str(),
                static_cast<long long>(writing.ms() - start));
        return {"POSTER SAVED: " + utf8(file.filename()), "IN " + utf8(file.parent_path())};
    } catch (const std::exception& error) {
        std::error_code ignored;
        fs::remove(part, ignored);
        return {std::string("POSTER NOT SAVED: ") + error.what()};
    }
}

// They are joined when the program ends, so that leaving the game does not cost the poster.
std::vector<std::jthread>& posterWriters() {
    static std::vector<std::jthread> writers;
    return writers;
}

}  // namespace

Poster::Poster(Gpu& source, const WallClock& wallClock, Messages& chat)
    : gpu(source), clock(wallClock), messages(chat), notes(std::make_shared<Notes>()) {}

Poster::~Poster() = default;

void Poster::start(PixelSize map, std::span<const fs::path> homes) {
    if (job || map.w <= 0 || map.h <= 0) return;
    const std::optional<fs::path> folder = writableFolder(homes);
    if (!folder) return messages.systemChat("POSTER NOT SAVED: NO WRITABLE SCREENSHOTS FOLDER");
    const int number = highestNumberIn(*folder) + 1;
    if (number > lastNumber) return messages.systemChat("POSTER NOT SAVED: THE FOLDER IS FULL");
    std::optional<Bytes> image = blackImage(map);
    if (!image) return messages.systemChat("POSTER NOT SAVED: THE MAP IS TOO LARGE FOR MEMORY");

    char name[32];
    std::snprintf(name, sizeof name, "%s%04d.png", prefix.data(), number);
    job = std::make_unique<Job>(Job{map, std::move(*image), *folder / name, clock.ms()});
    messages.systemChat("MAKING POSTER " + std::to_string(map.w) + "X" + std::to_string(map.h) + "...");
}

// A window that has become smaller than a tile makes the poster start over.
std::optional<SDL_Rect> Poster::nextTile(PixelSize view) {
    if (!job || view.w <= 0 || view.h <= 0) return std::nullopt;
    PixelSize& tile = job->tile;
    if (tile.w == 0 || view.w < tile.w || view.h < tile.h) {
        tile = {std::min({view.w, job->size.w, largestTile.w}),
                std::min({view.h, job->size.h, largestTile.h})};
        job->next = 0;
    }
    job->tileStartNs = clock.ns();
    const int x = job->next % job->across() * tile.w, y = job->next / job->across() * tile.h;
    return SDL_Rect{x, y, std::min(tile.w, job->size.w - x), std::min(tile.h, job->size.h - y)};
}

void Poster::takeTile(const SDL_Rect& tile) {
    const Bytes rgba = readPixels(gpu, {0, 0, tile.w, tile.h});
    const std::uint8_t* from = rgba.data();
    for (int row = 0; row < tile.h && !rgba.empty(); ++row) {
        std::uint8_t* to = &job->rgb[3 * (std::size_t(tile.y + row) * job->size.w + tile.x)];
        for (int column = 0; column < tile.w; ++column, from += 4) to = std::copy_n(from, 3, to);
    }
    job->worstTileNs = std::max(job->worstTileNs, clock.ns() - job->tileStartNs);
    if (++job->next == job->tiles()) finish();
}

void Poster::finish() {
    logLine("poster: %dx%d in %d tiles of %dx%d, rendered in %llu ms, worst tile %.1f ms", job->size.w,
            job->size.h, job->tiles(), job->tile.w, job->tile.h,
            static_cast<unsigned long long>(clock.ms() - job->startMs), double(job->worstTileNs) / 1e6);
    posterWriters().emplace_back([done = std::move(job), to = notes] {
        const std::vector<std::string> lines = save(done->file, done->size, done->rgb);
        const std::lock_guard lock(to->mutex);
        to->lines.insert(to->lines.end(), lines.begin(), lines.end());
    });
}

void Poster::showNotes() {
    const std::lock_guard lock(notes->mutex);
    for (std::string& line : notes->lines) messages.systemChat(std::move(line));
    notes->lines.clear();
}

}  // namespace vh::client
