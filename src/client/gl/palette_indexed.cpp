/*
 * Builds the GL programs that draw sheet pages from palette indices, and fills the pages they
 * read. ready() comes first, as it ties everything to the current context and createPage() refuses
 * until a build has succeeded. addSheet() then stores a frame with a table entry, whose number
 * travels to the shader inside the texture coordinates. The vertex shader splits it off again, and
 * resolve() follows it to the entry, the frame and at last the colour table. Both programs share
 * resolve(): one looks up a single page pixel for a fragment, the other four.
 */
#include "client/gl/palette_indexed.h"

#include "base/report.h"

namespace vh::client {
namespace {

// The shader has this number as a literal 32.0. It reads rows 5 to 24 only, since the 20 cells of
// a sheet map to 5 + 4 * row + column.
constexpr int shadeRows = 32;
constexpr std::size_t indexPageBytes = 4 * sheets::indexSide * sheets::indexSide;

// The tag is an even number added to each coordinate, so 6.25 splits into sheet part 3 and
// coordinate 0.25. All vertices of a triangle must carry the same tag, or interpolation would
// blend sheet numbers.
constexpr std::string_view indexedVertexShader = R"(varying vec4 v_color;
varying vec2 v_texCoord;
varying vec2 v_sheet;

void main()
{
    gl_Position = gl_ModelViewProjectionMatrix * gl_Vertex;
    v_color = gl_Color;
    vec2 coord = vec2(gl_MultiTexCoord0);
    vec2 sheet = floor(coord * 0.5);
    v_texCoord = coord - 2.0 * sheet;
    v_sheet = sheet;
})";

// The numbers are those of sheet_layout.h. A texel of a frame holds its palette index in red, its alpha, and
// the number of its sheet plus one in green and blue. A word of the table lies in red and alpha.
constexpr std::string_view resolve = R"(varying vec4 v_color;
varying vec2 v_texCoord;
varying vec2 v_sheet;
uniform sampler2D indexPage;
uniform sampler2D identity;
uniform sampler2D lut;

const vec2 grid = vec2(4.0, 5.0);

float byteOf(float channel) { return floor(channel * 255.0 + 0.5); }
vec4 texel(vec2 at) { return texture2D(indexPage, (at + 0.5) / 512.0); }

float word(vec2 at)
{
    vec4 t = texel(at);
    return byteOf(t.r) + 256.0 * byteOf(t.a);
}

// The corner and the size of a sheet's frame on the index page.
vec4 entryOf(float sheet)
{
    float row = floor((sheet + 0.5) / 128.0);
    vec2 at = vec2(4.0 * (sheet - 128.0 * row), 410.0 + row);
    return vec4(word(at), word(at + vec2(1.0, 0.0)), word(at + vec2(2.0, 0.0)), word(at + vec2(3.0, 0.0)));
}

vec4 resolve(vec2 pixel)
{
    vec4 entry = entryOf(floor(v_sheet.x + 0.5) + 4096.0 * floor(v_sheet.y + 0.5));
    vec2 inside = pixel - grid * entry.xy;
    if (any(lessThan(inside, vec2(0.0))) || any(greaterThanEqual(inside, grid * entry.zw))) {
        vec4 neighbour = texel(floor((pixel + 0.5) / grid));
        float owner = byteOf(neighbour.g) + 256.0 * byteOf(neighbour.b);
        if (owner < 0.5) return vec4(0.0);
        entry = entryOf(owner - 1.0);
        inside = pixel - grid * entry.xy;
    }
    vec2 cell = clamp(floor((inside + 0.5) / entry.zw), vec2(0.0), grid - 1.0);
    vec4 source = texel(entry.xy + clamp(inside - cell * entry.zw, vec2(0.0), entry.zw - 1.0));
    float shade = 5.0 + 4.0 * cell.y + cell.x;
    return vec4(texture2D(lut, vec2((byteOf(source.r) + 0.5) / 256.0, (shade + 0.5) / 32.0)).rgb, source.a);
}
)";

// Reading a texture whose texels hold their own number makes GL itself choose the column and the row, with
// all its rounding.
constexpr std::string_view nearestMain = R"(
float pixelAt(float coord)
{
    vec4 t = texture2D(identity, vec2(coord, 0.5));
    return byteOf(t.r) + 256.0 * byteOf(t.g);
}

void main()
{
    gl_FragColor = resolve(vec2(pixelAt(v_texCoord.x), pixelAt(v_texCoord.y))) * v_color;
})";

// Palette indices cannot be blended, so each of the four neighbours is resolved to a colour first.
// Coordinate 0.25 gives 511.5, which mixes pixels 511 and 512 half and half; at coordinate 0 the
// clamps make both neighbours pixel 0.
constexpr std::string_view bilinearMain = R"(
void main()
{
    vec2 at = v_texCoord * 2048.0 - 0.5;
    vec2 whole = floor(at);
    vec2 part = floor((at - whole) * 256.0) / 256.0;
    vec2 low = clamp(whole, 0.0, 2047.0);
    vec2 high = clamp(whole + 1.0, 0.0, 2047.0);
    vec4 above = mix(resolve(low), resolve(vec2(high.x, low.y)), part.x);
    vec4 below = mix(resolve(vec2(low.x, high.y)), resolve(high), part.x);
    gl_FragColor = mix(above, below, part.y) * v_color;
})";

std::uint8_t lowByte(int word) { return static_cast<std::uint8_t>(word); }
std::uint8_t highByte(int word) { return static_cast<std::uint8_t>(word >> 8); }

