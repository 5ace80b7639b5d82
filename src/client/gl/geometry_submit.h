#pragma once

#include "client/gl/gl_objects.h"
#include "ui/gfx/gpu.h"

#include <cstdint>
#include <span>
#include <vector>

namespace vh::client {

// A shader program of our own, with the textures it reads.
class NativeProgram {
  public:
    // Binds them and remembers what was bound. After false nothing may be drawn, and `restore` is not called.
    virtual bool install() = 0;
    virtual void restore() = 0;

  protected:
    ~NativeProgram() = default;
};

struct SubmitOptions {
    bool preferNative = true;
    // Names the contents of the list. One that comes twice in a row under the same key other than 0 is kept
    // in a GL buffer.
    std::uint64_t key = 0;
    SDL_FPoint offset{};
};

// Draws triangle lists. The renderer copies and converts every vertex it is given, so when it runs on OpenGL,
// long lists go to GL directly. That is allowed only right after the renderer has been primed, which makes it
// set up its own state for the same texture, and everything is put back before it draws again.
class GeometrySubmit {
  public:
    // Shorter lists do not pay for the flush and the saving of state.
    static constexpr std::size_t nativeThreshold = 512;

    explicit GeometrySubmit(Gpu& target) : gpu(target) {}

    // Whether GL calls of our own can draw now, with this texture or, for null, without any.
    bool nativeReady(SDL_Texture* texture = nullptr);
    // Makes the renderer draw all that it has queued and leave its program, texture and blending bound.
    bool prime(SDL_Texture* texture);

    // All three return whether the triangles were drawn.
    bool draw(SDL_Texture* texture, std::span<const SDL_Vertex> triangles, const SubmitOptions& options = {});
    // There is no way through the renderer here: after false the caller draws something else.
    bool draw(NativeProgram& program, SDL_Texture* texture, std::span<const SDL_Vertex> triangles,
              const SubmitOptions& options = {});
    bool drawBlack(std::span<const SDL_FPoint> triangles);

    // Drops the kept buffer.
    void clear();

    // Both are as the last `nativeReady` found them.
    const GlApi& gl() const { return api; }
    SDL_FPoint scale() const { return renderScale; }

    std::uint64_t nativeDraws() const { return drawnNatively; }
    std::uint64_t uploads() const { return uploaded; }

  private:
    bool drawNatively(NativeProgram* program, SDL_Texture* texture, std::span<const SDL_Vertex> triangles,
                      const SubmitOptions& options);
    GLuint keptBuffer(std::span<const SDL_Vertex> triangles, std::uint64_t key);

    Gpu& gpu;
    GlApi api;
    SDL_FPoint renderScale{1, 1};
    std::vector<SDL_Vertex> moved;
    GlObject buffer;
    BudgetShare bufferShare;
    std::uint64_t lastKey = 0;
    std::uint64_t drawnNatively = 0, uploaded = 0;
};

// Draws triangles through the renderer. An empty list is no failure.
bool renderTriangles(Gpu& gpu, SDL_Texture* texture, std::span<const SDL_Vertex> triangles);
bool renderTriangles(Gpu& gpu, std::span<const SDL_FPoint> triangles, SDL_Color colour);

}  // namespace vh::client
