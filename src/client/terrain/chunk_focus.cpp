/*
 * Works out, once a frame, which chunks the view shows and how it moves, then answers questions
 * about single chunks from that state. `follow` must run first in each frame: it sets the clock,
 * the mip and the rings that the other methods read. `watchMotion` sorts each frame's movement
 * into zoom, jump or pan and notes the times from which `pausesRequests` decides.
 */
#include "client/terrain/chunk_focus.h"

#include <cmath>

namespace vh::terrain {

void ChunkFocus::follow(const MapWindow& window, const GridRange& all, int mip, std::uint64_t nowMs) {
    now = nowMs;
    ++framesAtLevel;
    if (mip != level) {
        previousLevel = level;
        level = mip;
        levelChangedMs = now;
        framesAtLevel = 0;
    }
    inView = window.touched(chunkSide, all);
    inner = inView.grown(tuning.nearMargin, all);
    // The larger margin is taken so that the far ring encloses the near one whatever the tuning
    // says.
    outer = inView.grown(std::max(tuning.nearMargin, tuning.farMargin), all);

    const Point size{window.mapWidth(), window.mapHeight()};
    const Point middle{window.x + size.x / 2, window.z + size.z / 2};
    // Compares with the last frame, so it must run before `centre` and `viewSize` are overwritten,
    // but after `inView` is set.
    watchMotion(middle, size);
    centre = middle;
    viewSize = size;
}

void ChunkFocus::watchMotion(Point to, Point size) {
    const Point moved{to.x - centre.x, to.z - centre.z};
    // A size change above one percent counts as zoom. So does the first frame, whose old size is
    // zero, and it is thus not mistaken for a jump.
    const bool zoomed =
        std::abs(size.x - viewSize.x) > 0.01F * size.x || std::abs(size.z - viewSize.z) > 0.01F * size.z;
    const bool jumped = !zoomed && (std::abs(moved.x) > float(inView.columns() * chunkSide) ||
                                    std::abs(moved.z) > float(inView.rows() * chunkSide));
    const bool panned = !zoomed && !jumped;
    step = panned ? moved : Point{};
    if (jumped) {
        // One jump alone only leaves its time; a second one soon after it marks the view as
        // jumping.
        if (within(jumpMs, tuning.jumpWindowMs)) jumpingMs = now;
        jumpMs = now;
    }
    // Within one millisecond the old sample stays, so the movement of several frames adds up and
    // the rate below never divides by zero.
    if (!zoomed && now <= sampleMs) return;
    if (panned) {
        // A move of 0.02 views in 20 ms is 1 view a second, above the default limit of 0.5.
        const float views = std::max(std::abs(to.x - sample.x) / size.x, std::abs(to.z - sample.z) / size.z);
        if (views * 1000 / float(now - sampleMs) > tuning.fastPanRate) fastPanMs = now;
    }
    sample = to;
    sampleMs = now;
}

bool ChunkFocus::liesAhead(ChunkKey key) const {
    const float still = tuning.panDeadZone;
    return (step.x < -still && key.column < inView.left) || (step.x > still && key.column > inView.right) ||
           (step.z < -still && key.row < inView.top) || (step.z > still && key.row > inView.bottom);
}

bool ChunkFocus::pausesRequests() const {
    return (level <= tuning.fastPanPauseUpToMip && within(fastPanMs, tuning.fastPanPauseMs)) ||
           (level <= tuning.jumpPauseUpToMip && within(jumpingMs, tuning.jumpPauseMs));
}

Urgency ChunkFocus::urgencyOf(ChunkKey key) const {
    if (!outer.holds(key)) return Urgency::Useless;
    if (key.mip == level)
        return inView.holds(key) ? Urgency::Visible : inner.holds(key) ? Urgency::Near : Urgency::Far;
    // After a step of one mip, work for the old mip stays useful until both the time and the
    // number of frames have run out.
    const bool justLeft = key.mip == previousLevel && std::abs(level - previousLevel) == 1 &&
                          (within(levelChangedMs, tuning.mipKeepMs) || framesAtLevel < tuning.mipKeepFrames);
    return justLeft ? Urgency::Far : Urgency::Useless;
}

std::uint32_t ChunkFocus::priorityOf(ChunkKey key, Urgency urgency) const {
    const double dx = key.column + 0.5 - double(centre.x) / chunkSide;
    const double dz = key.row + 0.5 - double(centre.z) / chunkSide;
    // Caps the distance at 2^24 - 1, so that it cannot spill into the next urgency.
    const double farthest = firstPriorityOf(Urgency::Visible) - 1;
    // The factor keeps fractions of a chunk in the integer: 1.5 columns and 2 rows away give 64 *
    // (2.25 + 4) = 400.
    return firstPriorityOf(urgency) + std::uint32_t(std::min(farthest, 64 * (dx * dx + dz * dz)));
}

}  // namespace vh::terrain
