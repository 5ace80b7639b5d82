/*
 * Finds the cursor animations in the game data, keeps each frame both as pixels and as a texture,
 * and puts the pointer on the screen. Loading fills one list of frames per kind; time then picks a
 * frame, which is either drawn as a texture or turned into a system cursor on first use and
 * cached. If the system path refuses a scale, drawing takes over for it. The status and the shown
 * system cursor are shared by the whole program, not kept per set.
 */
#include "ui/text/cursor_set.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/archives/optional_file.h"
#include "data/archives/virtual_path.h"
#include "data/maps/minimap.h"
#include "ui/gfx/art.h"
#include "ui/gfx/shapes.h"

#include <SDL_events.h>
#include <algorithm>

namespace vh {
namespace {

// The order must be that of CursorId, because load() fills `kinds` by the index here and
// framesOf() reads it by the id. The names must be lower case, since sequenceOf() looks for them
// in lowered names.
constexpr std::array<std::string_view, cursorCount> names{
    "normal", "select", "move",      "attack",   "airstrike", "toofar",   "patrol",
    "defend", "repair", "load",      "unload",   "reclaim",   "revive",   "findsite",
    "green",  "red",    "hourglass", "pathicon", "capture",   "teleport", "pickup"};
// Limits the longer side in pixels, after scaling and padding.
constexpr int largestSystemCursor = 256;

// The result points into `art` and is valid only as long as that vector lives unchanged.
const gaf::Sequence* namedExactly(const std::vector<gaf::Sequence>& art, std::string_view kind) {
    const std::string name = "cursor" + std::string(kind);
    const auto found =
        std::ranges::find_if(art, [&](const gaf::Sequence& s) { return sameName(s.name, name); });
    return found == art.end() ? nullptr : &*found;
}

const gaf::Sequence* sequenceOf(const std::vector<gaf::Sequence>& art, std::string_view kind) {
    if (const gaf::Sequence* exact = namedExactly(art, kind)) return exact;
    // Without an exact name, the first sequence that has the word anywhere in its name will do, so
    // "bigcursorred" can serve for "red".
    const auto found = std::ranges::find_if(
        art, [&](const gaf::Sequence& s) { return lowered(s.name).find(kind) != std::string::npos; });
    return found == art.end() ? nullptr : &*found;
}

std::vector<gaf::Sequence> tryLoad(const hpi::Vfs& vfs, const std::string& path) {
    const gaf::Palette palette = terrain::loadGamePalette(vfs);
    return hpi::readOptional(vfs, path,
                             [&](const Bytes& file) { return gaf::load(file, palette, gaf::noKey, path); })
        .value_or(std::vector<gaf::Sequence>());
}

// Decoding all art of a game takes seconds; looking for a word in it does not.
bool mayHoldCursors(const hpi::Vfs& vfs, const std::string& path) {
    // Only the bytes of the file are lowered in the search, so this word must be lower case
    // itself.
    constexpr std::string_view first = "cursornormal";
    const std::optional<Bytes> file = vfs.tryRead(path);
    return file && !std::ranges::search(*file, first, {}, [](std::uint8_t byte) {
                        return lowered(static_cast<char>(byte));
                    }).empty();
}

// Their file may have any name, but mostly it speaks of cursors.
std::vector<gaf::Sequence> findCursorArt(const hpi::Vfs& vfs) {
    // Any sequence at all in this file ends the search, even if the normal cursor is not among
    // them.
    if (std::vector<gaf::Sequence> art = tryLoad(vfs, "anims/cursors.gaf"); !art.empty()) return art;
    std::vector<std::string> files = vfs.list("anims");
    std::erase_if(files, [](const std::string& path) { return vpath::extension(path) != ".gaf"; });
    // Likely files come first, and the stable partition keeps the order of the listing within both
    // groups.
    std::ranges::stable_partition(
        files, [](const std::string& path) { return lowered(path).find("cursor") != std::string::npos; });
    for (const std::string& path : files) {
        if (!mayHoldCursors(vfs, path)) continue;
        // The word may stand anywhere in the raw bytes, so the decoded names have to confirm it.
        if (std::vector<gaf::Sequence> art = tryLoad(vfs, path); namedExactly(art, "normal")) return art;
    }
    return {};
}

// The box in the coordinates of a frame that holds both the frame and its hot spot.
SDL_Rect paddedBox(const gaf::Frame& frame) {
    // A frame 20 wide with xOffset 25 gives left 0 and width 26. With xOffset -3 it gives left -3
    // and width 23, and the hot spot lies in the first column.
    const int left = std::min(0, frame.xOffset), top = std::min(0, frame.yOffset);
    return {left, top, std::max(frame.width, frame.xOffset + 1) - left,
            std::max(frame.height, frame.yOffset + 1) - top};
}

// A frame that has been enlarged `factor` times.
struct Enlarged {
    Bytes pixels;
    // `width` is that of the enlarged pixels, not of the frame.
    int width, factor;

