#include "client/bodies/shadow_allocator.h"

#include <algorithm>

namespace vh::render {

void ShadowAtlasAllocator::reset(int pageWidth, int pageHeight) {
    width = pageWidth;
    height = pageHeight;
    pages.clear();
    slots.releaseAll();
}

void ShadowAtlasAllocator::addPage() { empty(pages.emplace_back()); }

void ShadowAtlasAllocator::releaseAll() {
    for (Page& page : pages) empty(page);
    slots.releaseAll();
}

RenderHandle ShadowAtlasAllocator::allocate(int w, int h, Rule rule, std::size_t pageLimit) {
    if (w <= 0 || h <= 0 || w > width || h > height) return {};
    for (std::size_t index = 0; index < std::min(pageLimit, pages.size()); ++index) {
        Page& page = pages[index];
        Shelf* shelf = rule == Rule::BestFit ? bestShelf(page, w, h) : lastShelf(page, w, h);
        if (!shelf) continue;

        Span* span = freeSpan(page, *shelf, w);
        const SDL_Rect rect{span->begin - origin(*shelf), shelf->y, w,
                            rule == Rule::BestFit ? shelf->height : h};
        span->begin += w;
        if (span->begin == span->end) page.free.erase(page.free.begin() + (span - page.free.data()));
        ++shelf->count;
        ++page.usage.allocations;
        page.usage.usedArea += rect.w * rect.h;

        const RenderHandle handle = slots.acquire();
        if (allocations.size() < slots.size()) allocations.resize(slots.size());
        allocations[handle.index] = {index, rect};
        return handle;
    }
    return {};
}

void ShadowAtlasAllocator::release(RenderHandle handle) {
    if (!slots.valid(handle)) return;
    slots.release(handle);
    const SDL_Rect rect = at(handle).rect;
    Page& page = pages[at(handle).page];
    const auto shelf = std::ranges::lower_bound(page.shelves, rect.y, {}, &Shelf::y);
    insertSpan(page.free, {origin(*shelf) + rect.x, origin(*shelf) + rect.x + rect.w});
    --page.usage.allocations;
    page.usage.usedArea -= rect.w * rect.h;
    if (--shelf->count > 0) return;

    page.free.erase(std::ranges::lower_bound(page.free, origin(*shelf), {}, &Span::begin));
    insertSpan(page.gaps, {shelf->y, shelf->y + shelf->height});
    page.usage.shelfArea -= width * shelf->height;
    page.shelves.erase(shelf);
}

void ShadowAtlasAllocator::empty(Page& page) const {
    page.shelves.clear();
    page.free.clear();
    page.gaps.assign(1, {0, height});
    page.usage = {};
}

ShadowAtlasAllocator::Span* ShadowAtlasAllocator::freeSpan(Page& page, const Shelf& shelf, int least) const {
    auto span = std::ranges::lower_bound(page.free, origin(shelf), {}, &Span::begin);
    for (; span != page.free.end() && span->begin < origin(shelf) + width; ++span)
        if (span->end - span->begin >= least) return &*span;
    return nullptr;
}

ShadowAtlasAllocator::Shelf* ShadowAtlasAllocator::openShelf(Page& page, std::vector<Span>::iterator gap,
                                                             int shelfHeight) const {
    const Shelf shelf{gap->begin, shelfHeight, 0};
    gap->begin += shelfHeight;
    if (gap->begin == gap->end) page.gaps.erase(gap);
    insertSpan(page.free, {origin(shelf), origin(shelf) + width});
    page.usage.shelfArea += width * shelfHeight;
    return &*page.shelves.insert(std::ranges::lower_bound(page.shelves, shelf.y, {}, &Shelf::y), shelf);
}

ShadowAtlasAllocator::Shelf* ShadowAtlasAllocator::bestShelf(Page& page, int w, int h) const {
    int tooTall = h + std::max(2, h / 8) + 1;
    Shelf* best = nullptr;
    for (Shelf& shelf : page.shelves) {
        if (shelf.height < h || shelf.height >= tooTall || !freeSpan(page, shelf, w)) continue;
        best = &shelf;
        tooTall = shelf.height;
    }
    if (best) return best;
    const auto gap = std::ranges::find_if(page.gaps, [&](Span rows) { return rows.end - rows.begin >= h; });
    return gap == page.gaps.end() ? nullptr : openShelf(page, gap, h);
}

ShadowAtlasAllocator::Shelf* ShadowAtlasAllocator::lastShelf(Page& page, int w, int h) const {
    if (!page.shelves.empty() && page.shelves.back().height >= h && freeSpan(page, page.shelves.back(), w))
        return &page.shelves.back();
    if (page.gaps.empty() || page.gaps.back().end - page.gaps.back().begin < h) return nullptr;
    return openShelf(page, page.gaps.end() - 1, h);
}

// Keeps the list sorted, and joins spans that touch.
void ShadowAtlasAllocator::insertSpan(std::vector<Span>& list, Span span) {
    auto next = std::ranges::lower_bound(list, span.begin, {}, &Span::begin);
    if (next != list.end() && next->begin == span.end) {
        span.end = next->end;
        next = list.erase(next);
    }
    if (next != list.begin() && next[-1].end == span.begin) next[-1].end = span.end;
    else list.insert(next, span);
}

}  // namespace vh::render
