#pragma once

#include "sim/navigator/grid/steps.h"
#include "sim/navigator/rings/geometry.h"
#include "sim/world/navigator/arrival.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <vector>

namespace vh::sim::nav {

enum class SearchOn : std::uint8_t { FromHere, Elsewhere, No };

// A breadth-first search over the cells within `Radius` of a body. It lives on the stack.
template <std::int32_t Radius>
class WindowSearch {
  public:
    WindowSearch(const Plane& ground, Cell start)
        : plane(ground), window(boxAround(start, Radius)), centre(start) {}

    // Takes the steps that the plane and mayStep(from, to) allow. visit(cell) is called for each cell in the
    // order in which they are reached, first for the start, and says how to go on.
    template <class MayStep, class Visit>
    void run(MayStep&& mayStep, Visit&& visit) {
        std::array<Cell, cells> queue;
        std::size_t queued = 0;
        queue[queued++] = centre;
        cameBy[slotIn(window, centre)] = noStep;
        for (std::size_t next = 0; next < queued; ++next) {
            const Cell from = queue[next];
            const SearchOn verdict = visit(from);
            if (verdict == SearchOn::No) return;
            if (verdict == SearchOn::Elsewhere) continue;
            const std::uint8_t open = steps(plane, from);
            for (std::uint8_t i = 0; i < neighbourSteps.size(); ++i) {
                const Cell to = from + neighbourSteps[i];
                if (!(open >> i & 1) || !window.contains(to) || reached(to) || !mayStep(from, to)) continue;
                cameBy[slotIn(window, to)] = static_cast<std::uint8_t>(i + 1);
                queue[queued++] = to;
            }
        }
    }

    bool reached(Cell cell) const { return window.contains(cell) && cameBy[slotIn(window, cell)] != 0; }

    // Replaces `way` with the cells that lead to a reached cell, without the start.
    void readWay(Cell end, std::vector<CellIndex>& way) const {
        way.clear();
        for (Cell cell = end; cell != centre; cell = cell - neighbourSteps[cameBy[slotIn(window, cell)] - 1U])
            way.push_back(plane.indexOf(cell));
        std::ranges::reverse(way);
    }

    // Returns a test of cells that asks `isFree` only once for each. A search comes to a cell from many
    // sides.
    template <class IsFree>
    auto remembering(IsFree isFree) const {
        return [isFree, box = window, answers = std::array<Tested, cells>{}](Cell cell) mutable {
            Tested& answer = answers[slotIn(box, cell)];
            if (answer == Tested::NotYet) answer = isFree(cell) ? Tested::Yes : Tested::No;
            return answer == Tested::Yes;
        };
    }

  private:
    static constexpr std::size_t cells = (2 * Radius + 1) * (2 * Radius + 1);
    static constexpr std::uint8_t noStep = 0xFF;

    const Plane& plane;
    Box window;
    Cell centre;
    std::array<std::uint8_t, cells> cameBy{};  // 1 + the direction of the step into each cell; 0 until then.
};

}  // namespace vh::sim::nav
