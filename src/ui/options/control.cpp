/*
 * Fills in the rows of an options page with functions that read and write a setting in place. The
 * rows keep references to the fields, so the settings must outlive them. Values travel as float,
 * and the rows for whole numbers round and clamp them on the way back.
 */
#include "ui/options/control.h"

#include <algorithm>
#include <cmath>

namespace vh::options {

Control& Control::withHelp(Lines lines) {
    help = [text = std::move(lines)] { return text; };
    return *this;
}

Control& Control::onlyWhile(const bool& setting) {
    enabled = [&setting] { return setting; };
    return *this;
}

Control& Rows::add(Control::Kind kind, std::string label) {
    Control& row = list.emplace_back();
    row.kind = kind;
    row.label = std::move(label);
    return row;
}

Control& Rows::info(std::function<Lines()> text) {
    Control& row = add(Control::Kind::Info, "");
    row.choices = std::move(text);
    return row;
}

Control& Rows::toggle(std::string label, bool& field) {
    Control& row = add(Control::Kind::Toggle, std::move(label));
    row.get = [&field] { return field; };
    row.set = [&field](float value) { field = value > 0.5F; };
    return row;
}

Control& Rows::slider(std::string label, float& field, float lo, float hi, Format format) {
    Control& row = add(Control::Kind::Slider, std::move(label));
    row.lo = lo;
    row.hi = hi;
    row.format = std::move(format);
    row.get = [&field] { return field; };
    row.set = [&field](float value) { field = value; };
    return row;
}

Control& Rows::slider(std::string label, int& field, int lo, int hi, Format format) {
    Control& row = add(Control::Kind::Slider, std::move(label));
    row.lo = lo;
    row.hi = hi;
    row.format = std::move(format);
    // Clamped on reading as well, so a stored value out of range shows at the nearer end of the
    // slider, and the field itself changes only when the row is set.
    row.get = [&field, lo, hi] { return std::clamp(field, lo, hi); };
    row.set = [&field, lo, hi](float value) { field = std::clamp(rounded(value), lo, hi); };
    return row;
}

Control& Rows::choice(std::string label, int& field, Lines entries, int step) {
    // Taken before entries is moved away below. The list must not be empty, since the clamps need
    // an upper bound of at least 0.
    const int last = static_cast<int>(entries.size()) - 1;
    Control& row = add(Control::Kind::Choice, std::move(label));
    row.choices = [list = std::move(entries)] { return list; };
    // With a step of 2, a field of 5 shows entry 2, and choosing that entry stores 4.
    row.get = [&field, last, step] { return std::clamp(field / step, 0, last); };
    row.set = [&field, last, step](float index) { field = step * std::clamp(rounded(index), 0, last); };
    return row;
}

// Halves go away from zero: 2.5 gives 3 and -2.5 gives -3.
int rounded(float value) { return static_cast<int>(std::lround(value)); }
std::string plainNumber(float value) { return std::to_string(rounded(value)); }
std::string percent(float value) { return plainNumber(value) + "%"; }
std::string factorAsPercent(float value) { return percent(100 * value); }

float indexIn(const Lines& list, const std::string& entry) {
    const auto found = std::ranges::find(list, entry);
    return found == list.end() ? 0 : found - list.begin();
}

}  // namespace vh::options
