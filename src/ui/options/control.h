#pragma once

#include "ui/gfx/points.h"

#include <functional>
#include <string>
#include <vector>

namespace vh::options {

using Lines = std::vector<std::string>;

// One row of an options page. It holds no value: its functions read and write the settings, and they are
// asked in every frame. An empty function is one that the row does not have.
struct Control {
    enum class Kind {
        Heading,
        Slider,
        Toggle,
        Button,
        Choice,
        PlayerName,
        DataFolder,
        Meter,
        MusicTrack,
        Info
    };

    Kind kind = Kind::Heading;
    std::string label;
    float lo = 0, hi = 1;  // the ends of a slider
    // The value of a slider, 0 or 1 for a toggle, the index of a choice, or the level of a meter.
    std::function<float()> get;
    std::function<void(float)> set;
    std::function<std::string(float)> format;  // the text of a slider's value
    std::function<int(float)> band;            // its colour: blue, green, yellow or red
    std::function<void()> action;
    std::function<Lines()> choices;  // also the text of an info row
    std::function<std::string()> note;
    std::function<bool()> enabled;
    std::function<Lines()> help;    // a line that begins with "> " stands out
    std::function<float()> marker;  // a tick on a meter; none when negative
    int slot = 0;                   // the track that a music row replaces

    Rect rect;           // in the units of the panel
    float boxWidth = 0;  // of the field at the right end

    bool isEnabled() const { return !enabled || enabled(); }
    std::string noteText() const { return note ? note() : std::string(); }
    Rect box() const { return boxOf(boxWidth); }
    Rect boxOf(float width) const { return {rect.right() - width, rect.y + 5, width, 24}; }

    Control& withHelp(Lines lines);
    Control& onlyWhile(const bool& setting);
};

// Builds the rows of a page. Each function appends one that edits the given field of the settings, and
// returns it for further details; the reference is good until the next row is added.
class Rows {
  public:
    using Format = std::function<std::string(float)>;

    std::vector<Control> list;

    Control& add(Control::Kind kind, std::string label);
    void heading(std::string label) { add(Control::Kind::Heading, std::move(label)); }
    Control& info(std::function<Lines()> text);
    Control& toggle(std::string label, bool& field);
    Control& slider(std::string label, float& field, float lo, float hi, Format format);
    Control& slider(std::string label, int& field, int lo, int hi, Format format);
    // The field holds the index of the entry times `step`.
    Control& choice(std::string label, int& field, Lines entries, int step = 1);
};

int rounded(float value);
// These three are formats: for 1.5 they give "2", "2%" and "150%".
std::string plainNumber(float value);
std::string percent(float value);
std::string factorAsPercent(float value);

// Returns the index of the entry, or 0 when it is not in the list.
float indexIn(const Lines& list, const std::string& entry);

}  // namespace vh::options
