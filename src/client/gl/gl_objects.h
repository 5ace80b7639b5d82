#pragma once

#include "client/gl/gl_api.h"

#include <cstddef>
#include <initializer_list>
#include <string>
#include <string_view>
#include <utility>

// Textures, buffers and programs that the renderer does not know. Every function here leaves the bindings as
// it found them, because the renderer remembers them and does not ask again. None of them counts memory: the
// owner keeps a BudgetShare.
namespace vh::client {

// Owns the name of a GL object. It deletes the object only while the context that made it is current;
// otherwise the object has gone with its context, or will.
class GlObject {
  public:
    enum class Kind { Texture, Buffer, Program };

    GlObject() = default;
    GlObject(const GlApi& gl, Kind kind, GLuint name);
    GlObject(GlObject&& other) noexcept { std::swap(held, other.held); }
    GlObject& operator=(GlObject other) noexcept {
        std::swap(held, other.held);
        return *this;
    }
    ~GlObject();

    GLuint name() const { return held.name; }
    explicit operator bool() const { return held.name != 0; }

  private:
    struct Held {
        GLuint name = 0;
        SDL_GLContext context = nullptr;
        PFNGLDELETEBUFFERSPROC deleteMany = nullptr;
        PFNGLDELETEPROGRAMPROC deleteOne = nullptr;
    } held;
};

struct GlSampler {
    const char* name;
    int unit;
};

// Compiles and links a program and points its samplers at their units. On failure the result is empty and
// `reason` begins with "compile: " or "link: ", followed by the driver's log.
GlObject linkProgram(const GlApi& gl, std::string_view vertexText, std::string_view fragmentText,
                     std::initializer_list<GlSampler> samplers, std::string& reason);

// A texture with nearest sampling, clamped at its edges, from unsigned bytes without gaps between the rows.
// `pixels` may be null. The result is empty when the driver refuses.
GlObject makeGlTexture(const GlApi& gl, int width, int height, GLint internalFormat, GLenum format,
                       const void* pixels);
bool updateGlTexture(const GlApi& gl, const GlObject& texture, SDL_Rect part, GLenum format,
                     const void* pixels);

// An array buffer of this size. `contents` may be null. The result is empty when the driver refuses.
GlObject makeGlBuffer(const GlApi& gl, std::size_t bytes, const void* contents, GLenum usage);
bool updateGlBuffer(const GlApi& gl, const GlObject& buffer, std::size_t offset, std::size_t bytes,
                    const void* contents);

// Binds a 2D texture to a unit, counted from 0, and returns the one that was bound there.
GLuint exchangeUnitTexture(const GlApi& gl, int unit, GLuint texture);

}  // namespace vh::client
