/*
 * Builds the options rows for sound and for custom music. The sound rows hold functions that refer
 * back to the settings and the device lists, so a change in a row writes straight into the
 * settings, and both must outlive the rows. Choosing another sound device also runs a callback.
 * The music rows carry the number of the track they replace.
 */
#include "media/audio/speakers.h"
#include "ui/options/pages.h"

#include <algorithm>
#include <utility>

namespace vh::options {
namespace {

constexpr int fullVolume = 256;
constexpr int retailVoices = 8, defaultVoices = 32, mostVoices = 256;
constexpr int titleTrack = 15;

// Volumes run from 0 to 256, so 128 reads 50%.
std::string volumeText(float value) { return factorAsPercent(value / fullVolume); }

std::string voicesText(float value) {
    const int voices = rounded(value);
    return plainNumber(value) + (voices == retailVoices    ? " (RETAIL)"
                                 : voices == defaultVoices ? " (DEFAULT)"
                                                           : "");
}

// Gives ALL for 1, then EVERY 2ND, EVERY 3RD, EVERY 4TH and so on. The slider ends at 20, so
// endings such as 21ST do not come up.
std::string shotRateText(float value) {
    const int every = rounded(value);
    return every <= 1 ? "ALL"
                      : "EVERY " + plainNumber(value) +
                            (every == 2   ? "ND"
                             : every == 3 ? "RD"
                                          : "TH");
}

// The index must be below channels. Four channels have no center and no sub, so indices 2 and 3
// skip to 4 and 5, REAR L and REAR R. With a count other than 2, 4, 6 or 8 the name is MONO for
// every index.
const char* speakerName(int channels, int index) {
    constexpr const char* surround[] = {"FRONT L", "FRONT R", "CENTER", "SUB",
                                        "REAR L",  "REAR R",  "SIDE L", "SIDE R"};
    if (channels == 2) return index == 0 ? "LEFT" : "RIGHT";
    if (channels == 4) return surround[index < 2 ? index : index + 2];
    return channels == 6 || channels == 8 ? surround[index] : "MONO";
}

void addDevice(Rows& rows, Settings& s, const DeviceLists& devices, std::function<void()> deviceChosen) {
    Control& row = rows.add(Control::Kind::Choice, "SOUND DEVICE");
    row.choices = [&devices] { return deviceLabels(devices.outputs); };
    // A saved device that is not in the list shows as the first entry, while the setting keeps its
    // name until a choice is made.
    row.get = [&] { return indexIn(devices.outputs, s.audioDevice); };
    row.set = [&s, &devices, chosen = std::move(deviceChosen)](float index) {
        const std::string& name = devices.outputs.at(rounded(index));
        // The setting is written before the callback runs, so the callback finds the new device
        // there. Choosing the device that is already set does not run it.
        if (std::exchange(s.audioDevice, name) != name) chosen();
    };
}

}  // namespace

void addAudioRows(Rows& rows, Settings& s, const DeviceLists& devices, int channels,
                  std::function<void()> deviceChosen) {
    rows.heading("SOUND");
    addDevice(rows, s, devices, std::move(deviceChosen));
    rows.slider("MASTER VOLUME", s.masterVol, 0, fullVolume, volumeText);
    rows.slider("MUSIC VOLUME", s.bgmVol, 0, fullVolume, volumeText);
    rows.slider("SOUND EFFECTS", s.sfxVol, 0, fullVolume, volumeText);
    rows.slider("SOUND VOICES", s.soundVoices, retailVoices, mostVoices, voicesText)
        .withHelp({"HOW MANY SOUND EFFECTS CAN PLAY AT ONCE. WHEN ALL ARE BUSY, A NEW SOUND REPLACES A LESS "
                   "IMPORTANT ONE OR IS NOT HEARD.",
                   "THE ORIGINAL GAME PLAYED 8 AT ONCE. MORE LETS EVERY SOUND OF A BIG FIGHT BE HEARD."});
    rows.slider("EMG SOUNDS", s.emgSoundEvery, 1, 20, shotRateText)
        .withHelp({"THE E.M.G. WEAPONS FIRE VERY FAST.",
                   "PLAY ONLY EVERY 2ND TO 20TH OF THOSE SHOTS' SOUNDS, OR ALL OF THEM."});
    rows.toggle("EVEN OUT SOUND LEVELS", s.evenSoundLevels)
        .withHelp(
            {"RAISES QUIET SOUND EFFECTS TO MATCH THE REST, WITHOUT DISTORTING THEM. LOUD SOUNDS ARE LEFT "
             "AS THEY ARE.",
             "SOME SOUNDS WERE RECORDED MUCH QUIETER THAN THE REST AND GET LOST IN A FIGHT.",
             "OFF PLAYS EVERY SOUND AT ITS ORIGINAL LEVEL, AS THE ORIGINAL GAME DID."});
    rows.choice("UNIT SPEECH", s.unitSpeech, {"Off", "Medium", "Full"}, Settings::speechStep)
        .withHelp({"WHICH UNIT REPLIES AND WARNINGS ARE SPOKEN, AS IN THE ORIGINAL GAME'S SPEECH OPTION.",
                   "MEDIUM DROPS THE LESS IMPORTANT ONES; UNDER ATTACK IS SPOKEN AT MEDIUM AND FULL."});
    // The bound keeps the index into chanGain below audio::maxChannels, even for a device with
    // more channels.
    for (int i = 0; i < std::min(channels, audio::maxChannels); ++i)
        rows.slider(std::string("SPEAKER ") + speakerName(channels, i), s.chanGain[i], 0, 1, factorAsPercent);
}

void addMusicRows(Rows& rows, const std::vector<music::SideTracks>& groups) {
    rows.heading("CUSTOM MUSIC");
    for (const music::SideTracks& group : groups)
        for (int place = 0; const int track : group.tracks) {
            Lines help;
            help.push_back("PLAYS IN PLACE OF ORIGINAL TRACK " + std::to_string(track));
            help.back() += " IN GAMES. CHOOSE A WAV, MP3, FLAC OR OGG FILE, OR CLEAR TO PLAY THE ORIGINAL.";
            if (track == titleTrack)
                help.emplace_back("THE TITLE SCREEN AND THE LOBBY KEEP PLAYING THE ORIGINAL OF THIS TRACK.");
            // The label counts from 1 within each group, while slot holds the real track number:
            // track 15 as the second entry of a group is labelled TRACK 2.
            rows.add(Control::Kind::MusicTrack, group.name + " TRACK " + std::to_string(++place))
                .withHelp(std::move(help))
                .slot = track;
        }
}

}  // namespace vh::options
