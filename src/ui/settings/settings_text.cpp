#include "ui/settings/settings_text.h"

#include "base/ascii.h"
#include "base/stream_rates.h"
#include "base/strings.h"
#include "net/wire/pathfinding_mode.h"
#include "ui/settings/value_forms.h"

#include <algorithm>

namespace vh {
namespace {

using namespace value_form;

constexpr std::size_t longestList = 64;
constexpr std::size_t longestPackName = 128;
constexpr std::size_t longestMusicPath = 4096;
constexpr int lastMusicTrack = 99;

int frameCap(std::string_view text) {
    return integerOf(text) <= 0 ? 0 : std::clamp(integerOf(text), 30, 240);
}
int pathfinding(std::string_view text) {
    using enum net::PathfindingMode;
    return text == std::to_string(Rirozo) ? Rirozo : Retail;
}
int direction(std::string_view text) { return integerOf(text) < 0 ? -1 : 1; }
int streamFps(std::string_view text) { return integerOf(text) == 30 ? 30 : 60; }

int streamBitrate(std::string_view text) {
    const int kbps = integerOf(text);
    const bool offered =
        std::ranges::count(Settings::streamBitrates, kbps) || video::isYouTubeRecommendedKbps(kbps);
    return offered ? kbps : 6000;
}

int streamResolution(std::string_view text) {
    const std::string_view digits = text.starts_with('+') || text.starts_with('-') ? text.substr(1) : text;
    const bool whole = !digits.empty() && digits.find_first_not_of("0123456789") == std::string_view::npos;
    const int index = integerOf(text);
    return whole && index >= 0 && index <= 5 ? index : 5;
}

int benchmarkSpeed(std::string_view text) {
    const int speed = integerOf(text);
    return speed >= 100 ? 100 : speed > 0 ? 10 : 0;
}

struct DriverName {
    std::string read(std::string_view text) const { return renderdriver::normalize(text); }
    std::string write(const std::string& name) const { return name.empty() ? "auto" : name; }
};

struct HiddenUnits {
    int read(std::string_view text) const { return hiddenunits::parse(text); }
    std::string write(int mode) const {
        return mode == hiddenunits::off ? "off" : mode == hiddenunits::dots ? "dots" : "fade";
    }
};

struct GpuMemory {
    int read(std::string_view text) const { return parseGpuMemoryLimit(text); }
    std::string write(int limit) const {
        return limit == Settings::unlimitedGpuMemory ? "unlimited"
                                                     : std::to_string(snapGpuMemoryLimit(limit));
    }
};

struct SpeechLevel {
    int read(std::string_view text) const { return std::clamp(integerOf(text), 0, 2) * Settings::speechStep; }
    std::string write(int held) const {
        return std::to_string(std::clamp(held / Settings::speechStep, 0, 2));
    }
};

// The functions below name every key once, in the order of the file. `file` is a Reader or a Writer.

void displayKeys(auto& file, auto& s) {
    file.value("fullscreen", s.fullscreen, Flag{});
    file.value("vsync", s.vsync, Flag{});
    file.value("maxFps", s.maxFps, Rule{frameCap});
    file.value("renderer", s.renderer, DriverName{});
    file.value("ignoreDpiScaling", s.ignoreDpiScaling, Flag{});
    file.value("nativeWayland", s.nativeWayland, Words{{"auto", "on", "off"}});
    file.unlessZero("displayMode", s.displayMode, Words{{"", "x11-real", "x11-stretched", "wayland", "x11"}});
    file.unlessZero("displayScale", s.displayScale, OrZero{1.0F, 8.0F});
    file.unlessZero("displayX11Width", s.displayX11Width, OrZero{1, 65536});
    file.unlessZero("displayLogicalWidth", s.displayLogicalWidth, OrZero{1, 65536});
}

void interfaceKeys(auto& file, auto& s) {
    constexpr Range panelScale{0.5F, 4.0F};
    file.value("scorecardScale", s.scorecardScale, Range{0.5F, 2.0F});
    file.value("uiScale", s.uiScale, Range{0.5F, 2.0F});
    file.value("textureFilter", s.textureFilter, Clamped{0, 2});
    file.value("buildBarAlign", s.buildBarAlign, Range{0, 2});
    file.value("buildBarScale", s.buildBarScale, panelScale);
    file.value("hudSide", s.hudSide, Range{0, 1});
    file.value("minimapScale", s.minimapScale, panelScale);
    file.value("statsScale", s.statsScale, panelScale);
    file.value("ordersScale", s.ordersScale, panelScale);
    file.value("resourceBarAlign", s.resourceBarAlign, Range{0, 2});
    file.value("resourceBarScale", s.resourceBarScale, panelScale);
    file.value("idleBuilders", s.idleBuilders, Range{0, 3});
    file.value("idleBuildersScale", s.idleBuildersScale, panelScale);
    file.value("chatScale", s.chatScale, Clamped{0.5F, 3.0F});
    file.value("chatAlign", s.chatAlign, Clamped{0, 1});
    file.value("uiFont", s.uiFont, Words{{"modern", "classic"}});
}

void pictureKeys(auto& file, auto& s) {
    file.value("treeSway", s.treeSway, Flag{});
    file.value("tacticalDots", s.tacticalDots, Flag{});
    file.value("screenShake", s.screenShake, Flag{});
    file.value("tacticalDotsZoom", s.tacticalDotsZoom, Range{0, 100});
    file.value("hiddenUnits", s.hiddenUnits, HiddenUnits{});
    file.value("hiddenFadeOpacity", s.hiddenFadeOpacity, Clamped{0, 100});
    file.value("unitShadows", s.unitShadows, Flag{});
    file.value("gpuMemoryLimit", s.gpuMemoryLimit, GpuMemory{});
    file.value("smoothArt", s.smoothArt, Flag{});
    file.value("videoDeblock", s.videoDeblock, Flag{});
    file.value("healthBars", s.healthBars, Range{0, 2});
    file.value("statsPanel", s.statsPanel, Flag{});
    file.value("hoverCard", s.hoverCard, Flag{});
}

void soundKeys(auto& file, auto& s) {
    file.value("masterVol", s.masterVol, Range{0, 256});
    file.value("bgmVol", s.bgmVol, Range{0, 256});
    file.value("sfxVol", s.sfxVol, Range{0, 256});
    file.value("soundVoices", s.soundVoices, Range{8, 256});
    file.value("evenSoundLevels", s.evenSoundLevels, Flag{});
    file.value("playMovie", s.playMovie, Flag{});
    file.value("emgSoundEvery", s.emgSoundEvery, Range{1, 20});
    file.value("unitSpeech", s.unitSpeech, SpeechLevel{});
    file.value("unitChatText", s.unitChatText, SpeechLevel{});
    for (std::size_t channel = 0; channel < s.chanGain.size(); ++channel)
        file.value("chanGain" + std::to_string(channel), s.chanGain[channel], Range{0.0F, 1.0F});
}

void controlKeys(auto& file, auto& s) {
    file.value("mouseZoomSpeed", s.mouseZoomSpeed, Range{0.25F, 4.0F});
    file.value("edgeScrollSpeed", s.edgeScrollSpeed, Range{0.25F, 4.0F});
    file.value("edgeScroll", s.edgeScroll, Flag{});
    file.value("mouseZoom", s.mouseZoom, Flag{});
    file.value("cursorScale", s.cursorScale, Range{1, 8});
    file.value("hardwareCursor", s.hardwareCursor, Flag{});
    file.value("smoothMotion", s.smoothMotion, Flag{});
    file.value("simThreads", s.simThreads, Clamped{0, 128});
    file.value("simPin", s.simPin, Flag{});
    file.value("ccdPin", s.ccdPin, Flag{});
    file.value("ccdGame", s.ccdGame, Range{-1, 63});
    file.value("ccdServer", s.ccdServer, Range{-1, 63});
}

void streamKeys(auto& file, auto& s) {
    file.value("streamRememberKey", s.streamRememberKey, Flag{});
    file.value("streamLocalCopy", s.streamLocalCopy, Flag{});
    file.value("streamBitrate", s.streamBitrate, Rule{streamBitrate});
    file.value("streamResolution", s.streamResolution, Rule{streamResolution});
    file.value("streamFps", s.streamFps, Rule{streamFps});
    file.value("streamCpuEncoder", s.streamCpuEncoder, Flag{});
}

void voiceKeys(auto& file, auto& s) {
    file.value("voiceEnabled", s.voiceEnabled, Flag{});
    file.value("voiceActivation", s.voiceActivation, Flag{});
    file.value("voiceActivationLevel", s.voiceActivationLevel, Clamped{0, 100});
    file.value("voiceMicDevice", s.voiceMicDevice, Text{});
    file.value("voiceOutputSameAsGame", s.voiceOutputSameAsGame, Flag{});
    file.value("voiceOutputDevice", s.voiceOutputDevice, Text{});
    file.value("voiceMicVolume", s.voiceMicVolume, Clamped{0, 400});
    file.value("voiceMicEnabled", s.voiceMicEnabled, Flag{});
    file.value("voiceOutputVolume", s.voiceOutputVolume, Clamped{0, 100});
}

void roomKeys(auto& file, const std::string& prefix, auto& room) {
    file.value(prefix + "doubleSight", room.doubleSight, Flag{});
    file.value(prefix + "speedUnlock", room.speedUnlock, Flag{});
    file.value(prefix + "monarchExpendable", room.monarchExpendable, Flag{});
    file.value(prefix + "allowSpectators", room.allowSpectators, Flag{});
    file.value(prefix + "powerCodes", room.powerCodes, Flag{});
    file.value(prefix + "losTrue", room.losTrue, Flag{});
    file.value(prefix + "pathfindingMode", room.pathfindingMode, Rule{pathfinding});
    file.value(prefix + "unitCap", room.unitCap, Range{250, 2000});
    file.value(prefix + "fog", room.fog, Range{0, 2});
    file.value(prefix + "randomStarts", room.randomStarts, Range{0, 2});
    file.value(prefix + "map", room.map, Text{});
    file.value(prefix + "generated", room.generated, Flag{});
    file.value(prefix + "generator", room.generator, Text{});
    file.value(prefix + "mapSort", room.mapSort, Range{0, 2});
    file.value(prefix + "mapSortDir", room.mapSortDir, Rule{direction});
    file.packs(prefix + "gamePack", room.gamePacks);
}

void allKeys(auto& file, auto& s) {
    displayKeys(file, s);
    interfaceKeys(file, s);
    pictureKeys(file, s);
    soundKeys(file, s);
    controlKeys(file, s);
    file.value("playerName", s.playerName, Text{});
    file.value("accountName", s.accountName, Text{});
    streamKeys(file, s);
    file.value("audioDevice", s.audioDevice, Text{});
    file.music("customMusic.track", s.customMusic);
    voiceKeys(file, s);
    file.value("benchmarkPathfinding", s.benchmarkPathfinding, Rule{pathfinding});
    file.value("benchmarkSpeed", s.benchmarkSpeed, Rule{benchmarkSpeed});
    roomKeys(file, "spRoom.", s.spRoom);
    roomKeys(file, "mpRoom.", s.mpRoom);
    file.packs("mods.cosmeticPack", s.cosmeticPacks);
    file.list("knownServers", s.knownServers);
    file.value("dataDir", s.dataDir, Text{});
    file.value("dataManifest", s.dataManifest, Text{});
    file.chords("hotkey.", s.hotkeys);
    file.progress("campaigndone.", s.campaignDone);
}

class Reader {
  public:
    explicit Reader(std::string_view text) {
        for (const std::string_view line : piecesOf(text, '\n')) {
            const std::size_t equals = line.find('=');
            if (equals == std::string_view::npos || line.find('#') < equals) continue;
            const std::string_view key = withoutBlanks(line.substr(0, equals));
            std::string_view rest = line.substr(equals + 1);
            if (key != "dataDir") rest = rest.substr(0, rest.find('#'));  // a folder's name may hold one
            lines.push_back({key, withoutBlanks(rest)});
        }
    }

