#pragma once

#include <array>
#include <cstdint>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace vh {

// Chord texts by the settings key of their action. An action without an entry has its default chord.
using ChordOverrides = std::map<std::string, std::string>;

// Everything that the player can choose and that outlasts a run. It is a plain value and checks nothing on
// assignment; loading brings every field into the range that its comment gives. No secret ever belongs here.
struct Settings {
    // The rules that a room was last created with. The next room of the same kind starts with them.
    struct RoomPrefs {
        bool doubleSight = false;
        bool speedUnlock = false;
        bool monarchExpendable = false;
        bool allowSpectators = true;
        bool powerCodes = false;
        bool losTrue = true;
        std::uint8_t pathfindingMode = 0;  // net::PathfindingMode
        int unitCap = 2000;                // 250 to 2000
        int fog = 1;                       // 0 to 2
        int randomStarts = 0;              // 0 to 2
        std::string map;
        bool generated = false;
        std::string generator;
        int mapSort = 0;     // 0 to 2
        int mapSortDir = 1;  // 1 or -1
        std::vector<std::string> gamePacks;

        bool operator==(const RoomPrefs&) const = default;
    };

    static constexpr std::array<int, 9> streamBitrates{3000,  6000,  9000,  12000, 20000,
                                                       30000, 45000, 60000, 80000};
    static constexpr std::array<int, 8> gpuMemoryLimits{512, 768, 1024, 1280, 1536, 2048, 3072, 4096};
    static constexpr int defaultGpuMemory = 1280;
    static constexpr int unlimitedGpuMemory = -1;
    // `unitSpeech` and `unitChatText` hold their level (off, medium, full) times this step.
    static constexpr int speechStep = 5;
    static constexpr int classicFont = 1;

    // The display.
    bool fullscreen = true;
    bool vsync = true;
    int maxFps = 60;       // the cap without vsync: 30 to 240, or 0 for none
    std::string renderer;  // a driver's name in normal form; empty for the automatic choice
    bool ignoreDpiScaling = true;
    // Other builds act on these five. This one only writes them back as it read them.
    int nativeWayland = 0;
    int displayMode = 0;
    float displayScale = 0;
    int displayX11Width = 0;
    int displayLogicalWidth = 0;

    // The interface.
    float scorecardScale = 1;  // 0.5 to 2
    float uiScale = 1;         // 0.5 to 2
    int textureFilter = 2;     // 0 to 2
    int buildBarAlign = 1;     // 0 to 2
    float buildBarScale = 1;   // 0.5 to 4, as are the next five scales
    float minimapScale = 1;
    int hudSide = 1;  // 0 left, 1 right
    float statsScale = 1;
    float ordersScale = 1;
    int resourceBarAlign = 1;  // 0 to 2
    float resourceBarScale = 1;
    int idleBuilders = 2;  // 0 to 3
    float idleBuildersScale = 0.5F;
    float chatScale = 1;  // 0.5 to 3
    int chatAlign = 1;    // 0 or 1
    int uiFont = 0;       // 0 modern, 1 classic

    // The picture of the world.
    bool treeSway = true;
    bool tacticalDots = true;
    int tacticalDotsZoom = 0;    // 0 to 100
    int hiddenUnits = 2;         // a mode of `hiddenunits`
    int hiddenFadeOpacity = 50;  // percent
    bool screenShake = false;
    bool videoDeblock = true;
    bool smoothArt = true;
    int gpuMemoryLimit = defaultGpuMemory;  // MiB
    bool unitShadows = true;
    int healthBars = 1;  // 0 to 2
    bool hoverCard = true;
    bool statsPanel = true;

    // Sound. The three volumes go from 0 to 256.
    int masterVol = 256;
    int bgmVol = 256;
    int sfxVol = 256;
    // Front left and right, centre, sub, rear left and right, side left and right; each 0 to 1.
    std::array<float, 8> chanGain{1, 1, 1, 1, 1, 1, 1, 1};
    int soundVoices = 32;   // 8 to 256
    int emgSoundEvery = 1;  // 1 to 20
    bool playMovie = true;  // the second intro movie has not been shown yet
    bool evenSoundLevels = true;
    int unitSpeech = 2 * speechStep;
    int unitChatText = speechStep;
    std::string audioDevice;                 // empty for the system's default
    std::map<int, std::string> customMusic;  // a file for each replaced track, 1 to 99

    // Voice chat.
    bool voiceEnabled = false;
    bool voiceActivation = false;
    int voiceActivationLevel = 15;  // 0 to 100
    std::string voiceMicDevice;
    bool voiceOutputSameAsGame = true;
    std::string voiceOutputDevice;
    int voiceMicVolume = 100;  // percent, up to 400
    bool voiceMicEnabled = true;
    int voiceOutputVolume = 100;  // percent

    // Camera and pointer.
    float mouseZoomSpeed = 1;   // 0.25 to 4
    float edgeScrollSpeed = 1;  // 0.25 to 4
    bool edgeScroll = true;
    bool mouseZoom = true;
    int cursorScale = 1;  // 1 to 8
    bool hardwareCursor = true;
    bool smoothMotion = true;

    // Processors.
    int simThreads = 0;  // up to 128; 0 is automatic
    bool simPin = false;
    bool ccdPin = false;
    int ccdGame = -1;  // a group of cores up to 63; -1 is automatic
    int ccdServer = -1;

    std::string playerName;
    std::string accountName;

    // Streaming.
    bool streamRememberKey = false;
    bool streamLocalCopy = false;
    int streamBitrate = 6000;  // kbit/s
    int streamResolution = 5;  // 0 to 5
    int streamFps = 60;        // 30 or 60
    bool streamCpuEncoder = false;

    RoomPrefs spRoom;
    RoomPrefs mpRoom;
    std::uint8_t benchmarkPathfinding = 0;  // net::PathfindingMode
    int benchmarkSpeed = 10;                // 0, 10 or 100
    std::vector<std::string> cosmeticPacks;
    std::vector<std::string> knownServers;
    std::string dataDir;
    std::string dataManifest;
    ChordOverrides hotkeys;
    std::map<std::string, std::set<int>> campaignDone;  // the missions won, by campaign

    bool operator==(const Settings&) const = default;
};

// Returns a copy in which the use of processors is back at its defaults.
Settings gameDefaults(const Settings& settings);

// Returns the nearest offered limit, the smaller one on a tie. -1 stays; 0 and less give the default.
int snapGpuMemoryLimit(int mebibytes);
// Reads "unlimited" or a whole number of MiB. Anything else gives the default.
int parseGpuMemoryLimit(std::string_view text);

namespace hiddenunits {
constexpr int off = 0, dots = 1, fade = 2;
// Reads "off", "dots" or their numbers. Any other text means fading.
int parse(std::string_view text);
}  // namespace hiddenunits

namespace renderdriver {
// Returns the trimmed, lower-case name of a driver; empty for "auto" and for what cannot be a name.
std::string normalize(std::string_view text);
}  // namespace renderdriver

}  // namespace vh
