#pragma once

#include "client/gl/gl_api.h"

#include <span>

namespace vh::client {

// Borrows the renderer's vertex arrays and its model-view matrix for draws of our own, and gives them back
// when it dies. Positions are moved by `offset` and then multiplied by `scale`. The renderer's projection
// stays, so nothing has to be flipped in a render target.
class VertexArrays {
  public:
    VertexArrays(const GlApi& gl, SDL_FPoint scale, SDL_FPoint offset = {});
    VertexArrays(const VertexArrays&) = delete;
    ~VertexArrays();

    void draw(std::span<const SDL_Vertex> triangles);
    // Draws the ranges of an array buffer that holds SDL_Vertex records.
    void draw(GLuint buffer, std::span<const GLint> firsts, std::span<const GLsizei> counts);
    // After this the object is good for nothing but more of the same.
    void drawBlack(std::span<const SDL_FPoint> triangles);

  private:
    void bind(GLuint buffer);
    void pointAt(const SDL_Vertex* vertices) const;

    const GlApi& gl;
    GLuint rendererBuffer, boundBuffer;
    GLenum rendererMatrixMode;
};

}  // namespace vh::client