    template <class T>
    void value(std::string_view key, T& field, const auto& form) const {
        for (const Line& line : lines)
            if (line.key == key) field = static_cast<T>(form.read(line.value));
    }
    void unlessZero(std::string_view key, auto& field, const auto& form) const { value(key, field, form); }

    void packs(std::string_view key, std::vector<std::string>& names) const {
        for (const Line& line : lines) {
            if (line.key != key) continue;
            const std::string name = fromHex(line.value, longestPackName);
            const bool usable = !name.empty() && name.find_first_of("/\\\r\n") == std::string::npos;
            if (usable && names.size() < longestList && !std::ranges::count(names, name))
                names.push_back(name);
        }
    }
    void list(std::string_view key, std::vector<std::string>& entries) const {
        for (const Line& line : lines)
            if (line.key == key)
                for (const std::string_view entry : piecesOf(line.value, ','))
                    if (entries.size() < longestList) entries.emplace_back(entry);
    }
    void music(std::string_view prefix, std::map<int, std::string>& paths) const {
        for (const Line& line : family(prefix)) {
            const int track = integerOf(line.key);
            const std::string path = fromHex(line.value, longestMusicPath);
            if (track >= 1 && track <= lastMusicTrack && !path.empty()) paths[track] = path;
        }
    }
    void chords(std::string_view prefix, ChordOverrides& overrides) const {
        for (const Line& line : family(prefix)) overrides[std::string(line.key)] = line.value;
    }
    void progress(std::string_view prefix, std::map<std::string, std::set<int>>& won) const {
        for (const Line& line : family(prefix))
            for (const std::string_view number : piecesOf(line.value, ','))
                won[std::string(line.key)].insert(integerOf(number));
    }

