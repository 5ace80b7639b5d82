#include "client/gl/native_pass.h"

#include "base/report.h"

namespace vh::client {
namespace {

constexpr int plainUnit = 4;

constexpr std::string_view plainVertexShader = R"(varying vec4 v_color;
varying vec2 v_texCoord;

void main()
{
    gl_Position = gl_ModelViewProjectionMatrix * gl_Vertex;
    v_color = gl_Color;
    v_texCoord = vec2(gl_MultiTexCoord0);
})";

constexpr std::string_view plainFragmentShader = R"(varying vec4 v_color;
varying vec2 v_texCoord;
uniform sampler2D plainTex;

void main()
{
    gl_FragColor = texture2D(plainTex, v_texCoord) * v_color;
})";

GLenum sourceFactor(bool premultiplied) { return premultiplied ? GL_ONE : GL_SRC_ALPHA; }
GLenum unitOf(std::size_t index) { return GL_TEXTURE1 + static_cast<GLenum>(index); }

bool isUnmodulatedRgba(SDL_Texture* texture) {
    Uint32 format = 0;
    SDL_Color tint{};
    return SDL_QueryTexture(texture, &format, nullptr, nullptr, nullptr) == 0 &&
           (format == SDL_PIXELFORMAT_ABGR8888 || format == SDL_PIXELFORMAT_ARGB8888) &&
           SDL_GetTextureColorMod(texture, &tint.r, &tint.g, &tint.b) == 0 &&
           SDL_GetTextureAlphaMod(texture, &tint.a) == 0 && tint == pureWhite;
}

}  // namespace

SDL_BlendMode premultipliedBlendMode() {
    return SDL_ComposeCustomBlendMode(SDL_BLENDFACTOR_ONE, SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA,
                                      SDL_BLENDOPERATION_ADD, SDL_BLENDFACTOR_ONE,
                                      SDL_BLENDFACTOR_ONE_MINUS_SRC_ALPHA, SDL_BLENDOPERATION_ADD);
}

bool NativePassGL::ready() {
    if (!submit.nativeReady()) return false;
    if (context != submit.gl().context) {
        context = submit.gl().context;
        std::string reason;
        plainProgram = linkProgram(submit.gl(), plainVertexShader, plainFragmentShader,
                                   {{"plainTex", plainUnit}}, reason);
        if (!plainProgram) logLine("native pass: plain program unavailable (%s)", reason.c_str());
        white = makeGlTexture(submit.gl(), 1, 1, GL_RGBA, GL_RGBA, &pureWhite);
    }
    return plainProgram && white;
}

PassMaterial NativePassGL::plainMaterial(SDL_Texture* texture) {
    if (plainProgram && !texture) return {plainProgram.name(), {0, 0, 0, white.name()}};
    SDL_BlendMode blend = SDL_BLENDMODE_NONE;
    if (!plainProgram || !isUnmodulatedRgba(texture) || SDL_GetTextureBlendMode(texture, &blend) != 0 ||
        (blend != SDL_BLENDMODE_BLEND && blend != premultipliedBlendMode()))
        return {};
    // Some versions of SDL hand a texture's filter to GL only when they draw with it themselves.
    if (!submit.nativeReady(texture) || !submit.prime(texture)) return {};

    PassMaterial material{plainProgram.name(), {}, blend != SDL_BLENDMODE_BLEND};
    material.textures[plainUnit - 1] = submit.gl().bound(GL_TEXTURE_BINDING_2D);
    return material;
}

bool NativePassGL::begin(SDL_Texture* texture, const PassMaterial& material) {
    if (!plainProgram || arrays) return false;
    if (!submit.nativeReady() || !submit.prime(texture)) {
        ++counted.refusals;
        return false;
    }
    const GlApi& gl = submit.gl();
    if (const char* reason = whatIsUnexpected(material.premultiplied)) {
        logLine("native pass: disabled (%s)", reason);
        plainProgram = {};
        return false;
    }
    if (checking) {
        gl.takeError();
        before = GLStateSnapshot::capture(gl);
    }

    renderers = {gl.bound(GL_CURRENT_PROGRAM), {}, material.premultiplied};
    renderersUnit = gl.bound(GL_ACTIVE_TEXTURE);
    for (std::size_t i = 0; i < renderers.textures.size(); ++i) {
        gl.ActiveTexture(unitOf(i));
        renderers.textures[i] = gl.bound(GL_TEXTURE_BINDING_2D);
    }
    gl.ActiveTexture(renderersUnit);
    current = renderers;
    arrays.emplace(gl, submit.scale());
    ++counted.passes;
    return true;
}

VertexArrays& NativePassGL::use(const PassMaterial& material) {
    PassMaterial wanted = material;
    for (std::size_t i = 0; i < wanted.textures.size(); ++i)
        if (wanted.textures[i] == 0) wanted.textures[i] = current.textures[i];
    switchTo(wanted);
    return *arrays;
}

void NativePassGL::end() {
    if (!arrays) return;
    switchTo(renderers);
    arrays.reset();
    if (checking) check();
}

const char* NativePassGL::whatIsUnexpected(bool premultiplied) const {
    const GlApi& gl = submit.gl();
    if (gl.bound(GL_CURRENT_PROGRAM) == 0) return "SDL draws without shaders";
    const bool blendsAsWeDo = gl.IsEnabled(GL_BLEND) && gl.bound(GL_BLEND_EQUATION_RGB) == GL_FUNC_ADD &&
                              gl.bound(GL_BLEND_EQUATION_ALPHA) == GL_FUNC_ADD &&
                              gl.bound(GL_BLEND_SRC_RGB) == sourceFactor(premultiplied) &&
                              gl.bound(GL_BLEND_DST_RGB) == GL_ONE_MINUS_SRC_ALPHA &&
                              gl.bound(GL_BLEND_SRC_ALPHA) == GL_ONE &&
                              gl.bound(GL_BLEND_DST_ALPHA) == GL_ONE_MINUS_SRC_ALPHA;
    return blendsAsWeDo ? nullptr : "unexpected primed blend state";
}

void NativePassGL::switchTo(const PassMaterial& wanted) {
    const GlApi& gl = submit.gl();
    if (wanted.program != current.program) gl.UseProgram(wanted.program);
    if (wanted.premultiplied != current.premultiplied)
        gl.BlendFuncSeparate(sourceFactor(wanted.premultiplied), GL_ONE_MINUS_SRC_ALPHA, GL_ONE,
                             GL_ONE_MINUS_SRC_ALPHA);
    for (std::size_t i = 0; i < wanted.textures.size(); ++i) {
        if (wanted.textures[i] == current.textures[i]) continue;
        gl.ActiveTexture(unitOf(i));
        gl.BindTexture(GL_TEXTURE_2D, wanted.textures[i]);
        gl.ActiveTexture(renderersUnit);
    }
    current = wanted;
}

void NativePassGL::check() {
    const GLStateSnapshot after = GLStateSnapshot::capture(submit.gl());
    std::string report = before.differences(after, submit.gl().takeError());
    ++counted.checks;
    if (report.empty()) return;
    ++counted.mismatches;
    mismatch = std::move(report);
}

}  // namespace vh::client
