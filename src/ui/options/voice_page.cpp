/*
 * Builds the rows of the voice chat page. The rows hold callbacks that refer to the settings, the
 * device lists and the voice engine and read them when called, so changes show without rebuilding
 * the page. The two device rows work on the list of present devices plus the chosen one, and build
 * that list afresh on each call. The engine may be null: the meter then stays at zero and the
 * notes report only a missing device.
 */
#include "base/strings.h"
#include "media/voice/voice_engine.h"
#include "ui/options/pages.h"
#include "ui/settings/hotkeys.h"

namespace vh::options {
namespace {

using Kind = Control::Kind;
using Device = VoiceEngine::Device;

// The system default is the empty name, which `refresh` puts in the lists. Before a refresh even
// the default counts as missing.
bool isMissing(const std::string& chosen, const Lines& present) {
    return std::ranges::count(present, chosen) == 0;
}

// A device that is unplugged stays chosen, and so stays in the list.
Lines withChosen(Lines present, const std::string& chosen) {
    if (isMissing(chosen, present)) present.push_back(chosen);
    return present;
}

Control& addTalkMode(Rows& rows, Settings& s) {
    Control& row = rows.toggle("TALK MODE", s.voiceActivation);
    // Made as a toggle for its access to the flag, then shown as a choice. Index 0 stands for
    // false and 1 for true, so the two names must keep this order.
    row.kind = Kind::Choice;
    row.choices = [] { return Lines{"Push to Talk", "Voice Activation"}; };
    return row.withHelp(
        {"PUSH TO TALK (THE DEFAULT) SENDS WHILE YOU HOLD THE KEY.",
         "VOICE ACTIVATION SENDS BY ITSELF WHILE THE MIC LEVEL REACHES THE ACTIVATION LEVEL."});
}

Control& addTalkKey(Rows& rows, const Settings& s, const std::function<void()>& openHotkeys) {
    Control& row = rows.add(Kind::Button, "PUSH TO TALK");
    row.action = openHotkeys;
    // Looks the key up at each call, so a chord changed in the controls shows here at once.
    row.note = [&s] { return raised(chordName(effectiveChord(s.hotkeys, Act::PushToTalk))); };
    return row.withHelp(
        {"HOLD IT TO TALK. CHANGE IT IN CONTROLS (CLICK HERE). NEVER WHILE TYPING IN A TEXT BOX."});
}

Control& addMicDevice(Rows& rows, Settings& s, const Lines& present, const VoiceEngine* engine) {
    // The callbacks below keep a copy of this lambda, because the local one ends with the
    // function.
    const auto names = [&] { return withChosen(present, s.voiceMicDevice); };
    Control& row = rows.add(Kind::Choice, "MIC DEVICE");
    row.choices = [names] { return deviceLabels(names()); };
    // With "" and "A" present and "B" chosen, the list is "", "A", "B" and the index 2. Once "A"
    // is chosen, "B" drops out of the list.
    row.get = [&s, names] { return indexIn(names(), s.voiceMicDevice); };
    row.set = [&s, names](float index) { s.voiceMicDevice = names().at(rounded(index)); };
    row.note = [&s, &present, engine] {
        // A missing device comes before the engine's own state, and is reported without an engine
        // too.
        if (isMissing(s.voiceMicDevice, present)) return VoiceEngine::note(Device::NotFound);
        return engine ? VoiceEngine::note(engine->micState()) : "";
    };
    return row;
}

Control& addMicLevel(Rows& rows, const Settings& s, const VoiceEngine* engine) {
    Control& row = rows.add(Kind::Meter, "MIC LEVEL");
    row.get = [engine] { return engine ? engine->micLevel() : 0; };
    // Brings the level from 0 to 100 onto the meter's 0 to 1: 35 puts the tick at 0.35. In push to
    // talk, -1 hides it.
    row.marker = [&s] { return s.voiceActivation ? s.voiceActivationLevel / 100.0F : -1; };
    return row.withHelp({"WHAT THE MICROPHONE HEARS NOW, AFTER MIC GAIN. SPEAK TO TEST IT.",
                         "IN VOICE ACTIVATION THE TICK IS THE ACTIVATION LEVEL."});
}

Control& addOutputDevice(Rows& rows, Settings& s, const Lines& present, const VoiceEngine* engine) {
    const auto names = [&] { return withChosen(present, s.voiceOutputDevice); };
    Control& row = rows.add(Kind::Choice, "OUTPUT DEVICE");
    row.choices = [names] {
        Lines labels(1, "Same as Game Output");
        for (const std::string& label : deviceLabels(names())) labels.push_back(label);
        return labels;
    };
    // Entry 0 is the game's output, so the device names are shifted by one. With "" and "A"
    // present, "A" is entry 2, and `set` takes 1 off again to find it.
    row.get = [&s, names] { return s.voiceOutputSameAsGame ? 0 : 1 + indexIn(names(), s.voiceOutputDevice); };
    row.set = [&s, names](float index) {
        s.voiceOutputSameAsGame = rounded(index) == 0;
        // Entry 0 leaves the stored device alone, so an unplugged one stays in the list and can be
        // chosen again.
        if (!s.voiceOutputSameAsGame) s.voiceOutputDevice = names().at(rounded(index) - 1);
    };
    row.note = [&s, &present, engine] {
        // The stored device does not matter while voices follow the game's output, so it is not
        // reported then.
        if (!s.voiceOutputSameAsGame && isMissing(s.voiceOutputDevice, present))
            return VoiceEngine::note(Device::NotFound);
        return engine ? VoiceEngine::note(engine->outState()) : "";
    };
    return row;
}

}  // namespace

void addVoiceRows(Rows& rows, Settings& s, const DeviceLists& devices, const OptionsSetup& setup) {
    // Asked whenever a row is checked, so the microphone rows follow both switches at once.
    const auto micOn = [&s] { return s.voiceEnabled && s.voiceMicEnabled; };
    rows.heading("GENERAL");
    rows.toggle("VOICE CHAT", s.voiceEnabled)
        .withHelp({"TALK TO THE OTHER PLAYERS, BY PUSH TO TALK OR VOICE ACTIVATION. OFF BY DEFAULT.",
                   "WHO HEARS YOU IS SET PER PLAYER IN THE DIPLOMACY SCREEN'S VOICE COLUMN, LIKE CHAT."});

    rows.heading("MICROPHONE");
    rows.toggle("MICROPHONE", s.voiceMicEnabled)
        .onlyWhile(s.voiceEnabled)
        .withHelp({"OFF TURNS YOUR MICROPHONE OFF: NOTHING IS SENT, BY PUSH TO TALK OR VOICE ACTIVATION.",
                   "YOU STILL HEAR THE OTHER PLAYERS."});
    addTalkMode(rows, s).enabled = micOn;
    // The key matters only in push to talk and the activation level only in voice activation, so
    // at most one of these two rows is enabled.
    addTalkKey(rows, s, setup.openHotkeys).enabled = [&s, micOn] { return micOn() && !s.voiceActivation; };
    addMicDevice(rows, s, devices.microphones, setup.voice).enabled = micOn;
    rows.slider("MIC GAIN", s.voiceMicVolume, 0, 400, percent)
        .withHelp({"HOW LOUD YOUR MICROPHONE IS SENT: 100% AS IT RECORDS, LOWER QUIETER, UP TO 400% LOUDER.",
                   "RAISE IT IF OTHERS HEAR YOU TOO QUIETLY; WATCH THE MIC LEVEL STAY OUT OF THE TOP."})
        .enabled = micOn;
    addMicLevel(rows, s, setup.voice).enabled = micOn;
    rows.slider("ACTIVATION LEVEL", s.voiceActivationLevel, 0, 100, plainNumber)
        .withHelp({"VOICE ACTIVATION: YOU ARE SENT WHILE THE MIC LEVEL REACHES THIS (THE TICK ON THE METER).",
                   "RAISE IT IF NOISE SETS IT OFF, LOWER IT IF YOUR WORDS ARE CUT. 0 SENDS ALL THE TIME."})
        .enabled = [&s, micOn] { return micOn() && s.voiceActivation; };

    rows.heading("OUTPUT");
    addOutputDevice(rows, s, devices.outputs, setup.voice).onlyWhile(s.voiceEnabled);
    rows.slider("OUTPUT VOLUME", s.voiceOutputVolume, 0, 100, plainNumber)
        .onlyWhile(s.voiceEnabled)
        .withHelp({"ONE VOLUME FOR EVERY SPEAKER, STEREO OR SURROUND. SEPARATE FROM THE GAME'S VOLUMES."});
}

}  // namespace vh::options
