#pragma once

#include "client/gl/native_pass.h"
#include "client/gl/sheet_layout.h"

#include <deque>

namespace vh::client {

// A picture of palette indices and the alpha of each of its pixels.
struct IndexedPicture {
    int width = 0, height = 0;
    ByteView indices;
    ByteView rgba;  // only the alpha is read
};

// Draws sheet pages that exist only as palette indices, at a sixteenth of the memory of baked ones. Its
// shader works out, for each fragment, exactly the texel that the baked page would hold there.
class PaletteIndexedGL {
  public:
    class Page final : public NativeProgram {
      public:
        Page(const PaletteIndexedGL& program, GlObject indexTexture, BudgetShare bytes)
            : owner(program), texture(std::move(indexTexture)), share(std::move(bytes)) {}

        bool install() override;
        void restore() override;
        PassMaterial material() const;

        // Stores a frame whose sheet begins at this pixel of the full page. Returns its number in the page's
        // table, or -1 when the table is full or the upload fails.
        std::int32_t addSheet(SDL_Point corner, const IndexedPicture& picture);

        bool bilinear = false;

      private:
        const PaletteIndexedGL& owner;
        GlObject texture;
        BudgetShare share;
        std::int32_t sheetCount = 0;
        PassMaterial replaced;
    };

    PaletteIndexedGL(Gpu& target, GeometrySubmit& submitter) : gpu(target), submit(submitter) {}
    PaletteIndexedGL(const PaletteIndexedGL&) = delete;

    // Whether the program can draw now. On a new context it loses its pages and is built again, with
    // `shadedColours`: 32 rows of 256 RGBA colours, the colour of each palette index at each degree of light.
    bool ready(ByteView shadedColours);

    // Returns null when the budget or the driver refuses. Pages do not move.
    Page* createPage();
    Page& page(std::size_t index) { return pages[index]; }
    std::size_t pageCount() const { return pages.size(); }
    void dropPages() { pages.clear(); }

  private:
    bool build(ByteView shadedColours, std::string& reason);

    Gpu& gpu;
    GeometrySubmit& submit;
    SDL_GLContext context = nullptr;
    bool built = false;
    GlObject nearestProgram, bilinearProgram, identity, lut;
    BudgetShare tablesShare;
    std::deque<Page> pages;
};

}  // namespace vh::client
