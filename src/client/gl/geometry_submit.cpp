#include "client/gl/geometry_submit.h"

#include "client/gl/large_faces.h"
#include "client/gl/vertex_arrays.h"

#include <string_view>

namespace vh::client {
namespace {

constexpr std::size_t largestKeptBuffer = 64 << 20;

// At other scales GL and the renderer would round positions differently.
bool isExact(float scale) { return scale == 1 || scale == 2 || scale == 4; }

// The renderer may pad a texture or keep it as a rectangle texture, and then scales its coordinates.
bool hasPlainCoordinates(SDL_Texture* texture) {
    float width = 0, height = 0;
    if (SDL_GL_BindTexture(texture, &width, &height) != 0) return false;
    SDL_GL_UnbindTexture(texture);
    return width == 1 && height == 1;
}

}  // namespace

bool GeometrySubmit::nativeReady(SDL_Texture* texture) {
    if (std::string_view(gpu.driverName()) != "opengl") return false;
    SDL_RenderGetScale(gpu.renderer(), &renderScale.x, &renderScale.y);
    if (!isExact(renderScale.x) || !isExact(renderScale.y)) return false;
    if (api.context != SDL_GL_GetCurrentContext()) clear();
    return api.followCurrentContext() && (!texture || hasPlainCoordinates(texture));
}

bool GeometrySubmit::prime(SDL_Texture* texture) {
    constexpr SDL_Vertex origin{{0, 0}, pureWhite, {0, 0}};
    constexpr SDL_Vertex coversNothing[] = {origin, origin, origin};
    // The first flush is for what was queued before: SDL 2.26 joins draws of the same kind, and loses a
    // single rectangle that it joins with a triangle of no area.
    return SDL_RenderFlush(gpu.renderer()) == 0 && renderTriangles(gpu, texture, coversNothing) &&
           SDL_RenderFlush(gpu.renderer()) == 0;
}

bool GeometrySubmit::draw(SDL_Texture* texture, std::span<const SDL_Vertex> triangles,
                          const SubmitOptions& options) {
    if (options.preferNative && triangles.size() >= nativeThreshold && nativeReady(texture))
        return drawNatively(nullptr, texture, triangles, options);
    if (options.offset.x == 0 && options.offset.y == 0) return renderTriangles(gpu, texture, triangles);

    moved.assign(triangles.begin(), triangles.end());
    for (SDL_Vertex& vertex : moved)
        vertex.position = {vertex.position.x + options.offset.x, vertex.position.y + options.offset.y};
    return renderTriangles(gpu, texture, moved);
}

bool GeometrySubmit::draw(NativeProgram& program, SDL_Texture* texture, std::span<const SDL_Vertex> triangles,
                          const SubmitOptions& options) {
    return triangles.empty() || (nativeReady(texture) && drawNatively(&program, texture, triangles, options));
}

bool GeometrySubmit::drawBlack(std::span<const SDL_FPoint> triangles) {
    if (triangles.empty() || !nativeReady()) return renderTriangles(gpu, triangles, {0, 0, 0, 255});
    if (!prime(nullptr)) return false;
    VertexArrays(api, renderScale).drawBlack(triangles);
    ++drawnNatively;
    return true;
}

void GeometrySubmit::clear() {
    buffer = {};
    bufferShare = {};
    lastKey = 0;
}

bool GeometrySubmit::drawNatively(NativeProgram* program, SDL_Texture* texture,
                                  std::span<const SDL_Vertex> triangles, const SubmitOptions& options) {
    if (!prime(texture)) return false;
    const GLuint kept = keptBuffer(triangles, options.key);
    VertexArrays arrays(api, renderScale, options.offset);
    if (program && !program->install()) return false;

    const GLint first = 0;
    const auto count = static_cast<GLsizei>(triangles.size());
    if (kept != 0) arrays.draw(kept, {&first, 1}, {&count, 1});
    else arrays.draw(triangles);

    if (program) program->restore();
    ++drawnNatively;
    return true;
}

GLuint GeometrySubmit::keptBuffer(std::span<const SDL_Vertex> triangles, std::uint64_t key) {
    const std::size_t bytes = triangles.size_bytes();
    const bool repeated = key != 0 && key == lastKey;
    if (!repeated || bufferShare.bytes() != bytes) clear();
    lastKey = key;
    if (buffer || !repeated || bytes > largestKeptBuffer || !gpu.budget.admits(bytes)) return buffer.name();

    buffer = makeGlBuffer(api, bytes, triangles.data(), GL_STATIC_DRAW);
    if (buffer) {
        bufferShare = BudgetShare(gpu.budget, bytes);
        ++uploaded;
    } else {
        gpu.budget.noteFail();
    }
    return buffer.name();
}

bool renderTriangles(Gpu& gpu, SDL_Texture* texture, std::span<const SDL_Vertex> triangles) {
    std::vector<SDL_Vertex> pieces;
    if (texture && !gpu.accelerated()) triangles = withoutLargeFaces(gpu, texture, triangles, pieces);
    return triangles.empty() || SDL_RenderGeometry(gpu.renderer(), texture, triangles.data(),
                                                   static_cast<int>(triangles.size()), nullptr, 0) == 0;
}

bool renderTriangles(Gpu& gpu, std::span<const SDL_FPoint> triangles, SDL_Color colour) {
    return triangles.empty() ||
           SDL_RenderGeometryRaw(gpu.renderer(), nullptr, &triangles[0].x, sizeof(SDL_FPoint), &colour, 0,
                                 nullptr, 0, static_cast<int>(triangles.size()), nullptr, 0, 0) == 0;
}

}  // namespace vh::client
