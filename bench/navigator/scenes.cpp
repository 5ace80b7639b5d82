// Plays the scenes of the group navigator at full size, prints their figures, and draws their tracks and a
// sheet of twelve frames. Whoever changes the navigator looks at the pictures: a crowd that jitters, circles
// or slides passes many a test.
//
//     bench_navigator_scenes FOLDER [OPTION...] [SCENE...]
//
//     --fifth               a fifth of the largest armies, as in the tests
//     --frames FIRST APART  the ticks of the frames, which else span the scene
//     --view X Z CELLS      the middle and the side of what is drawn, which else is all that units touch
//     --every TICKS         prints what the members are doing this often

#include "tests/support/navigator/scenes.h"

#include "tests/support/navigator/film.h"
#include "tests/support/navigator/gait.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <exception>
#include <filesystem>
#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

namespace {

using namespace vh;
using sim::nav::Box;

struct Options {
    std::filesystem::path folder;
    int divisor = 1, firstTick = 0, ticksApart = 0, every = 0;
    std::optional<Box> view;
    std::vector<test::NamedScene> scenes;
};

test::NamedScene sceneNamed(const std::string& name) {
    std::string known;
    for (const test::NamedScene& scene : test::navScenes()) {
        if (scene.name == name) return scene;
        (known += ' ') += scene.name;
    }
    throw std::runtime_error("there is no scene " + name + ", but:" + known);
}

Options parse(const std::vector<std::string>& words) {
    if (words.empty() || words[0].starts_with('-'))
        throw std::runtime_error("usage: bench_navigator_scenes FOLDER [OPTION...] [SCENE...]");
    Options options;
    options.folder = words[0];
    for (std::size_t i = 1; i < words.size(); ++i) {
        const auto number = [&] { return std::stoi(words.at(++i)); };
        if (words[i] == "--fifth") {
            options.divisor = 5;
        } else if (words[i] == "--frames") {
            options.firstTick = number();
            options.ticksApart = number();
        } else if (words[i] == "--view") {
            const int x = number(), z = number();
            options.view = Box{x, z, x, z}.grown(number() / 2);
        } else if (words[i] == "--every") {
            options.every = number();
        } else {
            options.scenes.push_back(sceneNamed(words[i]));
        }
    }
    if (options.scenes.empty()) options.scenes.assign(test::navScenes().begin(), test::navScenes().end());
    return options;
}

// Returns true when the scene is without fault.
bool play(const test::NamedScene& named, const Options& options) {
    const std::string name(named.name);
    std::printf("%s\n", name.c_str());
    test::NavScene scene({}, options.divisor);
    test::Film film;
    test::Gait gait;
    scene.afterTick.push_back([&] {
        film.record(scene.world);
        gait.record(scene.world);
        if (options.every > 0 && scene.now() % options.every == 0)
            std::printf("  %6d  %s\n", scene.now(), scene.reasonsNow().c_str());
    });
    const std::clock_t begin = std::clock();
    named.play(scene);
    const double seconds = static_cast<double>(std::clock() - begin) / CLOCKS_PER_SEC;

    for (const test::Figure& figure : scene.figures)
        if (figure.holds()) std::printf("  %s\n", figure.text().c_str());
    for (const std::string& fault : scene.faults()) std::printf("  FAULT %s\n", fault.c_str());
    std::printf("  %d ticks in %.1f s: %s\n", scene.now(), seconds, scene.reasonsSoFar().c_str());
    std::printf("  %s\n", gait.text().c_str());
    std::fflush(stdout);

    const Box view = options.view.value_or(film.stage());
    const int apart = options.ticksApart > 0 ? options.ticksApart : std::max(1, (scene.now() - 600) / 12);
    film.drawTracks(options.folder / (name + "-tracks.png"), view);
    film.drawFrames(options.folder / (name + "-frames.png"), view,
                    options.ticksApart > 0 ? options.firstTick : apart, apart);
    return scene.faults().empty();
}

}  // namespace

int main(int argc, char** argv) try {
    const Options options = parse({argv + 1, argv + argc});
    std::filesystem::create_directories(options.folder);
    bool allPass = true;
    for (const test::NamedScene& scene : options.scenes) allPass &= play(scene, options);
    return allPass ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 2;
}