    // The mean of all that falls on one pixel of the frame at `scale`. Clear pixels lend no colour.
    SDL_Color sample(int x, int y, int scale) const {
        // The left edge rounds down and the right edge up, so partly covered pixels count in full.
        // At factor 4 and scale 3, x = 1 covers columns 1 and 2; at factor 1, x = 4 covers column
        // 1 alone. For x below the frame's width times `scale`, the range stays inside the pixels.
        const int left = x * factor / scale,
                  right = std::max(left + 1, ((x + 1) * factor + scale - 1) / scale);
        const int top = y * factor / scale,
                  bottom = std::max(top + 1, ((y + 1) * factor + scale - 1) / scale);
        int sum[3] = {}, alpha = 0;
        for (int row = top; row < bottom; ++row)
            for (int column = left; column < right; ++column) {
                const std::uint8_t* const pixel = &pixels[4 * (row * width + column)];
                for (int c = 0; c < 3; ++c) sum[c] += pixel[c] * pixel[3];
                alpha += pixel[3];
            }
        // Without any alpha the division below would be by zero.
        if (alpha == 0) return {};
        // Colours are divided by the summed alpha, but alpha by the number of pixels, so an edge
        // grows fainter without growing darker.
        return {Uint8(sum[0] / alpha), Uint8(sum[1] / alpha), Uint8(sum[2] / alpha),
                Uint8(alpha / ((right - left) * (bottom - top)))};
    }
};

// Doubles until `factor` is reached, so 8 takes three passes and 1 leaves a plain copy.
Enlarged enlarged(const gaf::Frame& frame, int factor) {
    Enlarged result{frame.pixels, frame.width, 1};
    for (Bytes doubled; result.factor < factor; result.factor *= 2, result.width *= 2) {
        art::upscale2x(result.pixels, result.width, frame.height * result.factor, doubled);
        result.pixels.swap(doubled);
    }
    return result;
}

SDL_Cursor* createSystemCursor(const video::CursorImage& image) {
    // The surface borrows the pixels of `image` instead of copying them, so it must be freed
    // before they go. Either step may fail, and the result is then null.
    SDL_Surface* const surface =
        SDL_CreateRGBSurfaceWithFormatFrom(const_cast<std::uint8_t*>(image.rgba.data()), image.width,
                                           image.height, 32, 4 * image.width, SDL_PIXELFORMAT_ABGR8888);
    SDL_Cursor* const cursor = surface ? SDL_CreateColorCursor(surface, image.hotX, image.hotY) : nullptr;
    SDL_FreeSurface(surface);
    return cursor;
}

// Multiplying first keeps the fraction: 100 ms are tick 3.
std::uint64_t tickAt(std::uint64_t nowMs) { return nowMs * 30 / 1000; }

}  // namespace

HardwareCursorStatus& hardwareCursorStatus() {
    static HardwareCursorStatus status;
    return status;
}

ShownCursor& shownHardwareCursor() {
    static ShownCursor shown;
    return shown;
}

// The image starts out clear, and the frame is written shifted by the padding, which `box.x` and
// `box.y` hold as zero or negative numbers.
video::CursorImage cursorImage(const gaf::Frame& frame, int scale, SDL_Color tint,
                               const ArtOptions& options) {
    const SDL_Rect box = paddedBox(frame);
    video::CursorImage image{
        box.w * scale, box.h * scale, (frame.xOffset - box.x) * scale, (frame.yOffset - box.y) * scale, {}};
    image.rgba.resize(std::size_t{4} * image.width * image.height);
    const Enlarged source = enlarged(frame, options.smoothArt && scale > 1 ? options.cursorFactor : 1);
    for (int y = 0; y < frame.height * scale; ++y)
        for (int x = 0; x < frame.width * scale; ++x) {
            const SDL_Color colour = source.sample(x, y, scale);
            std::uint8_t* const pixel =
                &image.rgba[4 * ((y - box.y * scale) * image.width + x - box.x * scale)];
            // Each channel is scaled by the tint, where 255 changes nothing: 200 with a tint of
            // 128 becomes 100.
            pixel[0] = Uint8(colour.r * tint.r / 255), pixel[1] = Uint8(colour.g * tint.g / 255);
            pixel[2] = Uint8(colour.b * tint.b / 255), pixel[3] = Uint8(colour.a * tint.a / 255);
        }
    return image;
}

void CursorSet::SystemCursor::Free::operator()(SDL_Cursor* cursor) const {
    // Forgets the handle before it dies. Otherwise a later cursor at the same address would pass
    // in applyHardware() for the one already set.
    if (shownHardwareCursor().cursor == cursor) shownHardwareCursor() = {};
    SDL_FreeCursor(cursor);
}

// Starting from an empty set also drops the system cursors, whose keys are addresses of the old
// pictures, and the refused scale.
bool CursorSet::load(Gpu& gpu, const hpi::Vfs& vfs) {
    *this = CursorSet();
    options = gpu.art;
    const std::vector<gaf::Sequence> art = findCursorArt(vfs);
    std::string missing;
    for (std::size_t kind = 0; kind < cursorCount; ++kind) {
        if (const gaf::Sequence* sequence = sequenceOf(art, names[kind]))
            for (const gaf::Frame& frame : sequence->frames)
                kinds[kind].push_back({frame, art::makeTexture(gpu, frame.pixels, frame.width, frame.height,
                                                               nullptr, options.cursorFactor)});
        if (kinds[kind].empty()) missing.append(" cursor").append(names[kind]);
    }
    if (!missing.empty()) reportOnce("cursors: missing" + missing);
    return loaded();
}

std::size_t CursorSet::frameCount(CursorId kind) const {
    // An id out of range counts as having no frames, so has() keeps it away from framesOf().
    return static_cast<std::size_t>(kind) < cursorCount ? framesOf(kind).size() : 0;
}

std::size_t CursorSet::frameAtTick(CursorId kind, std::uint64_t tick) const {
    if (!has(kind)) return 0;
    // The first frame's duration holds for the whole animation. With duration 3 a frame lasts 6
    // ticks, so tick 20 of four frames shows frame 3, and tick 24 frame 0 again.
    return tick / (2 * std::max(1, framesOf(kind).front().art.duration)) % frameCount(kind);
}

void CursorSet::drawFrame(Gpu& gpu, CursorId kind, std::uint64_t frame, float x, float y, int scale,
                          SDL_Color tint) const {
    // Must come before the remainder below, which would divide by zero for an empty kind.
    if (!has(kind)) return;
    const auto& [art, texture] = framesOf(kind)[frame % frameCount(kind)];
    const float size = static_cast<float>(std::max(1, scale));
    drawTexture(gpu, texture.get(),
                {x - art.xOffset * size, y - art.yOffset * size, art.width * size, art.height * size}, tint);
}

void CursorSet::draw(Gpu& gpu, CursorId kind, float x, float y, int scale, SDL_Color tint,
                     std::uint64_t nowMs) const {
    if (!has(kind)) kind = CursorId::Normal;
    drawFrame(gpu, kind, frameAtTick(kind, tickAt(nowMs)), x, y, scale, tint);
}

bool CursorSet::applyHardware(CursorId kind, int scale, SDL_Color tint, std::uint64_t nowMs) {
    if (!has(kind)) kind = CursorId::Normal;
    scale = std::max(1, scale);
    // One refusal holds for every kind at this scale, so a failing cursor is not built again each
    // frame. The scale is at least 1 here, so the initial 0 refuses nothing.
    if (!has(kind) || scale == refusedScale) return false;
    // Scale and tint are baked into the images, so a change of either makes all of them useless.
    if (scale != systemScale || tint != systemTint) systemCursors.clear();
    systemScale = scale;
    systemTint = tint;

    const Picture& picture = framesOf(kind)[frameAtTick(kind, tickAt(nowMs))];
    const SDL_Rect box = paddedBox(picture.art);
    // The address works as a key because only load() changes the lists of pictures.
    SystemCursor& cursor = systemCursors[&picture];
    if (!cursor.handle && std::max(box.w, box.h) * scale <= largestSystemCursor) {
        cursor.image =
            std::make_shared<const video::CursorImage>(cursorImage(picture.art, scale, tint, options));
        cursor.handle.reset(createSystemCursor(*cursor.image));
    }
    // Written before the outcome is acted on, so that a fallback is recorded too, with the size
    // that was wanted.
    hardwareCursorStatus() = {true, !cursor.handle, box.w * scale, box.h * scale};
    if (!cursor.handle) {
        refusedScale = scale;
        return false;
    }
    // The system is called only when the animation has moved to another frame or the old cursor
    // was freed.
    if (shownHardwareCursor().cursor != cursor.handle.get()) {
        SDL_SetCursor(cursor.handle.get());
        shownHardwareCursor() = {cursor.handle.get(), cursor.image};
    }
    return true;
}

void CursorSet::show(Gpu& gpu, CursorId kind, WindowPoint pointer, bool wantHardware, std::uint64_t nowMs,
                     SDL_Color tint) {
    const bool bySystem =
        !loaded() || (wantHardware && applyHardware(kind, gpu.art.cursorScale, tint, nowMs));
    // Hides the system's pointer while ours is drawn, or both would be seen.
    SDL_ShowCursor(bySystem ? SDL_ENABLE : SDL_DISABLE);
    if (!bySystem) draw(gpu, kind, pointer.x, pointer.y, gpu.art.cursorScale, tint, nowMs);
}

}  // namespace vh
