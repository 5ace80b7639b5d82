#include "client/art/shadow_masks.h"

#include <algorithm>

namespace vh::client {
namespace {

constexpr int pageSide = 1024;
constexpr std::uint64_t mostCoverageBytes = 16 << 20;

SDL_Color maskTexel(std::uint8_t alpha) {
    const auto light = static_cast<Uint8>(255 - alpha * shadowStrength / 255);
    return {light, light, light, 255};
}

SDL_Color coverageTexel(std::uint8_t alpha) { return {0, 0, 0, alpha}; }

// The border repeats the edge texels, so that filtering never reads a neighbouring mask.
bool upload(const Texture& page, SDL_Rect block, int border, ByteView texels,
            SDL_Color (*convert)(std::uint8_t)) {
    const int width = block.w - 2 * border, height = block.h - 2 * border;
    std::vector<SDL_Color> converted;
    for (int y = -border; y < height + border; ++y)
        for (int x = -border; x < width + border; ++x) {
            const auto row = static_cast<std::size_t>(std::clamp(y, 0, height - 1));
            converted.push_back(convert(texels[4 * (row * width + std::clamp(x, 0, width - 1)) + 3]));
        }
    return SDL_UpdateTexture(page.get(), &block, converted.data(), 4 * block.w) == 0;
}

}  // namespace

ShadowMaskFrame ShadowMasks::add(Gpu& gpu, ByteView texels, int width, int height) {
    if (Page* page = gpu.accelerated() ? pageWithRoom(gpu, width + 2, height + 2) : nullptr) {
        const SDL_Rect block{page->cursorX, page->shelfY, width + 2, height + 2};
        if (fill(*page, block, 1, texels)) {
            page->cursorX += block.w;
            page->shelfHeight = std::max(page->shelfHeight, block.h);
            const float across = page->width, down = page->height;
            return {page->masks.get(),
                    {(block.x + 1) / across, (block.y + 1) / down, width / across, height / down}};
        }
    }

    Page* own = addPage(gpu, width, height);
    if (!own) return {};
    if (!fill(*own, {0, 0, width, height}, 0, texels)) {
        pages.pop_back();
        return {};
    }
    own->shelfY = height;
    return {own->masks.get()};
}

SDL_Texture* ShadowMasks::coverageOf(SDL_Texture* page) const {
    const auto found =
        std::ranges::find_if(pages, [&](const Page& each) { return each.masks.get() == page; });
    return found == pages.end() ? nullptr : found->coverage.get();
}

ShadowMasks::Page* ShadowMasks::pageWithRoom(Gpu& gpu, int width, int height) {
    for (Page& page : pages) {
        if (page.cursorX + width > page.width) {
            page.shelfY += std::exchange(page.shelfHeight, 0);
            page.cursorX = 0;
        }
        if (page.shelfY + height <= page.height && width <= page.width) return &page;
    }
    const PixelSize largest = gpu.largestTexture();
    const int widest = largest.w > 0 ? largest.w : pageSide, tallest = largest.h > 0 ? largest.h : pageSide;
    if (width > widest || height > tallest) return nullptr;
    return addPage(gpu, std::max(std::min(widest, pageSide), width),
                   std::max(std::min(tallest, pageSide), height));
}

ShadowMasks::Page* ShadowMasks::addPage(Gpu& gpu, int width, int height) {
    Page page{gpu.create(width, height), {}, width, height};
    if (!page.masks) return nullptr;
    SDL_SetTextureBlendMode(page.masks.get(), SDL_BLENDMODE_MOD);

    std::uint64_t coverageBytes = page.masks.bytes();
    for (const Page& other : pages) coverageBytes += other.coverage.bytes();
    if (gpu.accelerated() && SDL_RenderTargetSupported(gpu.renderer()) &&
        coverageBytes <= mostCoverageBytes && gpu.budget.hasRoom(page.masks.bytes()))
        page.coverage = gpu.create(width, height);
    if (page.coverage) SDL_SetTextureBlendMode(page.coverage.get(), SDL_BLENDMODE_BLEND);
    return &pages.emplace_back(std::move(page));
}

bool ShadowMasks::fill(Page& page, SDL_Rect block, int border, ByteView texels) {
    if (!upload(page.masks, block, border, texels, maskTexel)) return false;
    if (page.coverage && !upload(page.coverage, block, border, texels, coverageTexel)) page.coverage.reset();
    return true;
}

}  // namespace vh::client
