#include "client/gl/gl_objects.h"

#include <array>

namespace vh::client {
namespace {

constexpr GLenum uploadUnit = GL_TEXTURE1;

// Binds a texture for an upload of tightly packed rows. The renderer leaves its last row length set.
class UploadScope {
  public:
    UploadScope(const GlApi& api, GLuint texture) : gl(api) {
        gl.takeError();
        gl.ActiveTexture(uploadUnit);
        previous = gl.bound(GL_TEXTURE_BINDING_2D);
        if (unpackBuffer != 0) gl.BindBuffer(GL_PIXEL_UNPACK_BUFFER, 0);
        gl.PixelStorei(GL_UNPACK_ALIGNMENT, 1);
        gl.PixelStorei(GL_UNPACK_ROW_LENGTH, 0);
        gl.BindTexture(GL_TEXTURE_2D, texture);
    }
    UploadScope(const UploadScope&) = delete;
    ~UploadScope() {
        gl.BindTexture(GL_TEXTURE_2D, previous);
        gl.PixelStorei(GL_UNPACK_ALIGNMENT, alignment);
        gl.PixelStorei(GL_UNPACK_ROW_LENGTH, rowLength);
        if (unpackBuffer != 0) gl.BindBuffer(GL_PIXEL_UNPACK_BUFFER, unpackBuffer);
        gl.ActiveTexture(activeUnit);
    }

  private:
    const GlApi& gl;
    GLenum activeUnit = gl.bound(GL_ACTIVE_TEXTURE);
    GLint alignment = gl.integer(GL_UNPACK_ALIGNMENT), rowLength = gl.integer(GL_UNPACK_ROW_LENGTH);
    GLuint unpackBuffer = gl.bound(GL_PIXEL_UNPACK_BUFFER_BINDING), previous = 0;
};

class BufferScope {
  public:
    BufferScope(const GlApi& api, GLuint buffer) : gl(api) {
        gl.takeError();
        gl.BindBuffer(GL_ARRAY_BUFFER, buffer);
    }
    BufferScope(const BufferScope&) = delete;
    ~BufferScope() { gl.BindBuffer(GL_ARRAY_BUFFER, previous); }

