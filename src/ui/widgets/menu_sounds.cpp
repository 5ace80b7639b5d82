/*
 * Plays the clicks and spoken texts of the menus through SDL's audio queue. A click goes from a
 * button name to a sound key, from the key to a file, and from the file to cached 8-bit samples,
 * which are scaled to the player's volumes just before they are queued. Clicks share one device
 * that stays open, while a spoken text opens its own at the rate of its file.
 */
#include "ui/widgets/menu_sounds.h"

#include "base/ascii.h"
#include "base/strings.h"
#include "media/audio/sound_bank.h"
#include "ui/settings/settings.h"

#include <SDL_audio.h>
#include <algorithm>

namespace vh {
namespace {

// Unsigned 8-bit samples swing around 128, so that value is silence and not 0.
constexpr int clickRate = 11025, silence = 128;

struct ButtonSound {
    std::string_view screen, buttons, key;
};
// The second column holds several button names with a space between them. They must be in
// capitals, as the lookup raises the wanted name before it compares.
constexpr ButtonSound buttonSounds[] = {
    {"MAINMENU", "SINGLE MULTI CAMPAIGN", "BIGBUTTON"},
    {"MAINMENU", "INTRO CREDITS", "SMLBUTTON"},
    {"MAINMENU", "EXIT", "EXIT"},
    {"MAINMENU", "OPTIONS", "OPTIONS"},
    {"SINGLE", "NEWCAMP LOADGAME ANYMSN", "BIGBUTTON"},
    {"SINGLE", "SKIRMISH", "SKIRMISH"},
    {"SINGLE", "OPTIONS", "OPTIONS"},
    {"SINGLE", "PREVMENU", "PREVIOUS"},
    {"NEWGAME", "START", "BIGBUTTON"},
    {"NEWGAME", "PREVMENU", "PREVIOUS"},
    {"NEWGAME", "DIFFICULTY", "SMLBUTTON"},
    {"NEWGAME", "SIDE0 ARM", "SIDESELECT"},
    {"NEWGAME", "SIDE1 CORE", "SIDESELECT2"},
    {"SKIRMISH", "START", "BIGBUTTON"},
    {"SKIRMISH", "PREVMENU", "PREVIOUS"},
    {"SKIRMISH", "COMMANDERDEATH STARTLOCATION MAPPING LINEOFSIGHT SELECTMAP DIFFICULTY PLAYERROW",
     "SKIRMISH"},
    {"MSNBRIEF", "START", "BIGBUTTON"},
    {"MSNBRIEF", "SHUTUP", "OPTIONS"},
    {"MSNBRIEF", "PREVMENU", "PREVIOUS"},
    {"MSNBRIEF", "MOREBAR", "MORE"},
    {"SELMAP", "PREVMENU", "PREVIOUS"},
    {"SELMAP", "LOAD", "SMALLBUTTON"},
    {"ENDMSN", "LOADGAME SAVEGAME MAINMENU START", "BIGBUTTON"},
    {"ENDMSN", "DIFFICULTY", "SKIRMISH"},
    {"SELPROV", "SELECT DPLAY", "BIGBUTTON"},
    {"SELPROV", "SETTINGS", "OPTIONS"},
    {"SELPROV", "PREVMENU", "PREVIOUS"},
    {"TCP", "OK", "SMLBUTTON"},
    {"TCP", "PREV", "PREVIOUS"}};

AudioDevice openQueue(int rate, SDL_AudioFormat format, int channels, Uint16 frames) {
    SDL_AudioSpec wanted{};
    wanted.freq = rate;
    wanted.format = format;
    wanted.channels = static_cast<Uint8>(channels);
    wanted.samples = frames;
    AudioDevice device = openAudioDevice(wanted, nullptr, 0);
    if (device) device.start();
    return device;
}

// It stays open, so that a click outlasts the screen which it closed, and follows the player's choice of
// output.
const AudioDevice& sharedDevice() {
    // A device that failed to open is tried again at the next click, since the first test asks for
    // a working one.
    static AudioDevice device;
    static std::string openedOn;
    if (device && openedOn == currentAudioDevice()) return device;
    device.close();
    device = openQueue(clickRate, AUDIO_U8, 1, 128);
    openedOn = currentAudioDevice();
    return device;
}

bool queueClick(const Bytes& samples) {
    const AudioDevice& device = sharedDevice();
    if (!device) return false;
    // Drops what is left of the last click, or the new one would wait behind it.
    SDL_ClearQueuedAudio(device.id());
    return SDL_QueueAudio(device.id(), samples.data(), static_cast<Uint32>(samples.size())) == 0;
}

}  // namespace

std::string guisound::frontEnd(std::string_view screen, std::string_view button) {
    for (const ButtonSound& row : buttonSounds)
        if (sameName(row.screen, screen) && std::ranges::count(piecesOf(row.buttons, ' '), raised(button)))
            return std::string(row.key);
    return {};
}

// At full volumes the factor is 100 / 128, so a sample of 228 becomes 128 + 100 * 100 / 128 = 206.
// The clamps keep the factor below 1, so the result fits a byte.
Bytes atMenuVolume(ByteView samples, const Settings& settings) {
    const std::int64_t level =
        std::clamp(settings.masterVol, 0, 256) * std::clamp(settings.sfxVol, 0, 256) * 100;
    Bytes scaled;
    for (const int sample : samples)
        scaled.push_back(static_cast<std::uint8_t>(silence + (sample - silence) * level / (256 * 256 * 128)));
    return scaled;
}

const Bytes& MenuSfx::load(const std::string& file) {
    // The entry is made before the file is read, so a missing file is remembered as an empty clip
    // and not looked for again. Entries of the map do not move, so the returned reference stays
    // valid as more are added.
    const auto [entry, isNew] = clips.try_emplace(file);
    if (!isNew || file.empty()) return entry->second;
    if (std::optional<audio::Pcm> sound = audio::loadSound(data, "sounds/" + file);
        sound && audio::convert(*sound, clickRate, 1))
        for (const int sample : sound->samples)
            entry->second.push_back(static_cast<std::uint8_t>(silence + (sample >> 8)));
    return entry->second;
}

void MenuSfx::play(std::string_view key, std::string_view area, std::string_view detail) {
    // Cleared first, so that an empty key does not leave the file of the click before.
    lastFile.clear();
    if (key.empty()) return;
    const bool isFile = key.size() > 4 && lowered(key).ends_with(".wav");
    lastFile = isFile ? std::string(key) : table.fileFor(data, key);
    const Bytes& clip = load(lastFile);
    const bool queued = !clip.empty() && queueClick(atMenuVolume(clip, settings));
    guisound::log({area, detail, key, lastFile, !clip.empty(), queued});
}

void WavClip::play(const hpi::Vfs& data, const std::string& path, const Settings& settings) {
    stop();
    std::optional<audio::Pcm> sound = audio::loadSound(data, path);
    if (!sound) return;
    // Speech follows the master volume alone, without the effects volume that clicks also use.
    audio::applyLevel(sound->samples, settings.masterVol);
    device = openQueue(sound->rate, AUDIO_S16SYS, sound->channels, 2048);
    if (device)
        SDL_QueueAudio(device.id(), sound->samples.data(), static_cast<Uint32>(2 * sound->samples.size()));
}

}  // namespace vh
