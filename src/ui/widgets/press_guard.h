#pragma once

#include <cstdint>

namespace vh {

// Drops a press that was aimed at a screen which has just been replaced. A screen is known by a fingerprint:
// any number but 0 that changes when the buttons do.
class PressGuard {
  public:
    static constexpr std::uint64_t settleMs = 300;

    void note(int fingerprint) {
        if (fingerprint != screenPrint) ++screenGen;
        screenPrint = fingerprint;
    }

    // Call after each frame has been drawn.
    void shown(int fingerprint, std::uint64_t nowMs) {
        note(fingerprint);
        if (shownGen != screenGen) shownAtMs = nowMs;
        shownGen = screenGen;
    }

    // True when the press must be dropped. Once one press on a screen has passed, all later ones do.
    bool stale(int fingerprint, int clicks, std::uint64_t nowMs) {
        note(fingerprint);
        if (pressGen == screenGen) return false;
        if (clicks > 1 || shownGen != screenGen || nowMs - shownAtMs < settleMs) return true;
        pressGen = screenGen;
        return false;
    }

  private:
    int screenPrint = 0;
    int screenGen = 0, shownGen = 0, pressGen = 0;
    std::uint64_t shownAtMs = 0;
};

}  // namespace vh
