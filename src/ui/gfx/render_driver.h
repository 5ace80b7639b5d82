#pragma once

#include <string>
#include <string_view>
#include <vector>

struct SDL_Renderer;
struct SDL_Window;

namespace vh {
struct Settings;
}

// The choice among SDL's drivers. A name is in the form that `normalize` gives, and empty means automatic.
namespace vh::renderdriver {

enum class Platform { Windows, MacOS, Linux };

struct Verdict {
    bool keep = true;
    std::string reason;
};

// What the start-up chose. The driver never changes while the program runs.
struct ActiveDriver {
    std::string requested;  // the saved driver, if it could be had
    std::string name;
    bool accelerated = false;
    std::string unavailable;  // the saved driver, if it could not
    std::string skipped;      // the candidates that were passed over, with the reasons
    bool noticeShown = false;
};

std::string label(std::string_view name);
std::string shortLabel(std::string_view name);

// Returns the drivers of this build of SDL, in its order.
std::vector<std::string> available();
std::vector<std::string> autoOrder(Platform platform, const std::vector<std::string>& offered,
                                   std::string_view leaveOut);
// Rejects drivers that draw on the processor, whatever they claim. The two texts are OpenGL's own.
Verdict judge(std::string_view name, bool accelerated, const std::string& glVendor,
              const std::string& glRenderer);
bool honoured(std::string_view requested, const char* reported);

// Creates the renderer with the saved driver, else the best automatic one, else SDL's own pick, and fills
// `active`. Returns null, after printing why, when there is none at all.
SDL_Renderer* chooseRenderer(SDL_Window* window, const Settings& settings);

ActiveDriver& active();
// Returns the notice that the saved driver failed, until `noticeShown` is set.
std::string pendingNotice();

}  // namespace vh::renderdriver
