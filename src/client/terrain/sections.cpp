/*
 * Keeps a texture for each tile that the view draws singly, in the order of last use. `beginFrame`
 * must come first, since `require` stamps sections with its frame number and time, and eviction
 * goes by those stamps. Pixels come from the compositor, and what it lacks is asked of the decoder
 * or composed at once. Textures idle for long turn into spares, which save creating new ones.
 */
#include "client/terrain/sections.h"

#include "client/terrain/terrain_chunks.h"
#include "platform/wall_clock.h"

namespace vh::terrain {
namespace {

constexpr std::uint64_t mostBytes = 64 * mib;
constexpr std::uint64_t idleMs = 3000;

}  // namespace

void Sections::beginFrame(SDL_ScaleMode filter) {
    ++frame;
    nowMs = clock.ms();
    if (std::exchange(scaleMode, filter) == filter) return;
    for (auto& [tile, section] : sections) SDL_SetTextureScaleMode(section.texture.get(), filter);
}

void Sections::require(std::span<const std::uint16_t> tiles, Missing missing, TerrainChunks& chunks) {
    // Two passes: all sections already present are stamped with this frame before the first
    // upload, which could otherwise evict one that this same view needs.
    absent.clear();
    for (const std::uint16_t tile : tiles) {
        if (Section* const section = sections.use(tile)) {
            section->lastFrame = frame;
            section->lastUseMs = nowMs;
        } else if (compositor.hasGraphics(tile)) {
            absent.push_back(tile);
        }
    }

    // A decoded tile that the budget refuses is neither uploaded nor asked for; a later call that
    // needs it tries again.
    undecoded.clear();
    for (const std::uint16_t tile : absent) {
        const SharedTile image =
            missing == Missing::ComposeNow ? compositor.sectionImage(tile) : compositor.cachedSection(tile);
        if (!image) undecoded.push_back(tile);
        else if (budget.allowsSection(sectionBytes)) upload(tile, *image, chunks);
    }
    if (!undecoded.empty()) decoder.want(undecoded);
}

SDL_Texture* Sections::texture(std::uint16_t tile) const {
    const Section* const section = sections.peek(tile);
    return section ? section->texture.get() : nullptr;
}

void Sections::trim() {
    // The oldest come first, so the walk can stop at the first section that is not idle. Only then
    // are spares and old sections dropped until the limits hold.
    for (auto oldest = sections.begin();
         oldest != sections.end() && nowMs - oldest->second.lastUseMs >= idleMs;) {
        spares.push_back(std::move(oldest->second.texture));
        oldest = sections.erase(oldest);
    }
    while (!fits(0) && dropOne()) {}
}

std::uint64_t Sections::shed(std::uint64_t wanted) {
    std::uint64_t freed = 0;
    while (!gpu.budget.hasRoom(wanted) && dropOne()) freed += sectionBytes;
    return freed;
}

void Sections::clear() {
    sections.clear();
    spares.clear();
}

void Sections::upload(std::uint16_t tile, const TileImage& image, TerrainChunks& chunks) {
    // Taken before `takeTexture`, so the time for evicting and creating counts against the budget
    // too.
    const std::uint64_t start = clock.ns();
    Texture texture = takeTexture(chunks);
    if (!texture) return;
    SDL_UpdateTexture(texture.get(), nullptr, image.texels.data(), blockSide * sizeof(Texel));
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(texture.get(), scaleMode);
    budget.spendOnSection(sectionBytes, clock.ns() - start);
    sections.add(tile, {std::move(texture), frame, nowMs});
}

// A view that needs more sections than their own limit allows still gets them, as long as the cap has room.
Texture Sections::takeTexture(TerrainChunks& chunks) {
    if (!spares.empty()) {
        Texture texture = std::move(spares.back());
        spares.pop_back();
        return texture;
    }
    // Failing to get below the limit is no reason to stop here; `admits` decides below.
    while (!fits(sectionBytes) && dropOne()) {}
    chunks.shed(sectionBytes);
    if (!gpu.budget.admits(sectionBytes)) return {};
    Texture texture = gpu.create(blockSide, blockSide);
    if (!texture) gpu.budget.noteFail();
    return texture;
}

bool Sections::fits(std::uint64_t more) const {
    // Spares still hold video memory, so they count towards the limit although `bytes` leaves them
    // out.
    return bytes() + spares.size() * sectionBytes + more <= mostBytes && gpu.budget.hasRoom(more);
}

// A spare goes first, then the section that has been idle for longest.
bool Sections::dropOne() {
    if (!spares.empty()) {
        spares.pop_back();
        return true;
    }
    // If even the oldest section was used in this frame, all were, and nothing can go.
    if (sections.size() == 0 || sections.begin()->second.lastFrame == frame) return false;
    sections.erase(sections.begin());
    return true;
}

}  // namespace vh::terrain