  private:
    struct Line {
        std::string_view key, value;
    };

    // The lines whose key goes on after `prefix`, with the prefix taken off.
    std::vector<Line> family(std::string_view prefix) const {
        std::vector<Line> found;
        for (const Line& line : lines)
            if (line.key.size() > prefix.size() && line.key.starts_with(prefix))
                found.push_back({line.key.substr(prefix.size()), line.value});
        return found;
    }

    std::vector<Line> lines;
};

class Writer {
  public:
    std::string text = "# Varnholt engine settings\n";

    void value(std::string_view key, const auto& field, const auto& form) { line(key, form.write(field)); }
    void unlessZero(std::string_view key, const auto& field, const auto& form) {
        if (field > 0) value(key, field, form);
    }
    void packs(std::string_view key, const std::vector<std::string>& names) {
        for (const std::string& name : names) line(key, toHex(name));
    }
    void list(std::string_view key, const std::vector<std::string>& entries) {
        if (entries.empty()) return;
        std::string joined = entries.front();
        for (std::size_t i = 1; i < entries.size(); ++i) joined += ',' + entries[i];
        line(key, joined);
    }
    void music(const std::string& prefix, const std::map<int, std::string>& paths) {
        for (const auto& [track, path] : paths) line(prefix + std::to_string(track), toHex(path));
    }
    void chords(const std::string& prefix, const ChordOverrides& overrides) {
        for (const auto& [action, chord] : overrides) line(prefix + action, chord);
    }
    void progress(const std::string& prefix, const std::map<std::string, std::set<int>>& won) {
        for (const auto& [campaign, missions] : won) {
            std::vector<std::string> numbers;
            for (const int mission : missions) numbers.push_back(std::to_string(mission));
            list(prefix + campaign, numbers);
        }
    }

  private:
    // Some values come from servers and from game data. A line feed in one would write any key it liked.
    void line(std::string_view key, std::string_view content) {
        for (const std::string_view part : {key, std::string_view(" = "), content})
            for (const char c : part)
                if (c != '\n' && c != '\r' && c != '\0') text += c;
        text += '\n';
    }
};

}  // namespace

Settings parseSettings(std::string_view text) {
    Settings settings;
    const Reader reader(text);
    allKeys(reader, settings);
    return settings;
}

std::string serializeSettings(const Settings& settings) {
    Writer writer;
    allKeys(writer, settings);
    return writer.text;
}

}  // namespace vh
