/*
 * Supplies what the options pages share apart from their rows: sound device lists, page titles,
 * default values and the words that announce a reset. The device lists are built by `refresh`,
 * which has to run when a page with devices is shown, and hold raw names; `deviceLabels` turns
 * them into text without moving an entry. `pageDefaults` and `resetWarning` describe the same
 * reset, one in data and one in words, so a change to one may need the other.
 */
#include "ui/options/pages.h"

#include "base/ascii.h"
#include "media/audio/device.h"

#include <algorithm>

namespace vh::options {
namespace {

Lines sortedDevices(AudioDirection direction) {
    Lines names = listAudioDevices(direction);
    // Compares lower-case copies, so that upper and lower case names mix in one order; the names
    // themselves keep their spelling.
    std::ranges::sort(names, {}, [](const std::string& name) { return lowered(name); });
    // Goes in after the sort, so the default has index 0, and the list has an entry even when no
    // device is found.
    names.insert(names.begin(), "");
    return names;
}

// Copies the fields named by the member pointers from a default-constructed Settings. A field that
// is not named keeps its value, so a new setting has to be added to its page's list below.
void reset(Settings& settings, auto... fields) {
    static const Settings fresh;
    ((settings.*fields = fresh.*fields), ...);
}

}  // namespace

void DeviceLists::refresh(OptionsPage page) {
    // The voice page lists outputs too, since voices can have a device of their own. Other pages
    // leave both lists as they were.
    if (page == OptionsPage::Audio || page == OptionsPage::Voice)
        outputs = sortedDevices(AudioDirection::Playback);
    if (page == OptionsPage::Voice) microphones = sortedDevices(AudioDirection::Capture);
}

Lines deviceLabels(Lines names) {
    // Order and count stay the same, so an index into the labels is also an index into the names.
    std::ranges::replace(names, std::string(), std::string("System Default"));
    return names;
}

const char* titleOf(OptionsPage page) {
    // The page's enum value is the index: the titles must stand in the order of `OptionsPage`, one
    // for each page.
    constexpr const char* titles[] = {"GRAPHICS", "USER INTERFACE", "GAME", "VOICE CHAT", "AUDIO"};
    return titles[static_cast<std::size_t>(page)];
}

// Works on its own copy; the caller's settings change only when it stores the result.
Settings pageDefaults(OptionsPage page, Settings settings) {
    using S = Settings;
    switch (page) {
        case OptionsPage::Graphics:
            reset(settings, &S::fullscreen, &S::vsync, &S::maxFps, &S::renderer, &S::ignoreDpiScaling,
                  &S::nativeWayland, &S::textureFilter, &S::treeSway, &S::hiddenUnits, &S::hiddenFadeOpacity,
                  &S::videoDeblock, &S::smoothArt, &S::gpuMemoryLimit, &S::unitShadows, &S::smoothMotion);
            break;
        case OptionsPage::Interface:
            reset(settings, &S::scorecardScale, &S::uiScale, &S::buildBarAlign, &S::buildBarScale,
                  &S::minimapScale, &S::hudSide, &S::statsScale, &S::ordersScale, &S::resourceBarAlign,
                  &S::resourceBarScale, &S::idleBuilders, &S::idleBuildersScale, &S::chatScale, &S::chatAlign,
                  &S::uiFont, &S::tacticalDots, &S::tacticalDotsZoom, &S::screenShake, &S::healthBars,
                  &S::hoverCard, &S::statsPanel, &S::unitChatText, &S::mouseZoomSpeed, &S::edgeScrollSpeed,
                  &S::edgeScroll, &S::mouseZoom, &S::cursorScale, &S::hardwareCursor);
            break;
        case OptionsPage::Game:
            return gameDefaults(settings);
        case OptionsPage::Voice:
            reset(settings, &S::voiceEnabled, &S::voiceActivation, &S::voiceActivationLevel,
                  &S::voiceMicDevice, &S::voiceOutputSameAsGame, &S::voiceOutputDevice, &S::voiceMicVolume,
                  &S::voiceMicEnabled, &S::voiceOutputVolume);
            break;
        case OptionsPage::Audio:
            reset(settings, &S::masterVol, &S::bgmVol, &S::sfxVol, &S::chanGain, &S::soundVoices,
                  &S::emgSoundEvery, &S::evenSoundLevels, &S::unitSpeech, &S::audioDevice, &S::customMusic);
            break;
    }
    return settings;
}

Lines resetWarning(OptionsPage page) {
    if (page == OptionsPage::Voice) return {"EVERY VOICE CHAT SETTING GOES BACK TO ITS DEFAULT."};
    if (page == OptionsPage::Audio)
        return {"EVERY SOUND SETTING GOES BACK TO ITS DEFAULT,", "AND EVERY TRACK TO ITS ORIGINAL MUSIC."};
    if (page == OptionsPage::Game)
        return {"SIMULATION THREADS GOES BACK TO AUTO.", "YOUR PLAYER NAME AND GAME DATA FOLDER ARE KEPT."};
    return {"EVERY SETTING ON THIS PAGE GOES BACK TO ITS DEFAULT."};
}

}  // namespace vh::options
