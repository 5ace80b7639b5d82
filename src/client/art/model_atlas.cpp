#include "client/art/model_atlas.h"

#include "platform/large_results.h"

#include <algorithm>
#include <climits>
#include <cstring>

namespace vh::client {
namespace {

SDL_Rect withGutter(SDL_Rect rect) { return {rect.x - 1, rect.y - 1, rect.w + 2, rect.h + 2}; }

// Stretches a frame over a rectangle and repeats its edges in the gutter, which `corner` points at.
void paint(const ModelTextureFrame& frame, SDL_Rect rect, std::uint8_t* corner, std::size_t pitch) {
    for (int y = -1; y <= rect.h; ++y, corner += pitch) {
        const auto row = static_cast<std::size_t>(std::clamp(y, 0, rect.h - 1) * frame.height / rect.h);
        for (int x = -1; x <= rect.w; ++x) {
            const int column = std::clamp(x, 0, rect.w - 1) * frame.width / rect.w;
            const std::uint8_t* pixel = &frame.pixels[4 * (row * frame.width + column)];
            if (pixel[3] != 0) std::memcpy(corner + 4 * (x + 1), pixel, 4);
        }
    }
}

// Null for an animation that is over, which leaves its rectangle clear.
const ModelTextureFrame* shownFrame(const ModelTexture& texture, std::size_t colour) {
    const std::size_t index = texture.frameIndex(colour);
    if (index < texture.frames.size()) return &texture.frames[index];
    return texture.animation ? nullptr : &texture.frames[0];
}

}  // namespace

ModelAtlas::ModelAtlas(Gpu& target, ModelTextures& modelTextures) : gpu(target), textures(modelTextures) {}

void ModelAtlas::want(const Mesh& mesh) {
    for (const MeshFace& face : mesh.faces)
        for (const ModelTexture* named : {face.texture, face.texture ? face.texture->still : nullptr}) {
            if (!named || named->atlasWanted) continue;
            ModelTexture* const texture = textures.find(named->name);
            texture->atlasWanted = true;
            if (std::max(texture->frames[0].width, texture->frames[0].height) <= largestSide)
                wanted.push_back(texture);
        }
}

void ModelAtlas::placeWanted() {
    block = {};
    if (wanted.empty()) return;
    std::ranges::stable_sort(wanted, std::greater(),
                             [](const ModelTexture* t) { return t->frames[0].height; });
    const std::size_t before = placed.size();
    for (ModelTexture* texture : wanted) {
        texture->atlasRect = place(*texture);
        if (!texture->atlasRect) continue;
        placed.push_back(texture);
        if (texture->animation) animated.push_back(texture);
    }
    wanted.clear();
    const bool grows = used > height;
    if (grows) grow();

    const float across = sheetWidth, down = height;
    for (std::size_t i = grows ? 0 : before; i < placed.size(); ++i) {
        const SDL_Rect& rect = *placed[i]->atlasRect;
        placed[i]->atlasCoordinates = {rect.x / across, rect.y / down, rect.w / across, rect.h / down};
    }
    for (std::size_t colour = 0; colour < pages.size(); ++colour) {
        Page& page = pages[colour];
        if (!page.texture) continue;
        for (std::size_t i = before; i < placed.size(); ++i) repaint(page, colour, *placed[i]);
        for (std::size_t i = page.paintedFrames.size(); i < animated.size(); ++i)
            page.paintedFrames.push_back(animated[i]->shownFrame);
    }
}

std::optional<SDL_Rect> ModelAtlas::place(const ModelTexture& texture) {
    const int wide = texture.frames[0].width, high = texture.frames[0].height;
    auto shelf = std::ranges::find_if(shelves, [&](const Shelf& s) {
        return high <= s.height && s.height <= 2 * high && s.next + wide <= sheetWidth - gap;
    });
    if (shelf == shelves.end()) {
        const int tallest = gpu.largestTexture().h > 0 ? gpu.largestTexture().h : INT_MAX;
        if (used + high + gap > tallest) return std::nullopt;
        shelf = shelves.insert(shelf, {used, high, gap});
        used += high + gap;
    }
    const SDL_Rect rect{shelf->next, shelf->top, wide, high};
    shelf->next += wide + gap;
    return rect;
}

// By half at least, so that models which come one by one seldom cost new pages.
void ModelAtlas::grow() {
    const int tallest = gpu.largestTexture().h > 0 ? gpu.largestTexture().h : INT_MAX;
    height = std::min(std::max(used, height + height / 2), tallest);
    for (Page& page : pages) page = {};
    ++growths;
}

SDL_Texture* ModelAtlas::atlasFor(std::size_t colour) {
    Page& page = pages[colour];
    if (!page.texture && !gpu.budget.heldOff()) create(page, colour);
    return page.texture.get();
}

void ModelAtlas::create(Page& page, std::size_t colour) {
    constexpr std::size_t rowBytes = 4 * sheetWidth;
    const std::size_t bytes = rowBytes * height;
    // Units matter more than anything that can be shed, so the page is tried even without room.
    if (!gpu.budget.hasRoom(bytes) && shedGpu) shedGpu(bytes);
    page.texture = gpu.create(sheetWidth, height);
    if (!page.texture) return gpu.budget.noteFail();

    // A battle that comes into view may need the pages of ten colours at once. They share the block.
    platform::reserveLarge(block, bytes);
    block.assign(bytes, 0);
    for (const ModelTexture* texture : placed) {
        const SDL_Rect outer = withGutter(*texture->atlasRect);
        if (const ModelTextureFrame* frame = shownFrame(*texture, colour))
            paint(*frame, *texture->atlasRect, &block[outer.y * rowBytes + 4 * outer.x], rowBytes);
    }
    for (const ModelTexture* texture : animated) page.paintedFrames.push_back(texture->shownFrame);
    page.texture.upload(block);
    SDL_SetTextureBlendMode(page.texture.get(), SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(page.texture.get(), scaleMode);
}

void ModelAtlas::repaint(const Page& page, std::size_t colour, const ModelTexture& texture) {
    const SDL_Rect outer = withGutter(*texture.atlasRect);
    block.assign(4 * static_cast<std::size_t>(outer.w) * outer.h, 0);
    if (const ModelTextureFrame* frame = shownFrame(texture, colour))
        paint(*frame, *texture.atlasRect, block.data(), 4 * outer.w);
    SDL_UpdateTexture(page.texture.get(), &outer, block.data(), 4 * outer.w);
}

void ModelAtlas::repaintAnimations() {
    for (Page& page : pages)
        for (std::size_t i = 0; i < page.paintedFrames.size(); ++i)
            if (std::exchange(page.paintedFrames[i], animated[i]->shownFrame) != animated[i]->shownFrame)
                repaint(page, 0, *animated[i]);
}

void ModelAtlas::setScaleMode(SDL_ScaleMode mode) {
    scaleMode = mode;
    for (const Page& page : pages)
        if (page.texture) SDL_SetTextureScaleMode(page.texture.get(), mode);
}

}  // namespace vh::client
