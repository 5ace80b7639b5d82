/*
 * Draws triangles through fixed-function vertex arrays while the renderer's own state waits on the
 * GL stacks. The constructor saves it and the destructor restores it, so objects must end in the
 * reverse order of their creation. Draws read from client memory or from an array buffer, and
 * `boundBuffer` tracks the binding so that the pointers are set anew when it changes.
 */
#include "client/gl/vertex_arrays.h"

#include <cstddef>
#include <cstdint>

namespace vh::client {

VertexArrays::VertexArrays(const GlApi& api, SDL_FPoint scale, SDL_FPoint offset)
    : gl(api),
      rendererBuffer(gl.bound(GL_ARRAY_BUFFER_BINDING)),
      boundBuffer(rendererBuffer),
      rendererMatrixMode(gl.bound(GL_MATRIX_MODE)) {
    // Drawing with a colour array leaves the current colour undefined, so it has to be saved even
    // if drawBlack() is not used.
    gl.PushAttrib(GL_CURRENT_BIT);
    gl.PushClientAttrib(GL_CLIENT_VERTEX_ARRAY_BIT);
    gl.MatrixMode(GL_MODELVIEW);
    gl.PushMatrix();
    // GL applies the last call first: with offset 5 and scale 2, position 10 becomes (10 + 5) * 2
    // = 30.
    gl.Scalef(scale.x, scale.y, 1);
    gl.Translatef(offset.x, offset.y, 0);
    gl.EnableClientState(GL_VERTEX_ARRAY);
    gl.EnableClientState(GL_COLOR_ARRAY);
    gl.EnableClientState(GL_TEXTURE_COORD_ARRAY);
}

VertexArrays::~VertexArrays() {
    // Must come before the matrix mode changes, as it pops the stack of the current mode.
    gl.PopMatrix();
    gl.MatrixMode(rendererMatrixMode);
    gl.PopClientAttrib();
    gl.BindBuffer(GL_ARRAY_BUFFER, rendererBuffer);
    gl.PopAttrib();
}

void VertexArrays::draw(std::span<const SDL_Vertex> triangles) {
    bind(0);
    pointAt(triangles.data());
    gl.DrawArrays(GL_TRIANGLES, 0, static_cast<GLsizei>(triangles.size()));
}

void VertexArrays::draw(GLuint buffer, std::span<const GLint> firsts, std::span<const GLsizei> counts) {
    if (buffer != boundBuffer) {
        bind(buffer);
        pointAt(nullptr);
    }
    if (firsts.size() == 1) gl.DrawArrays(GL_TRIANGLES, firsts[0], counts[0]);
    else gl.MultiDrawArrays(GL_TRIANGLES, firsts.data(), counts.data(), static_cast<GLsizei>(firsts.size()));
}

void VertexArrays::drawBlack(std::span<const SDL_FPoint> triangles) {
    bind(0);
    gl.DisableClientState(GL_COLOR_ARRAY);
    gl.DisableClientState(GL_TEXTURE_COORD_ARRAY);
    gl.Color4ub(0, 0, 0, 255);
    gl.VertexPointer(2, GL_FLOAT, sizeof(SDL_FPoint), triangles.data());
    gl.DrawArrays(GL_TRIANGLES, 0, static_cast<GLsizei>(triangles.size()));
}

void VertexArrays::bind(GLuint buffer) {
    if (buffer != boundBuffer) gl.BindBuffer(GL_ARRAY_BUFFER, buffer);
    boundBuffer = buffer;
}

// With a buffer bound, GL takes the pointers as offsets into it.
void VertexArrays::pointAt(const SDL_Vertex* vertices) const {
    const auto at = [&](std::size_t offset) {
        // The sum is made on integers because `vertices` is null for draws from a buffer, and the
        // result is then the bare offset.
        return reinterpret_cast<const void*>(reinterpret_cast<std::uintptr_t>(vertices) + offset);
    };
    gl.VertexPointer(2, GL_FLOAT, sizeof(SDL_Vertex), at(offsetof(SDL_Vertex, position)));
    gl.ColorPointer(4, GL_UNSIGNED_BYTE, sizeof(SDL_Vertex), at(offsetof(SDL_Vertex, color)));
    gl.TexCoordPointer(2, GL_FLOAT, sizeof(SDL_Vertex), at(offsetof(SDL_Vertex, tex_coord)));
}

}  // namespace vh::client