  private:
    const GlApi& gl;
    GLuint previous = gl.bound(GL_ARRAY_BUFFER_BINDING);
};

std::string logOf(GLuint object, PFNGLGETSHADERINFOLOGPROC read) {
    std::array<char, 1024> text{};
    read(object, text.size(), nullptr, text.data());
    return text.data();
}

bool attachShader(const GlApi& gl, GLuint program, GLenum kind, std::string_view text, std::string& reason) {
    const GLuint shader = gl.CreateShader(kind);
    const char* start = text.data();
    const auto length = static_cast<GLint>(text.size());
    gl.ShaderSource(shader, 1, &start, &length);
    gl.CompileShader(shader);
    GLint compiled = GL_FALSE;
    gl.GetShaderiv(shader, GL_COMPILE_STATUS, &compiled);
    if (compiled) gl.AttachShader(program, shader);
    else reason = "compile: " + logOf(shader, gl.GetShaderInfoLog);
    gl.DeleteShader(shader);  // an attached shader lives as long as its program
    return compiled != GL_FALSE;
}

}  // namespace

GlObject::GlObject(const GlApi& gl, Kind kind, GLuint name) : held{name, gl.context} {
    if (kind == Kind::Program) held.deleteOne = gl.DeleteProgram;
    else held.deleteMany = kind == Kind::Texture ? gl.DeleteTextures : gl.DeleteBuffers;
}

GlObject::~GlObject() {
    if (held.name == 0 || held.context != SDL_GL_GetCurrentContext()) return;
    if (held.deleteOne) held.deleteOne(held.name);
    else held.deleteMany(1, &held.name);
}

GlObject linkProgram(const GlApi& gl, std::string_view vertexText, std::string_view fragmentText,
                     std::initializer_list<GlSampler> samplers, std::string& reason) {
    GlObject program(gl, GlObject::Kind::Program, gl.CreateProgram());
    if (!attachShader(gl, program.name(), GL_VERTEX_SHADER, vertexText, reason) ||
        !attachShader(gl, program.name(), GL_FRAGMENT_SHADER, fragmentText, reason))
        return {};
    gl.LinkProgram(program.name());
    GLint linked = GL_FALSE;
    gl.GetProgramiv(program.name(), GL_LINK_STATUS, &linked);
    if (!linked) {
        reason = "link: " + logOf(program.name(), gl.GetProgramInfoLog);
        return {};
    }

    const GLuint previous = gl.bound(GL_CURRENT_PROGRAM);
    gl.UseProgram(program.name());
    for (const GlSampler& sampler : samplers)
        gl.Uniform1i(gl.GetUniformLocation(program.name(), sampler.name), sampler.unit);
    gl.UseProgram(previous);
    return program;
}

GlObject makeGlTexture(const GlApi& gl, int width, int height, GLint internalFormat, GLenum format,
                       const void* pixels) {
    GLuint name = 0;
    gl.GenTextures(1, &name);
    GlObject texture(gl, GlObject::Kind::Texture, name);
    if (!texture) return {};

    const UploadScope upload(gl, name);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_NEAREST);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_NEAREST);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_S, GL_CLAMP_TO_EDGE);
    gl.TexParameteri(GL_TEXTURE_2D, GL_TEXTURE_WRAP_T, GL_CLAMP_TO_EDGE);
    gl.TexImage2D(GL_TEXTURE_2D, 0, internalFormat, width, height, 0, format, GL_UNSIGNED_BYTE, pixels);
    if (gl.takeError() != GL_NO_ERROR) return {};
    return texture;
}

bool updateGlTexture(const GlApi& gl, const GlObject& texture, SDL_Rect part, GLenum format,
                     const void* pixels) {
    const UploadScope upload(gl, texture.name());
    gl.TexSubImage2D(GL_TEXTURE_2D, 0, part.x, part.y, part.w, part.h, format, GL_UNSIGNED_BYTE, pixels);
    return gl.takeError() == GL_NO_ERROR;
}

GlObject makeGlBuffer(const GlApi& gl, std::size_t bytes, const void* contents, GLenum usage) {
    GLuint name = 0;
    gl.GenBuffers(1, &name);
    GlObject buffer(gl, GlObject::Kind::Buffer, name);
    if (!buffer) return {};

    const BufferScope scope(gl, name);
    gl.BufferData(GL_ARRAY_BUFFER, static_cast<GLsizeiptr>(bytes), contents, usage);
    GLint granted = 0;
    gl.GetBufferParameteriv(GL_ARRAY_BUFFER, GL_BUFFER_SIZE, &granted);
    if (gl.takeError() == GL_OUT_OF_MEMORY || static_cast<std::size_t>(granted) != bytes) return {};
    return buffer;
}

bool updateGlBuffer(const GlApi& gl, const GlObject& buffer, std::size_t offset, std::size_t bytes,
                    const void* contents) {
    const BufferScope scope(gl, buffer.name());
    gl.BufferSubData(GL_ARRAY_BUFFER, static_cast<GLintptr>(offset), static_cast<GLsizeiptr>(bytes),
                     contents);
    return gl.takeError() == GL_NO_ERROR;
}

GLuint exchangeUnitTexture(const GlApi& gl, int unit, GLuint texture) {
    const GLenum active = gl.bound(GL_ACTIVE_TEXTURE);
    gl.ActiveTexture(GL_TEXTURE0 + static_cast<GLenum>(unit));
    const GLuint previous = gl.bound(GL_TEXTURE_BINDING_2D);
    gl.BindTexture(GL_TEXTURE_2D, texture);
    gl.ActiveTexture(active);
    return previous;
}

}  // namespace vh::client
