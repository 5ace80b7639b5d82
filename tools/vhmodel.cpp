// Shows one model with its textures and its script, outside any match: a unit of an installation by its name,
// or the loose files that a modder is working on.

#include "client/art/model_view.h"
#include "data/archives/installation.h"
#include "data/archives/virtual_path.h"
#include "data/art/png.h"
#include "platform/quit.h"
#include "platform/this_process.h"
#include "platform/wall_clock.h"

#define SDL_MAIN_HANDLED
#include <SDL.h>
#include <cstdio>
#include <cstdlib>
#include <stdexcept>
#include <utility>

using namespace vh;
using client::ModelView;

namespace {

// Units are made to be seen on grass. On a dark ground, tracks and grates seem to have holes.
constexpr SDL_Color meadow{98, 112, 62, 255};

constexpr const char* usage =
    "usage: vhmodel --data <installation> <unit> [options]\n"
    "       vhmodel <model.3do> [<folder of textures> <palette>] [options]\n"
    "\n"
    "Drag to turn the model, and use the wheel to zoom.\n"
    "\n"
    "  --anim <function>    move the model with this function of its script\n"
    "  --time <seconds>     let the script run ahead, and keep the model still\n"
    "  --shot <file.png>    write a picture and end\n"
    "For loose files:\n"
    "  --cob <file>         the script\n"
    "  --statics <bits>     the static variables of the script that begin at 1 (default 1)\n";

// An empty text means that the option was not given. The statics are optional instead, because 0
// is a value of its own and the check for loose files has to know whether they were given.
struct Options {
    std::vector<std::string> names;
    std::string data, script, function, shot;
    std::optional<unsigned long> statics;
    float time = 0;
};

// Words that begin with two dashes are options, and each takes the next word as its value,
// whatever that looks like. The rest are names, kept in order. An unknown option, a missing value
// or a mix that does not fit together gives nothing, and main then prints the usage.
std::optional<Options> readOptions(const std::vector<std::string>& words) {
    Options options;
    for (std::size_t i = 0; i < words.size(); ++i) {
        const std::string& word = words[i];
        if (!word.starts_with("--")) {
            options.names.push_back(word);
            continue;
        }
        if (++i == words.size()) return {};
        const std::string& value = words[i];
        if (word == "--data") options.data = value;
        else if (word == "--cob") options.script = value;
        else if (word == "--anim") options.function = value;
        else if (word == "--shot") options.shot = value;
        else if (word == "--statics") options.statics = std::strtoul(value.c_str(), nullptr, 10);
        else if (word == "--time") options.time = std::strtof(value.c_str(), nullptr);
        else return {};
    }
    const bool isLoose = options.data.empty();
    // A unit of an installation has one name. Loose files have up to three: the model, the folder
    // of textures and the palette.
    if (options.names.empty() || options.names.size() > (isLoose ? 3 : 1)) return {};
    // With an installation, the script and its statics cannot be set by hand.
    if (!isLoose && (!options.script.empty() || options.statics)) return {};
    // For loose files a script and a function come together or not at all, since one has no use
    // without the other.
    if (isLoose && options.script.empty() != options.function.empty()) return {};
    return options;
}

// Expects options that readOptions has accepted, so the first name exists. With an installation
// the unit is looked up there by that name; otherwise the paths are handed over as they are.
ModelView open(Gpu& gpu, const Options& options) {
    if (!options.data.empty())
        return {gpu,
                ModelView::loadAsset(hpi::mountRetailRoot(u8path(options.data), {}, {}), options.names[0]),
                options.function};
    // A name that was not given becomes an empty path.
    const auto path = [&](std::size_t i) {
        return i < options.names.size() ? u8path(options.names[i]) : std::filesystem::path();
    };
    return {gpu, ModelView::Files{path(0), path(1), path(2), u8path(options.script), options.function,
                                  static_cast<std::uint32_t>(options.statics.value_or(1))}};
}

// Runs until the window is closed, a quit is requested or the picture is written. Failures leave
// as exceptions for main to report. The view is declared after the Gpu it was built with, so it is
// destroyed first.
void show(SDL_Window* window, const Options& options) {
    const SteadyClock clock;
    SDL_Renderer* const renderer = SDL_CreateRenderer(window, -1, SDL_RENDERER_PRESENTVSYNC);
    if (!renderer) throw std::runtime_error(SDL_GetError());
    Gpu gpu(renderer, clock);
    ModelView view = open(gpu, options);
    // The script runs ahead once, before the first frame, so a picture taken with --shot shows
    // that moment.
    if (options.time > 0) view.advance(options.time);

    // Closing the window arrives as an event, while a quit signal is seen only through
    // quitRequested, so both are checked.
    for (std::uint64_t last = clock.ms(); !platform::quitRequested();) {
        for (SDL_Event event; SDL_PollEvent(&event);) {
            if (event.type == SDL_QUIT) return;
            view.input(event);
        }
        const std::uint64_t now = clock.ms();
        const PixelSize size = gpu.outputSize();
        gpu.clear(meadow);
        // The exchange stores the new time and returns the old one, so the view gets the seconds
        // since the last frame: 16 ms become 0.016.
        view.draw(size, static_cast<float>(now - std::exchange(last, now)) / 1000);
        // The pixels are read before the frame is presented, because SDL does not promise what the
        // back buffer holds afterwards. The first frame is enough, and the function ends with it.
        if (!options.shot.empty()) return png::write(u8path(options.shot), size.w, size.h, readPixels(gpu));
        SDL_RenderPresent(renderer);
        if (clock.ms() - now < 4) SDL_Delay(4);  // a display that does not wait for its own refresh
    }
}

}  // namespace

// The exit code is 0 after a normal end or --help, 2 for bad arguments and 1 for a failure while
// running.
int main(int argc, char** argv) {
    const auto words = platform::programArguments(argc, argv);
    // Help is given only when it is the sole word. Among others, --help counts as an unknown
    // option.
    if (words && *words == std::vector<std::string>{"--help"}) return std::printf("%s", usage), 0;
    const std::optional<Options> options = words ? readOptions(*words) : std::nullopt;
    if (!options) return std::fprintf(stderr, "bad arguments\n%s", usage), 2;
    platform::catchQuitSignals();
    // SDL_MAIN_HANDLED keeps SDL from supplying its own main, so SDL has to be told that this one
    // is ready before SDL_Init.
    SDL_SetMainReady();
    int result = 0;
    try {
        if (SDL_Init(SDL_INIT_VIDEO) != 0) throw std::runtime_error(SDL_GetError());
        SDL_Window* const window = SDL_CreateWindow("vhmodel", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED,
                                                    960, 720, SDL_WINDOW_RESIZABLE);
        if (!window) throw std::runtime_error(SDL_GetError());
        show(window, *options);
    } catch (const std::exception& error) {
        std::fprintf(stderr, "vhmodel: %s\n", error.what());
        result = 1;
    }
    // Reached after a failure too. By then show has returned or been unwound, so its Gpu and view
    // are gone before SDL shuts down.
    SDL_Quit();
    return result;
}
