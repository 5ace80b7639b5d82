#include "demo/installation.h"
#include "demo/models/style.h"
#include "demo/movies/shots.h"
#include "demo/parallel.h"

#include <vector>

namespace vh::demo {
namespace {

// In hertz. All five movies are in D.
constexpr double d2 = 73.42, f2 = 87.31, a2 = 110, bFlat2 = 116.54, c3 = 130.81, d3 = 146.83, f3 = 174.61,
                 fSharp3 = 185, g3 = 196, a3 = 220, d4 = 293.66, fSharp4 = 369.99, a4 = 440, d5 = 587.33;

Bytes marks() {
    Reel reel;
    reel.chord(0, 4, {d2, a2, d3});
    reel.bell(0.8, a4);
    reel.bell(1.8, d4);
    reel.film(guildMarks(4));
    return reel.finish();
}

Bytes intro() {
    Reel reel;
    reel.chord(0, 4, {d2, a2, f3});
    for (const double beat : {0.2, 1.0, 1.8, 2.6, 3.0}) reel.drum(beat);
    reel.film(marchOverTheChart(3.4));
    for (const std::size_t side : {tarn, scree}) {
        if (side == tarn) reel.chord(0, 3.2, {f2, bFlat2, f3});
        else reel.chord(0, 3.2, {c3 / 2, c3, g3});
        for (const double beat : {0.0, 0.8, 1.2, 1.6, 2.4}) reel.drum(beat);
        reel.film(parade(2.6, side));
    }
    reel.chord(0, 3.4, {d2, a2, d3, a3});
    reel.drum(0);
    reel.bell(0.9, d4);
    reel.film(tableau(3.4, {greenDusk, {tarn, scree}, "VARNHOLT", "B R A S S   A G A I N S T   S L A T E"}));
    return reel.finish();
}

Bytes ending(const Tableau& scene, std::initializer_list<double> bells) {
    Reel reel;
    reel.chord(0, 2.6, {d2, bFlat2, g3});
    reel.chord(1.6, 3.4, {d2, a2, fSharp3});
    reel.sound({Wave::Noise, 0.5, 4, 0, 0, 20, 0.3, 400, 2});  // the aircraft
    for (double start = 0.9; const double hertz : bells) reel.bell(start, hertz), start += 0.55;
    reel.film(tableau(5, scene));
    return reel.finish();
}

}  // namespace

void addMovies(Files& files) {
    const std::function<Bytes()> movies[] = {
        marks, intro,
        [] {
            return ending({greenDusk, {tarn}, "TARN PREVAILS", "The wheels turn again by the lake."},
                          {d4, a4, d5});
        },
        [] {
            return ending({redNoon, {scree}, "SCREE PREVAILS", "The mountain has taken back its own."},
                          {a4, a3, d4});
        },
        [] {
            return ending({greenNight, {tarn, scree}, "THE END", "Until the metal runs out again."},
                          {d5, a4, fSharp4, d4});
        }};
    std::vector<Bytes> made = onAllProcessors(std::size(movies), [&](std::size_t i) { return movies[i](); });
    // Real installations spell the folder and the files either way.
    for (std::size_t i = 0; i < made.size(); ++i)
        files["Data/" + std::to_string(i + 1) + (i == 1 ? ".ZRB" : ".zrb")] = std::move(made[i]);
}

}  // namespace vh::demo
