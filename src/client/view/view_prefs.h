#pragma once

#include "ui/settings/hotkeys.h"

#include <cstdint>

namespace vh {
struct Settings;
}

namespace vh::client {

// The settings that a match reads, each within its range. They have the names and meanings of Settings.
struct ViewPrefs {
    ViewPrefs();  // Of the default settings.
    explicit ViewPrefs(const Settings& settings);

    // Interface
    float uiScale, scorecardScale, buildBarScale, resourceBarScale, minimapScale, statsScale, ordersScale,
        idleBuildersScale, chatScale;
    int hudSide;  // The column stands at the left with 0, at the right with 1.
    int buildBarAlign, resourceBarAlign, chatAlign, idleBuilders, healthBars;
    bool statsPanel, hoverCard, smoothArt, hardwareCursor;
    int cursorScale;

    // World
    int textureFilter;
    bool unitShadows, treeSway, smoothMotion, screenShake;
    bool tacticalDots;  // Only with a zoom that can go far out.
    int tacticalDotsZoom;
    int hiddenUnits;
    std::uint8_t hiddenFadeAlpha;

    // Camera
    bool edgeScroll, mouseZoom;
    float edgeScrollSpeed, mouseZoomSpeed;

    // Sound
    int emgSoundEvery, unitSpeech, unitChatText;

    Hotkeys hotkeys;

    // Below this width of the window the interface no longer fits.
    int minWindowWidth() const;
};

}  // namespace vh::client
