/*
 * Picks the SDL renderer for a window and records how it went. The player's saved driver is tried
 * first, then the platform's order, and last SDL's own pick. Automatic candidates must pass a
 * verdict on acceleration and OpenGL identity; the saved one must only be created as asked.
 * `chooseRenderer` clears the shared record, the steps fill it, and the log and the notice read
 * it.
 */
#include "ui/gfx/render_driver.h"

#include "base/ascii.h"
#include "base/report.h"
#include "base/strings.h"
#include "ui/settings/settings.h"

#include <SDL.h>
#include <algorithm>
#include <memory>
#include <optional>

namespace vh::renderdriver {
namespace {

struct Known {
    std::string_view name, label, shortLabel;
};
constexpr Known knownDrivers[] = {{"opengl", "OpenGL", "GL"},
                                  {"opengles2", "OpenGL ES 2", "GLES2"},
                                  {"opengles", "OpenGL ES", "GLES"},
                                  {"direct3d", "Direct3D 9", "D3D9"},
                                  {"direct3d11", "Direct3D 11", "D3D11"},
                                  {"direct3d12", "Direct3D 12", "D3D12"},
                                  {"metal", "Metal", "METAL"},
                                  {"software", "Software", "SW"}};

// Acceleration is not asked for, so a software renderer may come back; `judge` turns it down for
// automatic candidates.
constexpr Uint32 rendererFlags = SDL_RENDERER_PRESENTVSYNC;

bool isOpenGl(std::string_view name) { return lowered(name).starts_with("opengl"); }

bool offers(const std::vector<std::string>& names, std::string_view name) {
    return std::ranges::any_of(names, [&](const std::string& other) { return sameName(other, name); });
}

std::string creationFailed() { return std::string("creation failed: ") + SDL_GetError(); }

struct GlIdentity {
    std::string vendor, renderer;
};

// Needs a current OpenGL context. A missing function or a null answer becomes an empty string.
GlIdentity identityOfCurrentContext() {
    constexpr unsigned vendor = 0x1F00, renderer = 0x1F01;
    const auto getString = reinterpret_cast<const char* (*)(unsigned)>(SDL_GL_GetProcAddress("glGetString"));
    const auto ask = [&](unsigned what) {
        const char* const text = getString ? getString(what) : nullptr;
        return std::string(text ? text : "");
    };
    return {ask(vendor), ask(renderer)};
}

// Asks on a hidden window, because an OpenGL renderer leaves its pixel format on the real one for good.
// Returns the reason to pass the candidate over, or nothing.
std::string probeOpenGl(const std::string& candidate) {
    // SDL counts loads of the library, so a successful load is matched by the unload below, after
    // the window is gone.
    if (SDL_GL_LoadLibrary(nullptr) != 0) return creationFailed();
    SDL_Window* const window = SDL_CreateWindow("", SDL_WINDOWPOS_UNDEFINED, SDL_WINDOWPOS_UNDEFINED, 1, 1,
                                                SDL_WINDOW_OPENGL | SDL_WINDOW_HIDDEN);
    std::string reason;
    if (const SDL_GLContext context = window ? SDL_GL_CreateContext(window) : nullptr) {
        const GlIdentity gl = identityOfCurrentContext();
        logLine("renderer: auto: OpenGL is \"%s\" from \"%s\"", gl.renderer.c_str(), gl.vendor.c_str());
        // No renderer exists yet to report acceleration, so true is passed and only the two
        // strings decide.
        reason = judge(candidate, true, gl.vendor, gl.renderer).reason;
        SDL_GL_MakeCurrent(window, nullptr);
        SDL_GL_DeleteContext(context);
    } else {
        reason = creationFailed();
    }
    if (window) SDL_DestroyWindow(window);
    SDL_GL_UnloadLibrary();
    return reason;
}

// A renderer, or the reason why there is none.
struct Attempt {
    SDL_Renderer* renderer = nullptr;
    std::string reason;
};

SDL_RendererInfo infoOf(SDL_Renderer* renderer) {
    SDL_RendererInfo info{};
    SDL_GetRendererInfo(renderer, &info);
    if (!info.name) info.name = "";
    return info;
}

// Takes the renderer over and destroys it, because a window can have only one and the next
// candidate needs it.
Attempt rejected(SDL_Renderer* renderer, std::string reason) {
    SDL_DestroyRenderer(renderer);
    return {nullptr, std::move(reason)};
}

// Naming a driver turns SDL's batching off unless that is asked for too.
Attempt force(SDL_Window* window, const std::string& name) {
    // Override priority beats a driver named in the environment. Both hints are reset right after
    // creation, so that a later attempt or SDL's own pick is not bound to this name.
    SDL_SetHintWithPriority(SDL_HINT_RENDER_DRIVER, name.c_str(), SDL_HINT_OVERRIDE);
    SDL_SetHint(SDL_HINT_RENDER_BATCHING, "1");
    SDL_Renderer* const renderer = SDL_CreateRenderer(
        window, -1, sameName(name, "software") ? Uint32{SDL_RENDERER_SOFTWARE} : rendererFlags);
    SDL_ResetHint(SDL_HINT_RENDER_DRIVER);
    SDL_ResetHint(SDL_HINT_RENDER_BATCHING);
    if (!renderer) return {nullptr, creationFailed()};
    // SDL can fall back to another driver when the named one fails, so the result counts only if
    // its name matches.
    const std::string got = infoOf(renderer).name;
    if (!honoured(name, got.c_str())) return rejected(renderer, "SDL created '" + got + "' instead");
    return {renderer, {}};
}

// OpenGL drivers are judged twice: first on the hidden window, which spares the real one when they
// fail, then on the real renderer with SDL's own acceleration flag. Other drivers get only the
// second look.
Attempt tryCandidate(SDL_Window* window, const std::string& name) {
    if (isOpenGl(name))
        if (std::string reason = probeOpenGl(name); !reason.empty()) return {nullptr, reason};
    const Attempt attempt = force(window, name);
    if (!attempt.renderer) return attempt;
    const GlIdentity gl = isOpenGl(name) ? identityOfCurrentContext() : GlIdentity{};
    const Verdict verdict =
        judge(name, infoOf(attempt.renderer).flags & SDL_RENDERER_ACCELERATED, gl.vendor, gl.renderer);
    return verdict.keep ? attempt : rejected(attempt.renderer, verdict.reason);
}

// The saved choice is not judged, so a player can have the software renderer. On failure the name
// goes to `unavailable`, which keeps it out of the automatic order and feeds the notice.
SDL_Renderer* trySaved(SDL_Window* window, const std::string& name) {
    const Attempt attempt =
        offers(available(), name)
            ? force(window, name)
            : Attempt{nullptr, "'" + name + "' is not a renderer this build of SDL provides"};
    (attempt.renderer ? active().requested : active().unavailable) = name;
    if (!attempt.renderer)
        logLine("renderer: %s unavailable (%s) -- using Auto", label(name).c_str(), attempt.reason.c_str());
    return attempt.renderer;
}

// Without skips the note reads, for example, " (first in the Windows order)", or " (first in the
// Windows order after the saved choice)" when that one failed.
std::string noteOnChoice(const std::string& system) {
    if (!active().skipped.empty()) return " after skipping " + active().skipped;
    return " (first in the " + system + " order" +
           (active().unavailable.empty() ? ")" : " after the saved choice)");
}

SDL_Renderer* tryAutomatic(SDL_Window* window) {
    const std::string system = SDL_GetPlatform();
    std::string& skipped = active().skipped;
    const Platform platform = system == "Windows" ? Platform::Windows : Platform::Linux;
    for (const std::string& name : autoOrder(platform, available(), active().unavailable)) {
        const Attempt attempt = tryCandidate(window, name);
        if (attempt.renderer) {
            logLine("renderer: auto chose %s%s", label(name).c_str(), noteOnChoice(system).c_str());
            return attempt.renderer;
        }
        logLine("renderer: auto: skipping %s: %s", label(name).c_str(), attempt.reason.c_str());
        skipped += (skipped.empty() ? "" : "; ") + label(name) + " (" + attempt.reason + ")";
    }
    if (!skipped.empty()) logLine("renderer: auto: no candidate kept -- SDL's own pick");
    return nullptr;
}

SDL_Renderer* create(SDL_Window* window, const std::string& saved) {
    const char* const video = SDL_GetCurrentVideoDriver();
    const char* const fromEnvironment = SDL_GetHint(SDL_HINT_RENDER_DRIVER);
    // A driver named by SDL's hint turns the automatic order off but not the saved choice; the
    // final SDL_CreateRenderer then follows the hint. It is read before `trySaved`, which changes
    // the hint.
    const bool steered = fromEnvironment && *fromEnvironment;
    SDL_Renderer* renderer = nullptr;
    if (!video || std::string_view(video) != "dummy") {
        if (!saved.empty()) renderer = trySaved(window, saved);
        if (!renderer && !steered) renderer = tryAutomatic(window);
    }
    // This last renderer is not judged: it may be a software one, or null when SDL fails too.
    return renderer ? renderer : SDL_CreateRenderer(window, -1, rendererFlags);
}

}  // namespace

// Names are matched exactly, case included, and an unknown one is returned as it is.
std::string label(std::string_view name) {
    if (name.empty() || name == "auto") return "Auto";
    const Known* const known = std::ranges::find(knownDrivers, name, &Known::name);
    return std::string(known == std::end(knownDrivers) ? name : known->label);
}

std::string shortLabel(std::string_view name) {
    const Known* const known = std::ranges::find(knownDrivers, name, &Known::name);
    return known == std::end(knownDrivers) ? raised(name) : std::string(known->shortLabel);
}

// Keeps SDL's order, with names normalized and repeats dropped; a driver whose info cannot be read
// is passed over.
std::vector<std::string> available() {
    std::vector<std::string> names;
    for (int index = 0; index < SDL_GetNumRenderDrivers(); ++index) {
        SDL_RendererInfo info{};
        if (SDL_GetRenderDriverInfo(index, &info) != 0 || !info.name) continue;
        const std::string name = normalize(info.name);
        if (!name.empty() && !offers(names, name)) names.push_back(name);
    }
    return names;
}

std::vector<std::string> autoOrder(Platform platform, const std::vector<std::string>& offered,
                                   std::string_view leaveOut) {
    std::vector<std::string> order;
    switch (platform) {
        case Platform::Windows:
            order = {"opengl", "direct3d11", "direct3d"};
            break;
        case Platform::MacOS:
            order = {"opengl", "metal"};
            break;
        case Platform::Linux:
            order = {"opengl", "opengles2"};
            break;
    }
    // On Windows, with all three offered and "opengl" left out, "direct3d11" and "direct3d" remain
    // in that order. "software" is in none of the lists, so it is not an automatic candidate.
    std::erase_if(
        order, [&](const std::string& name) { return sameName(name, leaveOut) || !offers(offered, name); });
    return order;
}

Verdict judge(std::string_view name, bool accelerated, const std::string& glVendor,
              const std::string& glRenderer) {
    if (!accelerated) return {false, "SDL reports it is not hardware accelerated"};
    if (!isOpenGl(name)) return {};
    // The marks are lower case because the renderer string is lowered first. They come before the
    // vendor test, so "GDI Generic" is reported as software OpenGL although its vendor is
    // Microsoft too.
    for (const char* mark :
         {"gdi generic", "llvmpipe", "softpipe", "swiftshader", "software rasterizer", "software renderer"})
        if (lowered(glRenderer).find(mark) != std::string::npos)
            return {false, "software OpenGL (" + glRenderer + ")"};
    if (lowered(glVendor).find("microsoft") != std::string::npos)
        return {false, "Microsoft's OpenGL (" + glVendor + ", " + glRenderer + ")"};
    return {};
}

bool honoured(std::string_view requested, const char* reported) {
    return requested.empty() || (reported && sameName(requested, reported));
}

SDL_Renderer* chooseRenderer(SDL_Window* window, const Settings& settings) {
    // The reference stays bound to the shared record, which `create` fills before the lines below
    // add name and acceleration. Clearing it also drops the notice of an earlier choice.
    ActiveDriver& driver = active() = {};
    SDL_Renderer* const renderer = create(window, settings.renderer);
    if (!renderer) {
        logLine("renderer failed: %s", SDL_GetError());
        return nullptr;
    }
    // The setting decides on vsync here, whatever flag the renderer was created with.
    SDL_RenderSetVSync(renderer, settings.vsync);
    const SDL_RendererInfo info = infoOf(renderer);
    driver.name = normalize(info.name);
    driver.accelerated = (info.flags & SDL_RENDERER_ACCELERATED) != 0;
    logLine("renderer: %s%s [%s, setting %s]", *info.name ? info.name : "?",
            driver.accelerated ? " (accelerated)" : " (SOFTWARE)", label(driver.name).c_str(),
            label(driver.requested).c_str());
    return renderer;
}

ActiveDriver& active() {
    static ActiveDriver driver;
    return driver;
}

// Goes on returning the text until `noticeShown` is set, which this function leaves to others.
std::string pendingNotice() {
    if (active().unavailable.empty() || active().noticeShown) return {};
    return label(active().unavailable) + " renderer unavailable - using Auto";
}

}  // namespace vh::renderdriver
