#include "client/gl/gl_api.h"

#include <cstdio>

namespace vh::client {
namespace {

template <class Function>
bool lookUp(Function& function, const char* name) {
    function = reinterpret_cast<Function>(SDL_GL_GetProcAddress(name));
    return function != nullptr;
}

}  // namespace

bool GlApi::followCurrentContext() {
    const SDL_GLContext current = SDL_GL_GetCurrentContext();
    if (current == context) return usable;
    *this = {};
    context = current;
    if (!current) return false;

    bool complete = true;
#define VH_LOOK_UP(name, ...) complete &= lookUp(name, "gl" #name);
    VH_GL_1_1_CALLS(VH_LOOK_UP)
    VH_GL_2_0_CALLS(VH_LOOK_UP)
#undef VH_LOOK_UP
    const auto* version = complete ? reinterpret_cast<const char*>(GetString(GL_VERSION)) : nullptr;
    if (!version || std::sscanf(version, "%d.%d", &major, &minor) < 1) return false;
    // Version 3.0 is the last that has the fixed-function calls without saying so.
    const bool fixedFunction = major == 2 || (major == 3 && minor == 0);
    usable = fixedFunction || (major > 2 && SDL_GL_ExtensionSupported("GL_ARB_compatibility"));
    return usable;
}

GLenum GlApi::takeError() const {
    const GLenum oldest = GetError();
    // A lost context reports errors for ever.
    for (int reads = 1; oldest != GL_NO_ERROR && reads < 32 && GetError() != GL_NO_ERROR; ++reads) {}
    return oldest;
}

}  // namespace vh::client