Bytes identityTexels() {
    Bytes texels;
    for (int i = 0; i < sheets::pageSide; ++i) texels.insert(texels.end(), {lowByte(i), highByte(i), 0, 255});
    return texels;
}

}  // namespace

// A failed build is remembered too, so it is logged once and not tried again until the context
// changes. A new context also invalidates every Page pointer handed out before.
bool PaletteIndexedGL::ready(ByteView shadedColours) {
    if (!submit.nativeReady()) return false;
    if (context != submit.gl().context) {
        context = submit.gl().context;
        pages.clear();
        tablesShare = {};
        std::string reason;
        built = build(shadedColours, reason);
        if (!built) logLine("palette: indexed program unavailable (%s)", reason.c_str());
    }
    return built;
}

bool PaletteIndexedGL::build(ByteView shadedColours, std::string& reason) {
    const GlApi& gl = submit.gl();
    const auto link = [&](std::string_view main) {
        // These units must agree with the order of the textures in Page::material(), whose first
        // entry belongs to unit 1.
        return linkProgram(gl, indexedVertexShader, std::string(resolve).append(main),
                           {{"indexPage", 1}, {"identity", 2}, {"lut", 3}}, reason);
    };
    nearestProgram = link(nearestMain);
    bilinearProgram = link(bilinearMain);
    if (!nearestProgram || !bilinearProgram) return false;

    const Bytes numbers = identityTexels();
    identity = makeGlTexture(gl, sheets::pageSide, 1, GL_RGBA8, GL_RGBA, numbers.data());
    lut = makeGlTexture(gl, 256, shadeRows, GL_RGBA8, GL_RGBA, shadedColours.data());
    if (!identity || !lut) {
        identity = {};
        lut = {};
        reason = "identity/LUT texture";
        return false;
    }
    tablesShare = BudgetShare(gpu.budget, numbers.size() + shadedColours.size());
    return true;
}

PaletteIndexedGL::Page* PaletteIndexedGL::createPage() {
    if (!built || !gpu.budget.admits(indexPageBytes)) return nullptr;
    // The page starts as zeros because an owner of 0 means that no sheet covers a texel, which
    // resolve() turns into transparent black.
    GlObject texture = makeGlTexture(submit.gl(), sheets::indexSide, sheets::indexSide, GL_RGBA8, GL_RGBA,
                                     Bytes(indexPageBytes).data());
    if (!texture) {
        gpu.budget.noteFail();
        return nullptr;
    }
    return &pages.emplace_back(*this, std::move(texture), BudgetShare(gpu.budget, indexPageBytes));
}

// The corner must be a multiple of 4 across and 5 down, because the shader multiplies the stored
// position by the grid to get it back. The frame must also end above `tableRow`, where the table
// begins.
std::int32_t PaletteIndexedGL::Page::addSheet(SDL_Point corner, const IndexedPicture& picture) {
    if (sheetCount == sheets::sheetsPerPage) return -1;
    const SDL_Rect frame{corner.x / sheets::columnCount, corner.y / sheets::rowCount, picture.width,
                         picture.height};
    // Matches entryOf() in the shader: sheet 130 has its four texels from column 520 % 512 = 8 in
    // row 410 + 1 = 411.
    const SDL_Rect tableEntry{4 * sheetCount % sheets::indexSide,
                              sheets::tableRow + 4 * sheetCount / sheets::indexSide, 4, 1};

    Bytes entry, texels;
    for (const int word : {frame.x, frame.y, frame.w, frame.h})
        entry.insert(entry.end(), {lowByte(word), 0, 0, highByte(word)});
    // One more than the number, so that 0 stays free for texels without an owner. The mark lets a
    // pixel just outside the tagged frame find the sheet that covers it.
    const int mark = sheetCount + 1;
    for (std::size_t i = 0; i < picture.indices.size(); ++i)
        texels.insert(texels.end(),
                      {picture.indices[i], lowByte(mark), highByte(mark), picture.rgba[4 * i + 3]});

    const GlApi& gl = owner.submit.gl();
    const bool stored = updateGlTexture(gl, texture, tableEntry, GL_RGBA, entry.data()) &&
                        updateGlTexture(gl, texture, frame, GL_RGBA, texels.data());
    // The count grows only after both uploads, so the next sheet reuses the slot of a failed one.
    return stored ? sheetCount++ : -1;
}

PassMaterial PaletteIndexedGL::Page::material() const {
    const GlObject& program = bilinear ? owner.bilinearProgram : owner.nearestProgram;
    return {program.name(), {texture.name(), owner.identity.name(), owner.lut.name(), 0}};
}

bool PaletteIndexedGL::Page::install() {
    const GlApi& gl = owner.submit.gl();
    const PassMaterial own = material();
    // Kept for restore(); a second install() before that would save the page's own bindings
    // instead.
    replaced.program = gl.bound(GL_CURRENT_PROGRAM);
    for (int i = 0; i < 3; ++i) replaced.textures[i] = exchangeUnitTexture(gl, i + 1, own.textures[i]);
    gl.UseProgram(own.program);
    return true;
}

void PaletteIndexedGL::Page::restore() {
    const GlApi& gl = owner.submit.gl();
    gl.UseProgram(replaced.program);
    for (int i = 0; i < 3; ++i) exchangeUnitTexture(gl, i + 1, replaced.textures[i]);
}

}  // namespace vh::client
