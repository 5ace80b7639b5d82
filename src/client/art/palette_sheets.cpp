/*
 * Gives model texture frames a grid of copies, one cell per shade, packed onto shared pages so
 * that a face picks its shade by texture coordinates alone. The mode has to be chosen before a
 * mesh is prepared, because pages, sheets and uploads all follow it, and drawing comes last. In
 * indexed mode the list of pages here runs parallel to that of the program, and a texture pointer
 * leads from one to the other. Dropping the sheets advances the generation, which tells holders of
 * older geometry that its pointers and coordinates are void.
 */
#include "client/art/palette_sheets.h"

#include "base/report.h"
#include "client/art/piece_walk.h"

#include <algorithm>
#include <cstring>

namespace vh::client {
namespace {

constexpr std::size_t mostPages = 16;

Bytes shadedColoursOf(const GamePalette& palette, const ShadeTable& shades) {
    Bytes colours;
    for (const std::uint8_t index : shades.rows) {
        const SDL_Color colour = palette.color(index);
        colours.insert(colours.end(), {colour.r, colour.g, colour.b, 255});
    }
    // Fixes the size whatever the number of rows read, so missing rows become zeros and surplus
    // ones are cut.
    colours.resize(4 * ShadeTable::sheetBytes);
    return colours;
}

std::size_t largestArea(const ModelTexture* texture) {
    std::size_t largest = 0;
    for (const ModelTextureFrame& frame : texture->frames) largest = std::max(largest, frame.indices.size());
    return largest;
}

}  // namespace

// The initialisers lean on the order of the members: `textures` is bound before its shades are
// read, and `gpu` and `submit` before the program takes them.
PaletteSheets::PaletteSheets(Gpu& target, GeometrySubmit& submitter, const GamePalette& palette,
                             ModelTextures& modelTextures)
    : gpu(target),
      submit(submitter),
      textures(modelTextures),
      shadedColours(shadedColoursOf(palette, textures.shades())),
      program(gpu, submit) {}

void PaletteSheets::updatePaletteMode(SDL_ScaleMode filter) {
    const bool indexed = !forceBaked && filter == SDL_ScaleModeNearest && program.ready(shadedColours);
    const PaletteMode wanted = indexed ? PaletteMode::Indexed : PaletteMode::Baked;
    // Pages are made in pairs in indexed mode, so unequal counts mean that the program no longer
    // holds what the sheets refer to.
    const bool pagesLost = indexed && program.pageCount() != pages.size();
    if (currentMode != PaletteMode::None && (wanted != currentMode || filter != scaleMode || pagesLost))
        release();
    currentMode = wanted;
    scaleMode = filter;
}

// Frames point into the pages without owning them, so their sheets are reset together with the
// pages. Clearing `sheetsTried` and `prepared` lets the next preparation start afresh, including
// textures that had failed.
void PaletteSheets::release() {
    for (ModelTexture& texture : textures.all()) {
        texture.sheetsTried = false;
        for (ModelTextureFrame& frame : texture.frames) frame.sheet = {};
    }
    pages.clear();
    program.dropPages();
    prepared.clear();
    ++drops;
}

// A mesh is entered by address before its sheets are made, so a failure is not repeated on each
// call but only after a release.
void PaletteSheets::preparePaletteTextures(const Mesh& mesh) {
    const auto place = std::ranges::lower_bound(prepared, &mesh);
    if (place != prepared.end() && *place == &mesh) return;
    prepared.insert(place, &mesh);

    std::vector<ModelTexture*> lacking;
    for (const MeshFace& face : mesh.faces)
        for (const ModelTexture* used : {face.texture, face.texture ? face.texture->still : nullptr}) {
            if (!used || used->sheetsTried) continue;
            // The face gives only a const pointer, so the texture is looked up by name to change
            // it. Marking it here keeps it from being listed again for another face.
            lacking.push_back(textures.find(used->name));
            lacking.back()->sheetsTried = true;
        }
    // Large sheets first leave the fewest holes.
    std::ranges::stable_sort(lacking, std::greater(), largestArea);
    for (ModelTexture* texture : lacking)
        for (ModelTextureFrame& frame : texture->frames) addSheet(frame);
}

void PaletteSheets::addSheet(ModelTextureFrame& frame) {
    const int width = sheets::columnCount * frame.width, height = sheets::rowCount * frame.height;
    if (frame.indices.empty() || std::max(width, height) > sheets::pageSide) return;
    const auto room = roomFor(width, height);
    if (!room) return;
    // Taken only after `roomFor`, which may add a page and so move the whole vector.
    Page& page = pages[room->page];
    // A copy, because the list it comes from is changed below.
    const SDL_Rect free = page.free[room->rect];

    std::int32_t sheet = -1;
    if (currentMode == PaletteMode::Indexed) {
        sheet = program.page(room->page)
                    .addSheet({free.x, free.y}, {frame.width, frame.height, frame.indices, frame.pixels});
        if (sheet < 0) return;
    } else if (!bake(page, {free.x, free.y, width, height}, frame)) {
        return;
    }
    constexpr float sheetSide = sheets::pageSide;
    frame.sheet = {
        page.texture.get(),
        {free.x / sheetSide, free.y / sheetSide, frame.width / sheetSide, frame.height / sheetSide},
        sheet};

    // Space is claimed only once the pixels are in place, so a failed sheet costs none. The rest
    // is cut in two: a block of 60 by 30 in a free 100 by 80 leaves 40 by 30 to its right and 100
    // by 50 below.
    page.free.erase(page.free.begin() + static_cast<std::ptrdiff_t>(room->rect));
    if (free.w > width) page.free.push_back({free.x + width, free.y, free.w - width, height});
    if (free.h > height) page.free.push_back({free.x, free.y + height, free.w, free.h - height});
}

std::optional<PaletteSheets::Room> PaletteSheets::roomFor(int width, int height) {
    std::optional<Room> best;
    int bestArea = 0;
    for (std::size_t page = 0; page < pages.size(); ++page)
        for (std::size_t i = 0; i < pages[page].free.size(); ++i) {
            const SDL_Rect free = pages[page].free[i];
            // The smallest rectangle that fits wins, and the first one among equals.
            if (free.w < width || free.h < height || (best && free.w * free.h >= bestArea)) continue;
            best = Room{page, i};
            bestArea = free.w * free.h;
        }
    if (!best && addPage()) best = Room{pages.size() - 1, 0};
    return best;
}

bool PaletteSheets::addPage() {
    const bool indexed = currentMode == PaletteMode::Indexed;
    const int side = indexed ? 1 : sheets::pageSide;
    const std::size_t bytes = 4 * static_cast<std::size_t>(side) * side;
    if (pages.size() == mostPages || !gpu.budget.admits(bytes)) return false;
    Texture texture = gpu.create(side, side);
    if (!texture) gpu.budget.noteFail();
    // Creating the program's page is the last step that can fail, which keeps both lists equally
    // long.
    if (!texture || (indexed && !program.createPage())) return false;

    // A face may graze the texel beside its sheet, which must then be clear in both modes.
    texture.upload(Bytes(bytes, indexed ? 255 : 0));
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(texture.get(), scaleMode);
    pages.push_back({std::move(texture), {{0, 0, sheets::pageSide, sheets::pageSide}}});
    return true;
}

bool PaletteSheets::bake(const Page& page, SDL_Rect block, const ModelTextureFrame& frame) const {
    Bytes pixels(4 * static_cast<std::size_t>(block.w) * block.h);
    std::uint8_t* pixel = pixels.data();
    for (int y = 0; y < block.h; ++y)
        for (int column = 0; column < sheets::columnCount; ++column) {
            // The inverse of the cell choice in `shadedSurface`. With frames 32 high, y = 70 lies
            // in cell row 2 and reads source row 6.
            const int shade = darkestShade + y / frame.height * sheets::columnCount + column;
            const auto rowStart = static_cast<std::size_t>(y % frame.height) * frame.width;
            for (std::size_t source = rowStart; source < rowStart + frame.width; ++source, pixel += 4) {
                // Only the colour comes from the table; the alpha is the frame's own, so holes
                // stay holes in each shade.
                std::memcpy(pixel, &shadedColours[4 * (256 * shade + frame.indices[source])], 3);
                pixel[3] = frame.pixels[4 * source + 3];
            }
        }
    return SDL_UpdateTexture(page.texture.get(), &block, pixels.data(), 4 * block.w) == 0;
}

PaletteIndexedGL::Page* PaletteSheets::paletteProgram(SDL_Texture* texture) {
    for (std::size_t i = 0; i < program.pageCount(); ++i)
        if (pages[i].texture.get() == texture) return &program.page(i);
    return nullptr;
}

bool PaletteSheets::drawModelRun(SDL_Texture* texture, std::span<const SDL_Vertex> triangles) {
    PaletteIndexedGL::Page* page = paletteProgram(texture);
    if (!page) return submit.draw(texture, triangles);
    if (submit.draw(*page, texture, triangles)) {
        ++counts.indexedDraws;
        return true;
    }
    ++counts.failedDraws;
    // The flag takes effect at the next `updatePaletteMode`, which then drops the indexed pages.
    // The run that failed is not drawn again here.
    if (!std::exchange(forceBaked, true)) logLine("palette: indexed draw failed; using baked pages");
    return false;
}

}  // namespace vh::client
