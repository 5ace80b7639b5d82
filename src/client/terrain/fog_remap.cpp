/*
 * Runs the fog as a shader pass that reads a copy of the scene. draw brings the GL objects and the
 * cells up to date and then submits itself as the program for the quad. install copies the
 * viewport and binds the textures and the program; restore puts back what install saved, so it
 * must follow a successful install. The objects belong to one GL context and are rebuilt when
 * another one is current.
 */
#include "client/terrain/fog_remap.h"

#include "base/report.h"

namespace vh::client {
namespace {

// The texture coordinate passes through in world units, so the fragment shader can find the cells
// around a pixel. At 50, 20 it takes off half a cell and gets the piece that starts at cell 1, 0,
// and the pixel 2, 4 inside it.
constexpr std::string_view vertexShader = R"(
varying vec2 place;
void main() {
    gl_Position = ftransform();
    place = gl_MultiTexCoord0.xy;
}
)";

// A piece of edge lies between the middles of four cells. Its number has a bit for each of them that is
// fogged.
constexpr std::string_view fragmentShader = R"(
uniform sampler2D scene, cells, atlas, lut;
uniform vec4 view;      // the viewport's origin, and the size of a texel of the scene
uniform vec4 cellInfo;  // the size of the plane
varying vec2 place;

float cellAt(vec2 cell) { return texture2D(cells, (cell + 0.5) / cellInfo.xy).r * 255.0; }

bool covers(vec4 fogged, float band, vec2 inside) {
    float pattern = dot(fogged, vec4(1.0, 2.0, 4.0, 8.0));
    vec2 texel = 32.0 * vec2(pattern - 1.0, band) + inside + 0.5;
    bool inPiece = texture2D(atlas, texel / vec2(448.0, 256.0)).r > 0.5;
    return pattern > 14.5 || (pattern > 0.5 && inPiece);
}

void main() {
    vec2 first = floor((place - 16.0) / 32.0);
    vec2 inside = clamp(floor(place - 16.0 - 32.0 * first), 0.0, 31.0);
    vec4 known = vec4(cellAt(first), cellAt(first + vec2(1.0, 0.0)), cellAt(first + vec2(0.0, 1.0)),
                      cellAt(first + vec2(1.0, 1.0)));
    float variant = mod(first.x + first.y, 4.0);

    vec4 colour = texture2D(scene, (gl_FragCoord.xy - view.xy) * view.zw);
    // The sum is made whole first: in floats a few colours would land one level low.
    float level = floor((floor(dot(colour.rgb, vec3(255.0)) + 0.5) + 0.5) / 3.0);
    vec4 grey = texture2D(lut, vec2((level + 0.5) / 256.0, 0.5));
    if (covers(step(known, vec4(1.5)), variant, inside)) colour = grey;
    if (covers(step(known, vec4(0.5)), variant + 4.0, inside)) colour = vec4(0.0, 0.0, 0.0, 1.0);
    gl_FragColor = colour;
}
)";

}  // namespace

bool FogRemapGL::draw(std::span<const SDL_Vertex> quad, const FogPlane& plane, const terrain::FogArt& art) {
    if (!submit.nativeReady()) return false;
    if (objects.context != submit.gl().context) build(art);
    // An empty program means that the build failed in this context. The caller can then draw the
    // fog in another way.
    if (!objects.program || !uploadCells(plane)) return false;
    if (!placeholder) placeholder = gpu.create(1, 1);
    return placeholder && submit.draw(*this, placeholder.get(), quad);
}

void FogRemapGL::build(const terrain::FogArt& art) {
    const GlApi& gl = submit.gl();
    objects = {};
    // Noted before anything can fail, so a failed build is not repeated at each draw.
    objects.context = gl.context;
    std::string reason;
    GlObject program =
        linkProgram(gl, vertexShader, fragmentShader,
                    {{"scene", Scene}, {"cells", Cells}, {"atlas", Atlas}, {"lut", Table}}, reason);
    if (!program) {
        logLine("fog: retail fog program unavailable (%s)", reason.c_str());
        return;
    }
    objects.view = gl.GetUniformLocation(program.name(), "view");
    objects.cellInfo = gl.GetUniformLocation(program.name(), "cellInfo");
    // The shader has the sheet's size of 448 by 256 and the piece side of 32 written into it, so a
    // change to FogArt's measures must be made there too.
    objects.atlas = makeLayer({art.sheetWidth, art.sheetHeight}, GL_LUMINANCE, art.masks.data());
    objects.table = makeLayer({int(art.greyToPalette.size()), 1}, GL_RGBA, art.greyToPalette.data());
    // The program is stored last and only with both textures, so its presence vouches for all
    // three.
    if (objects.atlas.texture && objects.table.texture) objects.program = std::move(program);
}

