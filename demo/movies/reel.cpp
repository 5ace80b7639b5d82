#include "demo/movies/reel.h"

#include <algorithm>
#include <vector>

namespace vh::demo {
namespace {

constexpr double fadeSeconds = 0.45;

Colors dimmed(Colors colors, double light) {
    for (Rgb& color : colors)
        color = {std::uint8_t(color.r * light), std::uint8_t(color.g * light), std::uint8_t(color.b * light)};
    return colors;
}

Box viewAt(const Shot& shot, double time) {
    const double way = time / shot.seconds;
    return {floored(mixed(shot.fromX, shot.toX, way)), floored(mixed(shot.fromY, shot.toY, way)), movieWidth,
            movieHeight};
}

Painting pictureAt(const Shot& shot, double time) {
    const Box view = viewAt(shot, time);
    Painting picture = shot.set.cut(view);
    shot.act(picture, view, time);
    return picture;
}

bool looksTheSame(Tint a, Tint b) {
    return std::abs(a.r - b.r) + std::abs(a.g - b.g) + std::abs(a.b - b.b) < 2;
}

}  // namespace

// The set is printed once, and only what the action covers is printed anew. A whole picture would come out
// with other grain in each frame, which flickers and cannot be packed.
void Reel::film(const Shot& shot) {
    const Painting samples[] = {shot.set, pictureAt(shot, 0.5 * shot.seconds),
                                pictureAt(shot, 0.9 * shot.seconds)};
    Inks inks(samples);
    const Canvas set = inks.print(shot.set);
    for (int frame = 0; frame < shot.seconds * movieFps; ++frame) {
        const double time = (frame + 0.5) / movieFps;
        const Box view = viewAt(shot, time);
        const Painting picture = pictureAt(shot, time);
        Canvas canvas(movieWidth, movieHeight);
        for (int y = 0; y < movieHeight; ++y)
            for (int x = 0; x < movieWidth; ++x) {
                const int u = view.x + x, v = view.y + y;
                const Tint tint = picture.at(x, y);
                canvas.at(x, y) = looksTheSame(tint, shot.set.at(u, v)) ? set.at(u, v) : inks.nearestTo(tint);
            }
        avi.add(canvas, dimmed(inks.colors(), eased(std::min(time, shot.seconds - time), 0, fadeSeconds)));
    }
}

void Reel::sound(Tone tone) {
    tone.start += avi.seconds();
    tones.push_back(tone);
}

void Reel::chord(double start, double length, std::initializer_list<double> notes) {
    for (const double hertz : notes)
        for (const double voice : {0.998 * hertz, 1.002 * hertz})
            sound({Wave::Saw, start, length, voice, voice, 20, 0.11, 520, 0.3 * length});
}

void Reel::bell(double start, double hertz) {
    for (const double partial : {1.0, 2.0, 2.76, 5.4})
        sound({Wave::Sine, start, 2.5, partial * hertz, partial * hertz, 0.7 / partial, 0.3 / partial});
}

void Reel::drum(double start) {
    sound({Wave::Sine, start, 0.5, 88, 36, 0.13, 0.6});
    sound({Wave::Noise, start, 0.2, 0, 0, 0.04, 0.4, 700});
}

Bytes Reel::finish() const {
    constexpr int rate = SoundForm{}.rate;
    std::vector<double> samples = mix(tones, avi.seconds(), rate);
    for (std::size_t i = 0; i < samples.size(); ++i)
        samples[i] *= 0.6 * std::min(1.0, static_cast<double>(samples.size() - i) / (fadeSeconds * rate));
    return avi.finish(samples, rate);
}

void paintFaintly(Painting& painting, double share, const std::function<void(Painting&)>& paint) {
    if (share <= 0) return;
    if (share >= 1) return paint(painting);
    Painting full = painting;
    paint(full);
    for (std::size_t i = 0; i < full.pixels.size(); ++i)
        painting.pixels[i] = mixed(painting.pixels[i], full.pixels[i], share);
}

void paintCentredCaption(Painting& painting, std::string_view text, int x, int top) {
    paintCaption(painting, text, x - captionWidth(text) / 2, top);
}

}  // namespace vh::demo
