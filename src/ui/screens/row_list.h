#pragma once

#include "ui/gfx/points.h"

#include <algorithm>

namespace vh {

// The selection and the scroll position of a list whose rows are all of one height.
struct RowList {
    Rect area;
    int rowHeight = 10;
    int count = 0;
    int selected = 0;
    int top = 0;  // the first row in view

    int rowsInView() const { return std::max(1, static_cast<int>(area.h) / rowHeight); }
    int endInView() const { return std::min(count, top + rowsInView()); }
    bool scrolls() const { return count > rowsInView(); }
    float topOf(int row) const { return area.y + static_cast<float>((row - top) * rowHeight); }
    // The result may be past the last row.
    int rowAt(float y) const { return top + static_cast<int>(y - area.y) / rowHeight; }

    void scrollBy(int rows) { top = std::clamp(top + rows, 0, std::max(0, count - rowsInView())); }
    // Selects the nearest row that exists and brings it into view.
    void select(int row) {
        selected = std::clamp(row, 0, std::max(0, count - 1));
        scrollBy(std::clamp(top, selected - rowsInView() + 1, selected) - top);
    }
    void refill(int rows) {
        count = rows;
        selected = top = 0;
    }
};

}  // namespace vh
