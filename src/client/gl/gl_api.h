#pragma once

#include <SDL_opengl.h>
#include <SDL_render.h>

// No GL library is linked: the renderer may not be OpenGL at all. Every call goes through this table.
// clang-format off
#define VH_GL_1_1_CALLS(CALL) \
    CALL(BindTexture) CALL(Color4ub) CALL(CopyTexSubImage2D) CALL(DeleteTextures) CALL(DisableClientState) \
    CALL(ColorPointer) CALL(DrawArrays) CALL(EnableClientState) CALL(GenTextures) CALL(GetError) \
    CALL(GetFloatv) CALL(GetIntegerv) CALL(GetPointerv) CALL(GetString) CALL(IsEnabled) CALL(MatrixMode) \
    CALL(PixelStorei) CALL(PopAttrib) CALL(PopClientAttrib) CALL(PopMatrix) CALL(PushAttrib) \
    CALL(PushClientAttrib) CALL(PushMatrix) CALL(Scalef) CALL(TexCoordPointer) CALL(TexImage2D) \
    CALL(TexParameteri) CALL(TexSubImage2D) CALL(Translatef) CALL(VertexPointer)
#define VH_GL_2_0_CALLS(CALL) \
    CALL(ActiveTexture, ACTIVETEXTURE) CALL(AttachShader, ATTACHSHADER) CALL(BindBuffer, BINDBUFFER) \
    CALL(BlendFuncSeparate, BLENDFUNCSEPARATE) CALL(BufferData, BUFFERDATA) CALL(BufferSubData, BUFFERSUBDATA) \
    CALL(CompileShader, COMPILESHADER) CALL(CreateProgram, CREATEPROGRAM) CALL(CreateShader, CREATESHADER) \
    CALL(DeleteBuffers, DELETEBUFFERS) CALL(DeleteProgram, DELETEPROGRAM) CALL(DeleteShader, DELETESHADER) \
    CALL(GenBuffers, GENBUFFERS) CALL(GetBufferParameteriv, GETBUFFERPARAMETERIV) \
    CALL(GetProgramInfoLog, GETPROGRAMINFOLOG) CALL(GetProgramiv, GETPROGRAMIV) \
    CALL(GetShaderInfoLog, GETSHADERINFOLOG) CALL(GetShaderiv, GETSHADERIV) \
    CALL(GetUniformLocation, GETUNIFORMLOCATION) CALL(LinkProgram, LINKPROGRAM) \
    CALL(MultiDrawArrays, MULTIDRAWARRAYS) CALL(ShaderSource, SHADERSOURCE) CALL(Uniform1f, UNIFORM1F) \
    CALL(Uniform1i, UNIFORM1I) CALL(Uniform2f, UNIFORM2F) CALL(Uniform4f, UNIFORM4F) CALL(UseProgram, USEPROGRAM)
// clang-format on

namespace vh::client {

// The entry points of one OpenGL context: all that OpenGL 2.0 promises, or none.
struct GlApi {
    SDL_GLContext context = nullptr;
    int major = 0, minor = 0;
    bool usable = false;  // version 2 or later, with the fixed-function calls that SDL's renderer uses too

#define VH_MEMBER(name) decltype(&::gl##name) name = nullptr;
    VH_GL_1_1_CALLS(VH_MEMBER)
#undef VH_MEMBER
#define VH_MEMBER(name, type) PFNGL##type##PROC name = nullptr;
    VH_GL_2_0_CALLS(VH_MEMBER)
#undef VH_MEMBER

    // Looks the entry points up again if another context has become current. Returns `usable`.
    bool followCurrentContext();

    GLint integer(GLenum state) const {
        GLint value = 0;
        GetIntegerv(state, &value);
        return value;
    }
    // The name of the object that is bound to a binding point such as GL_CURRENT_PROGRAM.
    GLuint bound(GLenum binding) const { return static_cast<GLuint>(integer(binding)); }
    // Returns the oldest pending error and forgets all of them.
    GLenum takeError() const;
};

}  // namespace vh::client