bool FogRemapGL::uploadCells(const FogPlane& plane) {
    const PixelSize size{plane.width, plane.height};
    // Each cell is one byte, which the shader scales back to its number: 0 turns black, 1 grey,
    // and from 2 on the scene stays as it is. A new size needs a new texture, which takes the
    // cells along; otherwise they are sent only when the revision differs. A failed update returns
    // before the revision is noted, so the next draw tries again.
    if (objects.cells.size != size) objects.cells = makeLayer(size, GL_LUMINANCE, plane.cells.data());
    else if (objects.revision != plane.revision &&
             !updateGlTexture(submit.gl(), objects.cells.texture, {0, 0, size.w, size.h}, GL_LUMINANCE,
                              plane.cells.data()))
        return false;
    objects.revision = plane.revision;
    return bool(objects.cells.texture);
}

FogRemapGL::Layer FogRemapGL::makeLayer(PixelSize size, GLenum format, const void* pixels) {
    const bool coloured = format == GL_RGBA;
    GlObject texture =
        makeGlTexture(submit.gl(), size.w, size.h, coloured ? GL_RGBA8 : GL_LUMINANCE8, format, pixels);
    if (!texture) return {};
    // Counts one byte a pixel, or four with colour: the sheet takes 448 * 256 = 114688. The factor
    // comes first to make the product 64 bits wide.
    return {std::move(texture), BudgetShare(gpu.budget, (coloured ? 4ULL : 1ULL) * size.w * size.h), size};
}

bool FogRemapGL::install() {
    const GlApi& gl = submit.gl();
    // GL's own viewport, because it counts from the bottom in a window and from the top in a target.
    std::array<GLint, 4> port{};
    gl.GetIntegerv(GL_VIEWPORT, port.data());
    const auto [x, y, width, height] = port;
    if (width <= 0 || height <= 0) return false;
    Layer& scene = objects.scene;
    // The copy only grows, each side by itself: 800 by 600 followed by 600 by 900 gives 800 by
    // 900. Changing viewports thus do not cause a new texture each time.
    if (scene.size.w < width || scene.size.h < height)
        scene = makeLayer({std::max(scene.size.w, width), std::max(scene.size.h, height)}, GL_RGBA, nullptr);
    if (!scene.texture) return false;

    saved.program = gl.bound(GL_CURRENT_PROGRAM);
    int unit = Scene;
    // The layers must stand in the order of Unit, as the counter alone decides which sampler sees
    // which texture.
    for (const Layer* layer : {&scene, &objects.cells, &objects.atlas, &objects.table}) {
        saved.textures[unit] = exchangeUnitTexture(gl, unit, layer->texture.name());
        ++unit;
    }
    const GLenum activeUnit = gl.bound(GL_ACTIVE_TEXTURE);
    // The copy goes into the texture of the active unit, so the scene's unit is made active for it
    // and the former one afterwards.
    gl.ActiveTexture(GL_TEXTURE0 + Scene);
    gl.CopyTexSubImage2D(GL_TEXTURE_2D, 0, 0, 0, x, y, width, height);
    gl.ActiveTexture(activeUnit);

    gl.UseProgram(objects.program.name());
    // The copy starts at the texture's corner, hence the shader subtracts the viewport's origin.
    // The scale comes from the texture, which may be larger than the viewport: with x = 100 and a
    // width of 800, the pixel at 300.5 reads 200.5 / 800.
    gl.Uniform4f(objects.view, float(x), float(y), 1 / float(scene.size.w), 1 / float(scene.size.h));
    gl.Uniform4f(objects.cellInfo, float(objects.cells.size.w), float(objects.cells.size.h), 0, 0);
    ++installed;
    return true;
}

void FogRemapGL::restore() {
    submit.gl().UseProgram(saved.program);
    for (int unit = Scene; unit <= Table; ++unit)
        exchangeUnitTexture(submit.gl(), unit, saved.textures[unit]);
}

}  // namespace vh::client
