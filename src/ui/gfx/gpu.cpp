/*
 * Wraps SDL's renderer and textures. Textures made through the Gpu count their bytes in its budget
 * until they die, unless they were created uncounted. The rest saves, resets and restores renderer
 * state, which pixel reading relies on to leave later drawing undisturbed.
 */
#include "ui/gfx/gpu.h"

namespace vh {

Texture::Texture(SDL_Texture* created, PixelSize pixels, TextureBudget* account) {
    // A refused texture leaves the object empty, with no size and no budget, so the destructor has
    // nothing to destroy or subtract.
    if (!created) return;
    handle = created;
    size = pixels;
    budget = account;
    if (!budget) return;
    budget->used += bytes();
    ++budget->created;
}

Texture::~Texture() {
    if (handle) SDL_DestroyTexture(handle);
    if (!budget) return;
    budget->used -= bytes();
    ++budget->destroyed;
}

// Handle, size and budget move together, so the bytes subtracted at the end are those once added,
// and a moved-from texture subtracts none.
void Texture::swap(Texture& other) noexcept {
    std::swap(handle, other.handle);
    std::swap(size, other.size);
    std::swap(budget, other.budget);
}

bool Texture::upload(ByteView rgba) const {
    return handle && rgba.size() >= bytes() &&
           SDL_UpdateTexture(handle, nullptr, rgba.data(), 4 * size.w) == 0;
}

// Members die in reverse order of declaration, so the glyph atlas gives back its texture while
// budget and renderer still exist.
Gpu::Gpu(SDL_Renderer* created, const WallClock& clock) : owned(created, SDL_DestroyRenderer), budget(clock) {
    SDL_GetRendererInfo(created, &info);
}

PixelSize Gpu::outputSize() const {
    PixelSize size;
    SDL_GetRendererOutputSize(renderer(), &size.w, &size.h);
    return size;
}

Texture Gpu::create(int width, int height, SDL_TextureAccess access, Uint32 format) {
    return {SDL_CreateTexture(renderer(), format, access, width, height), {width, height}, &budget};
}

Texture Gpu::createUncounted(int width, int height, SDL_TextureAccess access, Uint32 format) {
    return {SDL_CreateTexture(renderer(), format, access, width, height), {width, height}, nullptr};
}

void Gpu::resetState() {
    // The target goes first, because SDL keeps scale, viewport and clip separately for window and
    // texture targets.
    SDL_SetRenderTarget(renderer(), nullptr);
    SDL_RenderSetScale(renderer(), 1, 1);
    SDL_RenderSetViewport(renderer(), nullptr);
    SDL_RenderSetClipRect(renderer(), nullptr);
}

void Gpu::clear(SDL_Color colour) {
    SDL_SetRenderDrawColor(renderer(), colour.r, colour.g, colour.b, colour.a);
    SDL_RenderClear(renderer());
}

// SDL reports viewport and clip divided by the scale and rounded. Both are read and set at scale 1, so that
// they come back to the pixel.
RenderState::RenderState(Gpu& gpu)
    : renderer(gpu.renderer()),
      target(SDL_GetRenderTarget(renderer)),
      clipped(SDL_RenderIsClipEnabled(renderer)) {
    SDL_RenderGetScale(renderer, &scaleX, &scaleY);
    SDL_RenderSetScale(renderer, 1, 1);
    SDL_RenderGetViewport(renderer, &viewport);
    SDL_RenderGetClipRect(renderer, &clip);
    SDL_RenderSetScale(renderer, scaleX, scaleY);
    SDL_GetRenderDrawBlendMode(renderer, &blend);
}

RenderState::~RenderState() {
    // The target comes back before the values that belong to it. If it was a texture, it must
    // still exist here.
    if (SDL_GetRenderTarget(renderer) != target) SDL_SetRenderTarget(renderer, target);
    SDL_RenderSetScale(renderer, 1, 1);
    SDL_RenderSetViewport(renderer, &viewport);
    SDL_RenderSetClipRect(renderer, clipped ? &clip : nullptr);
    SDL_RenderSetScale(renderer, scaleX, scaleY);
    SDL_SetRenderDrawBlendMode(renderer, blend);
}

Bytes readPixels(Gpu& gpu, const SDL_Rect& area) {
    if (SDL_RectEmpty(&area)) return {};
    const RenderState state(gpu);
    SDL_RenderSetViewport(gpu.renderer(), nullptr);  // SDL reads nothing outside the viewport
    Bytes pixels(std::size_t{4} * area.w * area.h);
    // This format's bytes lie as red, green, blue, alpha on a little-endian machine.
    if (SDL_RenderReadPixels(gpu.renderer(), &area, SDL_PIXELFORMAT_ABGR8888, pixels.data(), 4 * area.w) != 0)
        pixels.clear();
    return pixels;
}

Bytes readPixels(Gpu& gpu) {
    const PixelSize size = gpu.outputSize();
    return readPixels(gpu, {0, 0, size.w, size.h});
}

}  // namespace vh
