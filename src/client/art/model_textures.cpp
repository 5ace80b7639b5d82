/*
 * Loads the texture sequences of the data set under lower-case names and uploads their frames,
 * keeping the pixels in memory as well. The shade table is read first, because it decides whether
 * textures keep their palette indices; the files follow, and the flat colours come last.
 * Afterwards faces are resolved to entries by name or colour, and the animations are moved along
 * by tick. The name map, the animation list and the flat table all point into one deque, so
 * entries may be added at its end but not moved or removed.
 */
#include "client/art/model_textures.h"

#include "base/ascii.h"
#include "base/report.h"
#include "client/art/frame_timing.h"
#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"

#include <algorithm>

namespace vh::client {
namespace {

constexpr std::uint8_t missingTextureColour = 209;
constexpr int flatSide = 8;

bool isLogosFile(const std::string& path) { return sameName(vpath::stem(path), "logos"); }

// A file decoded with this palette has the index of each pixel in its red byte.
gaf::Palette indexPalette() {
    gaf::Palette palette;
    for (std::size_t i = 0; i < palette.colors.size(); ++i)
        palette.colors[i] = {static_cast<std::uint8_t>(i), 0, 0, 255};
    return palette;
}

// Given a picture decoded with `indexPalette`, this leaves one palette index per pixel: 256 bytes
// become 64.
Bytes redBytesOf(ByteView pixels) {
    Bytes red(pixels.size() / 4);
    for (std::size_t i = 0; i < red.size(); ++i) red[i] = pixels[4 * i];
    return red;
}

bool hasHoles(ByteView pixels) {
    for (std::size_t alpha = 3; alpha < pixels.size(); alpha += 4)
        if (pixels[alpha] != 255) return true;
    return false;
}

// If the renderer refuses the texture, the frame is still returned with its pixels, so the frame
// numbers of a sequence do not shift.
ModelTextureFrame makeFrame(Gpu& gpu, int width, int height, Bytes pixels, Bytes indices) {
    ModelTextureFrame frame{width, height, std::move(pixels), std::move(indices), gpu.create(width, height),
                            {},    {}};
    if (frame.texture && frame.texture.upload(frame.pixels))
        SDL_SetTextureBlendMode(frame.texture.get(), SDL_BLENDMODE_BLEND);
    return frame;
}

// The mean of a logo's bright pixels, in which the most colourful ones count most.
std::optional<SDL_Color> colourOfLogo(ByteView pixels) {
    constexpr int tooDark = 44;
    constexpr double brighter = 1.25;
    std::array<double, 3> sums{};
    double total = 0;
    for (std::size_t i = 0; i < pixels.size(); i += 4) {
        const auto [least, most] = std::minmax({pixels[i], pixels[i + 1], pixels[i + 2]});
        if (pixels[i + 3] < 128 || most <= tooDark) continue;
        // Grey pixels weigh 4 * 4 = 16, while one of 200, 40, 30 weighs 174 * 174 = 30276, so a
        // little colour outweighs a large grey area. The 4 keeps the total above zero for a logo
        // that is grey throughout.
        const double weight = (most - least + 4) * (most - least + 4);
        for (std::size_t channel = 0; channel < 3; ++channel) sums[channel] += weight * pixels[i + channel];
        total += weight;
    }
    // No pixel was both bright and opaque enough. The caller then keeps the colour it had.
    if (total == 0) return std::nullopt;
    // A mean of 160 becomes 200; one of 220 would become 275 and is held at 255.
    const auto mean = [&](double sum) { return static_cast<Uint8>(std::min(sum / total * brighter, 255.0)); };
    return SDL_Color{mean(sums[0]), mean(sums[1]), mean(sums[2]), 255};
}

}  // namespace

ModelTextures::ModelTextures(Gpu& gpu, const hpi::Vfs& vfs, const GamePalette& palette) {
    // Without a palette nothing is loaded and `flat` keeps its null pointers, so `ofFace` returns
    // null.
    if (!palette.ready) return;
    constexpr std::string_view shadeFile = "palettes/palette.shd";
    // A file that cannot be read or decoded is reported and costs only itself; loading goes on
    // with the next.
    const auto guarded = [](const auto& load) {
        try {
            load();
        } catch (const std::exception& error) {
            reportOnce(error.what());
        }
    };
    // `shaded` indexes the rows without a check, so a table of any size but 32 * 256 = 8192 bytes
    // is left out. No texture keeps indices then.
    if (vfs.sizeOf(shadeFile) == ShadeTable::sheetBytes)
        guarded([&] { shadeTable.rows = vfs.read(shadeFile); });

    // The first sequence of a name counts, and the logos give way to all others.
    std::vector<std::string> files = vfs.list("textures");
    // The partition has to be stable, since the order of the list decides between files of the
    // same group.
    std::ranges::stable_partition(files, [](const std::string& path) { return !isLogosFile(path); });
    for (const std::string& path : files)
        if (vpath::extension(path) == ".gaf") guarded([&] { loadFile(gpu, vfs, palette, path); });
    addFlatColours(gpu, palette);
}

ModelTexture* ModelTextures::find(std::string_view name) const {
    const auto found = byName.find(name);
    return found == byName.end() ? nullptr : found->second;
}

const ModelTexture* ModelTextures::ofFace(const tdo::Primitive& face) const {
    // The cast keeps the low eight bits, so every value stays inside the table: 261 is drawn as 5.
    if (face.texture.empty()) return flat[static_cast<std::uint8_t>(face.color)];
    const ModelTexture* named = find(lowered(face.texture));
    return named ? named : flat[missingTextureColour];
}

bool ModelTextures::animate(std::uint32_t tick) {
    bool changed = false;
    for (ModelTexture* texture : animated) {
        const ModelTextureAnimation& animation = *texture->animation;
        // An animation that is over has no frame, and its frame count is stored instead, an index
        // past the last one.
        const std::size_t frame = retailEffectFrame(animation.holdTicks, animation.repeats, tick)
                                      .value_or(animation.holdTicks.size());
        // `|=` evaluates its right side even when `changed` is already true; a short-circuiting
        // `||` would leave later textures on their old frame.
        changed |= std::exchange(texture->shownFrame, frame) != frame;
    }
    return changed;
}

void ModelTextures::takeLogoColours(std::span<SDL_Color, colourCount> colours) const {
    // `logos` is set only for a sequence of exactly `colourCount` frames, and a blank one can
    // merely shorten it, so `i` stays within `colours`.
    for (std::size_t i = 0; logos && i < logos->frames.size(); ++i)
        colours[i] = colourOfLogo(logos->frames[i].pixels).value_or(colours[i]);
}

void ModelTextures::loadFile(Gpu& gpu, const hpi::Vfs& vfs, const GamePalette& palette,
                             const std::string& path) {
    const Bytes file = vfs.read(path);
    // The same bytes are decoded twice, once to indices and once to colours, so sequences and
    // frames of both results match by position.
    const std::vector<gaf::Sequence> indices = gaf::load(file, indexPalette(), textureHole, path);
    std::vector<gaf::Sequence> colours = gaf::load(file, palette.source, textureHole, path);
    for (std::size_t i = 0; i < colours.size(); ++i) {
        // A sequence in a logos file with another number of frames is treated like any other
        // texture, as an animation if it has several.
        const bool perPlayer = isLogosFile(path) && colours[i].frames.size() == colourCount;
        addSequence(gpu, std::move(colours[i]), indices.at(i), perPlayer);
    }
}

void ModelTextures::addSequence(Gpu& gpu, gaf::Sequence colours, const gaf::Sequence& indices,
                                bool perPlayer) {
    const auto isBlank = [](const gaf::Frame& frame) { return frame.width == 0 || frame.height == 0; };
    const std::string name = lowered(colours.name);
    // Refusing a blank first frame is what keeps `frames` from ever being empty. A name that is
    // already taken is skipped here too.
    if (colours.frames.empty() || isBlank(colours.frames[0]) || find(name)) return;
    // Decided for the whole sequence, so that its frames either all have indices or all lack them.
    const bool shadeable =
        !shadeTable.rows.empty() &&
        std::ranges::all_of(colours.frames, [](const auto& frame) { return frame.encoding <= 1; });

    ModelTexture& texture = add(name);
    // The first blank frame ends the texture, even if others follow it.
    for (std::size_t i = 0; i < colours.frames.size() && !isBlank(colours.frames[i]); ++i) {
        gaf::Frame& source = colours.frames[i];
        ModelTextureFrame& frame = texture.frames.emplace_back(
            makeFrame(gpu, source.width, source.height, std::move(source.pixels),
                      shadeable ? redBytesOf(indices.frames[i].pixels) : Bytes()));
        if (hasHoles(frame.pixels)) frame.mask = masks.add(gpu, frame.pixels, frame.width, frame.height);
        texture.masked |= frame.mask.texture != nullptr;
    }
    if (perPlayer && !logos && name.find("logo") != std::string::npos) logos = &texture;
    if (perPlayer || colours.frames.size() == 1) return;

    texture.animation = {{}, colours.entryFlag != 0};
    // The times of a blank frame and those after it are kept, so the timing stays that of the
    // file. If the fourth of four frames is blank, `shownFrame` can be 3 while `frames` holds
    // three.
    for (const gaf::Frame& frame : colours.frames) texture.animation->holdTicks.push_back(frame.rawDuration);
    animated.push_back(&texture);

    const ModelTextureFrame& first = texture.frames[0];
    // A deque leaves its elements in place when it grows at the end, so `texture` and `first`
    // remain valid after this.
    ModelTexture& still = add(name + "#still");
    still.frames.push_back(makeFrame(gpu, first.width, first.height, first.pixels, first.indices));
    texture.still = &still;
}

void ModelTextures::addFlatColours(Gpu& gpu, const GamePalette& palette) {
    for (std::size_t i = 0; i < flat.size(); ++i) {
        const auto index = static_cast<std::uint8_t>(i);
        const std::string name = "#pal" + std::to_string(i);
        ModelTexture* texture = find(name);
        // A sequence from a file that bears this name takes the place of the plain square.
        if (!texture) {
            const SDL_Color colour = palette.color(index);
            Bytes pixels;
            for (int n = 0; n < flatSide * flatSide; ++n)
                pixels.insert(pixels.end(), {colour.r, colour.g, colour.b, 255});
            texture = &add(name);
            texture->frames.push_back(makeFrame(gpu, flatSide, flatSide, std::move(pixels), {}));
        }
        texture->flatColour = index;
        flat[i] = texture;
    }
}

ModelTexture& ModelTextures::add(std::string name) {
    ModelTexture& texture = textures.emplace_back();
    texture.name = name;
    // `emplace` does not replace an older entry, so `find` would go on returning that one.
    byName.emplace(std::move(name), &texture);
    return texture;
}

}  // namespace vh::client
