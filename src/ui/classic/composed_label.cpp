#include "ui/classic/composed_label.h"

#include "base/strings.h"

#include <algorithm>
#include <map>
#include <utility>

namespace vh {
namespace {

constexpr std::string_view sourceWords[] = {"HOLDPOSITION", "MANEUVER", "ROAM"};
constexpr int indent = 6, spaceWidth = 3, letterGap = 2;

const std::uint8_t* pixelOf(const gaf::Frame& frame, int x, int y) {
    return &frame.pixels[4 * (std::size_t(y) * frame.width + x)];
}

bool isInk(const std::uint8_t* p) {
    return p[3] != 0 && p[0] > 120 && std::abs(p[0] - p[1]) <= 19 && p[0] > p[2] + 20;
}
bool isOutline(const std::uint8_t* p) { return p[3] != 0 && p[0] + p[1] + p[2] <= 59; }

struct CutGlyph {
    const gaf::Frame* frame;
    int start, end;

    // Its own ink, and the dark edge round that.
    bool covers(int x, int y) const {
        if (!isOutline(pixelOf(*frame, x, y))) return isInk(pixelOf(*frame, x, y));
        for (int row = std::max(0, y - 1); row <= std::min(frame->height - 1, y + 1); ++row)
            for (int column = std::max(start, x - 1); column <= std::min(end - 1, x + 1); ++column)
                if (isInk(pixelOf(*frame, column, row))) return true;
        return false;
    }
};

std::vector<CutGlyph> inkedRuns(const gaf::Frame& frame) {
    std::vector<CutGlyph> runs;
    for (int x = 0; x < frame.width; ++x) {
        bool inked = false;
        for (int y = 0; y < frame.height && !inked; ++y) inked = isInk(pixelOf(frame, x, y));
        if (!inked) continue;
        if (!runs.empty() && runs.back().end == x) ++runs.back().end;
        else runs.push_back({&frame, x, x + 1});
    }
    return runs;
}

std::map<char, CutGlyph> cutLetters(const gaf::Sequence& source) {
    std::map<char, CutGlyph> letters;
    for (std::size_t word = 0; word < std::size(sourceWords); ++word) {
        const std::vector<CutGlyph> runs = inkedRuns(source.frames[word]);
        if (runs.size() != sourceWords[word].size()) continue;
        for (std::size_t i = 0; i < runs.size(); ++i) letters.try_emplace(sourceWords[word][i], runs[i]);
    }
    return letters;
}

void stamp(gaf::Frame& face, const CutGlyph& glyph, int pen, int width) {
    for (int x = std::max(0, glyph.start - 1); x <= std::min(glyph.end, glyph.frame->width - 1); ++x) {
        const int column = x + pen - glyph.start;
        if (column >= std::min(width, face.width)) return;
        for (int y = 0; y < std::min(glyph.frame->height, face.height); ++y)
            if (glyph.covers(x, y))
                std::copy_n(pixelOf(*glyph.frame, x, y), 4,
                            &face.pixels[4 * (std::size_t(y) * face.width + column)]);
    }
}

}  // namespace

std::string letterSourceOf(std::string_view buttonName) {
    std::string name = raised(buttonName);
    for (const std::string_view ending : {"ONOFF", "CLOAK"})
        if (name.size() > ending.size() && name.ends_with(ending)) name.erase(name.size() - ending.size());
    return name + "MOVEORD";
}

bool stampLabel(gaf::Frame& face, std::string_view label, int width, const gaf::Sequence& source) {
    if (source.frames.size() < std::size(sourceWords)) return false;
    const std::map<char, CutGlyph> letters = cutLetters(source);
    if (!std::ranges::all_of(label, [&](char c) { return c == ' ' || letters.contains(c); })) return false;
    int pen = indent;
    for (const char c : label) {
        if (c == ' ') {
            pen += spaceWidth;
            continue;
        }
        const CutGlyph& glyph = letters.at(c);
        stamp(face, glyph, pen, width);
        pen += glyph.end - glyph.start + letterGap;
    }
    return true;
}

void turnLampRed(gaf::Frame& face, int firstColumn) {
    for (int y = 0; y < face.height; ++y)
        for (int x = std::max(0, firstColumn); x < face.width; ++x) {
            std::uint8_t* const p = &face.pixels[4 * (std::size_t(y) * face.width + x)];
            if (p[3] == 0 || p[1] <= p[0] + 30 || p[1] <= p[2] + 20) continue;
            p[0] = std::exchange(p[1], static_cast<std::uint8_t>(p[0] / 3));
            p[2] = 0;
        }
}

}  // namespace vh
