#include "client/art/model_atlas.h"

#include <algorithm>
#include <climits>
#include <cstring>

namespace vh::client {
namespace {

// Between two textures and to the edges of the page. Each texture's gutter takes one pixel of it.
constexpr int kGap = 2;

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

ModelAtlas::ModelAtlas(Gpu& target, ModelTextures& textures) : gpu(target) {
    std::vector<ModelTexture*> fitting;
    for (ModelTexture& texture : textures.all())
        if (std::max(texture.frames[0].width, texture.frames[0].height) <= kLargestSide)
            fitting.push_back(&texture);
    std::ranges::stable_sort(fitting, std::greater(),
                             [](const ModelTexture* t) { return t->frames[0].height; });

    const int tallest = gpu.largestTexture().h > 0 ? gpu.largestTexture().h : INT_MAX;
    SDL_Point next{kGap, kGap};
    for (ModelTexture* texture : fitting) {
        SDL_Rect rect{next.x, next.y, texture->frames[0].width, texture->frames[0].height};
        if (rect.x + rect.w > kWidth - kGap) rect = {kGap, height, rect.w, rect.h};
        if (rect.y + rect.h + kGap > tallest) continue;
        next = {rect.x + rect.w + kGap, rect.y};
        height = std::max(height, rect.y + rect.h + kGap);
        texture->atlasRect = rect;
        placed.push_back(texture);
        if (texture->animation) animated.push_back(texture);
    }

    const float across = kWidth, down = height;
    for (ModelTexture* texture : fitting)
        if (const auto rect = texture->atlasRect)
            texture->atlasCoordinates = {rect->x / across, rect->y / down, rect->w / across, rect->h / down};
}

SDL_Texture* ModelAtlas::atlasFor(std::size_t colour) {
    Page& page = pages[colour];
    if (!page.texture && !gpu.budget.heldOff()) create(page, colour);
    return page.texture.get();
}

void ModelAtlas::create(Page& page, std::size_t colour) {
    constexpr std::size_t kPitch = 4 * kWidth;
    const std::size_t bytes = kPitch * height;
    // Units matter more than anything that can be shed, so the page is tried even without room.
    if (!gpu.budget.hasRoom(bytes) && shedGpu) shedGpu(bytes);
    page.texture = gpu.create(kWidth, height);
    if (!page.texture) return gpu.budget.noteFail();

    Bytes pixels(bytes);
    for (const ModelTexture* texture : placed) {
        const SDL_Rect outer = withGutter(*texture->atlasRect);
        if (const ModelTextureFrame* frame = shownFrame(*texture, colour))
            paint(*frame, *texture->atlasRect, &pixels[outer.y * kPitch + 4 * outer.x], kPitch);
    }
    for (const ModelTexture* texture : animated) page.paintedFrames.push_back(texture->shownFrame);
    page.texture.upload(pixels);
    SDL_SetTextureBlendMode(page.texture.get(), SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(page.texture.get(), scaleMode);
}

void ModelAtlas::repaintAnimations() {
    for (Page& page : pages)
        for (std::size_t i = 0; i < page.paintedFrames.size(); ++i) {
            const ModelTexture& texture = *animated[i];
            if (std::exchange(page.paintedFrames[i], texture.shownFrame) == texture.shownFrame) continue;
            const SDL_Rect outer = withGutter(*texture.atlasRect);
            block.assign(4 * static_cast<std::size_t>(outer.w) * outer.h, 0);
            if (const ModelTextureFrame* frame = shownFrame(texture, 0))
                paint(*frame, *texture.atlasRect, block.data(), 4 * outer.w);
            SDL_UpdateTexture(page.texture.get(), &outer, block.data(), 4 * outer.w);
        }
}

void ModelAtlas::setScaleMode(SDL_ScaleMode mode) {
    scaleMode = mode;
    for (const Page& page : pages)
        if (page.texture) SDL_SetTextureScaleMode(page.texture.get(), mode);
}

}  // namespace vh::client
