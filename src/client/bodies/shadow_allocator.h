#pragma once

#include "client/bodies/handle_slots.h"

#include <SDL_rect.h>

namespace vh::render {

// Packs rectangles into pages of one size. A page's height is shared out to shelves, and rectangles stand
// side by side on a shelf. It knows no texture, and a rectangle never moves.
class ShadowAtlasAllocator {
  public:
    enum class Rule {
        BestFit,    // fills holes, and may make the rectangle a little taller
        Sequential  // only appends, which is faster and tighter for rectangles that come tallest first
    };

    struct Allocation {
        std::size_t page = 0;
        SDL_Rect rect{};
    };
    struct Usage {
        std::size_t allocations = 0;
        std::int64_t usedArea = 0, shelfArea = 0;
    };

    // Drops every page.
    void reset(int pageWidth, int pageHeight);
    void addPage();
    void dropLastPage() { pages.pop_back(); }  // It has to be empty.

    // Searches the first `pageLimit` pages. The handle is empty when none of them has room.
    RenderHandle allocate(int width, int height, Rule rule, std::size_t pageLimit = SIZE_MAX);
    void release(RenderHandle handle);
    void releaseAll();

    const Allocation& at(RenderHandle handle) const { return allocations[handle.index]; }
    const HandleSlots& handles() const { return slots; }
    std::size_t pageCount() const { return pages.size(); }
    const Usage& usage(std::size_t page) const { return pages[page].usage; }

  private:
    struct Span {
        int begin, end;
    };
    struct Shelf {
        int y, height, count;
    };
    struct Page {
        std::vector<Shelf> shelves;  // from the top
        std::vector<Span> gaps;      // rows that belong to no shelf
        // The free columns of all shelves in one list, each shelf's moved right by its `origin`.
        std::vector<Span> free;
        Usage usage;
    };

    int origin(const Shelf& shelf) const { return shelf.y * (width + 1); }
    void empty(Page& page) const;
    Span* freeSpan(Page& page, const Shelf& shelf, int least) const;
    Shelf* openShelf(Page& page, std::vector<Span>::iterator gap, int shelfHeight) const;
    Shelf* bestShelf(Page& page, int w, int h) const;
    Shelf* lastShelf(Page& page, int w, int h) const;
    static void insertSpan(std::vector<Span>& list, Span span);

    int width = 0, height = 0;
    std::vector<Page> pages;
    HandleSlots slots;
    std::vector<Allocation> allocations;
};

}  // namespace vh::render
