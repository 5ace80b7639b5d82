#pragma once

#include "client/gl/geometry_submit.h"
#include "client/gl/state_snapshot.h"
#include "client/gl/vertex_arrays.h"

#include <array>
#include <optional>
#include <string>

namespace vh::client {

// What one draw of a native pass reads. Texture unit 0 is the renderer's, 1 to 3 belong to the indexed
// program and 4 to the plain one.
struct PassMaterial {
    GLuint program = 0;                // 0: this material cannot be drawn in a pass
    std::array<GLuint, 4> textures{};  // of units 1 to 4; 0 leaves a unit as it is
    bool premultiplied = false;

    explicit operator bool() const { return program != 0; }
};

// The blend mode of textures whose colours are already multiplied by their alpha.
SDL_BlendMode premultipliedBlendMode();

// A run of GL draws of our own that share one priming of the renderer and one saving of its state. Programs,
// textures and blending are switched only when they differ. Nothing may be asked of the renderer meanwhile.
class NativePassGL {
  public:
    struct Counts {
        std::uint64_t passes = 0, refusals = 0, checks = 0, mismatches = 0;
    };

    explicit NativePassGL(GeometrySubmit& submitter) : submit(submitter) {}

    // Whether passes can run now. Builds the plain program once for each context.
    bool ready();
    // The material that draws a texture just as the renderer would, or for null the colours of the vertices.
    // It is empty for a texture that is tinted, faded or blended in an unusual way. Not to be called inside a
    // pass.
    PassMaterial plainMaterial(SDL_Texture* texture);

    // `texture` is the one that the renderer is primed with, and `material` must be its own. For null, the
    // renderer must be set to ordinary blending. Finding it in a state that we do not understand turns passes
    // off for this context.
    bool begin(SDL_Texture* texture, const PassMaterial& material);
    VertexArrays& use(const PassMaterial& material);
    void end();

    // Compares all GL state before and after each pass. It is slow and meant for hunting faults.
    bool checking = false;
    const std::string& lastMismatch() const { return mismatch; }
    const Counts& counts() const { return counted; }

  private:
    const char* whatIsUnexpected(bool premultiplied) const;
    void switchTo(const PassMaterial& wanted);
    void check();

    GeometrySubmit& submit;
    SDL_GLContext context = nullptr;
    GlObject plainProgram;  // empty while passes are off
    GlObject white;         // a single texel
    std::optional<VertexArrays> arrays;
    PassMaterial renderers, current;
    GLenum renderersUnit = GL_TEXTURE0;
    GLStateSnapshot before;
    std::string mismatch;
    Counts counted;
};

}  // namespace vh::client
