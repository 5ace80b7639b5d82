#include "base/files.h"
#include "tests/support/temp_folder.h"
#include "ui/settings/fullscreen.h"
#include "ui/settings/hotkeys.h"
#include "ui/settings/settings_store.h"
#include "ui/settings/settings_text.h"

#include <SDL.h>
#include <algorithm>
#include <gtest/gtest.h>

namespace vh {
namespace {

TEST(SettingsText, TheDefaultsHaveTheirKnownText) {
    const std::string text = serializeSettings({});
    EXPECT_EQ(std::ranges::count(text, '\n'), 117);
    EXPECT_EQ(text.size(), 2139U);
    EXPECT_EQ(parseSettings(text), Settings{});
}

TEST(SettingsText, WhatIsReadComesBackInItsValidForm) {
    const std::pair<const char*, const char*> cases[] = {
        {"vsync=0 # off\r", "vsync = 0"},
        {"# vsync = 0", "vsync = 1"},
        {"vsync = TRUE", "vsync = 0"},
        {"maxFps = 10", "maxFps = 30"},
        {"maxFps = abc", "maxFps = 0"},
        {"uiScale = nan", "uiScale = 0.5"},
        {"uiScale = 125e-2x", "uiScale = 1.25"},
        {"masterVol = 99999999999999999999", "masterVol = 256"},
        {"renderer = Direct3D11", "renderer = direct3d11"},
        {"renderer = open-gl", "renderer = auto"},
        {"displayScale = 1.5\ndisplayMode = wayland\ndisplayX11Width = 70000",
         "displayMode = wayland\ndisplayScale = 1.5\nscorecardScale = 1"},
        {"gpuMemoryLimit = 2560", "gpuMemoryLimit = 2048"},
        {"gpuMemoryLimit = +512", "gpuMemoryLimit = 1280"},
        {"gpuMemoryLimit = Unlimited", "gpuMemoryLimit = unlimited"},
        {"unitChatText = 9", "unitChatText = 2"},
        {"streamBitrate = 17000", "streamBitrate = 17000"},
        {"streamBitrate = 17001", "streamBitrate = 6000"},
        {"streamResolution = 4x", "streamResolution = 5"},
        {"dataDir = /a#b", "dataDir = /a#b"},
        {"playerName = a#b", "playerName = a"},
        {"customMusic.track07 = 2f61\ncustomMusic.track100 = 61",
         "audioDevice = \ncustomMusic.track7 = 2f61\nvoiceEnabled = 0"},
        {"mpRoom.gamePack=61\nmpRoom.gamePack=61\nmpRoom.gamePack=4A\nmpRoom.gamePack=2f",
         "mpRoom.mapSortDir = 1\nmpRoom.gamePack = 61\ndataDir = "},
        {"knownServers = a,, b\nknownServers = c", "knownServers = a, b,c"},
        {"campaigndone.x = 3,1,3", "campaigndone.x = 1,3"}};
    for (const auto& [read, written] : cases)
        EXPECT_NE(serializeSettings(parseSettings(read)).find('\n' + std::string(written) + '\n'),
                  std::string::npos)
            << read;
}

TEST(SettingsText, ANameFromAServerCannotWriteOtherKeys) {
    Settings settings;
    settings.accountName = "x\nknownServers = evil";
    EXPECT_TRUE(parseSettings(serializeSettings(settings)).knownServers.empty());
}

TEST(Fullscreen, GivesTheWindowItsSizeBack) {
    SDL_setenv("SDL_VIDEODRIVER", "dummy", 1);
    ASSERT_EQ(SDL_InitSubSystem(SDL_INIT_VIDEO), 0) << SDL_GetError();
    SDL_Window* const window = SDL_CreateWindow("", 40, 40, 640, 480, SDL_WINDOW_RESIZABLE);
    for (const bool on : {true, false}) {
        applyFullscreen(window, on);
        int width = 0, height = 0;
        SDL_GetWindowSize(window, &width, &height);
        EXPECT_EQ(width == 640 && height == 480, !on) << width << " x " << height;
    }
    SDL_QuitSubSystem(SDL_INIT_VIDEO);  // It takes the window along.
}

TEST(SettingsStore, KeepsTheDataFolderThatAnotherClientChose) {
    const test::TempFolder folder;
    SettingsStore first(folder.path / "settings.ini"), second(first.path());
    EXPECT_TRUE(first.firstStart());
    EXPECT_TRUE(first.canSave());
    EXPECT_TRUE(std::filesystem::is_empty(folder.path));
    ASSERT_TRUE(second.saveDataFolderSetting("/new", "1"));
    first.value.playerName = "Ada";
    ASSERT_TRUE(first.save() && first.save());
    const SettingsStore later(first.path());
    EXPECT_FALSE(later.firstStart());
    EXPECT_EQ(later.value.dataDir, "/new");
    EXPECT_EQ(later.value.playerName, "Ada");

    first.followDataFolder();
    EXPECT_EQ(first.value.dataDir, "/new");
    first.value.dataDir = "/mine";
    first.followDataFolder();
    EXPECT_EQ(first.value.dataDir, "/mine");
}

TEST(SettingsStore, PacksOfTheCommandLineAreNotSavedUntilThePlayerChangesThem) {
    const test::TempFolder folder;
    SettingsStore store(folder.write("settings.ini", "spRoom.gamePack = 61"));
    store.setLaunchGameModPacks(store.value.spRoom.gamePacks = {"once"});
    for (const auto& [chosen, saved] : {std::pair{"once", "a"}, {"other", "other"}, {"once", "once"}}) {
        store.value.spRoom.gamePacks = {chosen};
        ASSERT_TRUE(store.save());
        EXPECT_EQ(SettingsStore(store.path()).value.spRoom.gamePacks, std::vector<std::string>{saved});
    }
}

TEST(SettingsStore, WhatCouldNotBeReadIsSetAsideAndAFailedSaveChangesNothing) {
    const test::TempFolder folder;
    folder.write("settings.ini/inside", "precious");
    SettingsStore store(folder.path / "settings.ini");
    EXPECT_FALSE(store.firstStart());
    EXPECT_TRUE(store.save());
    EXPECT_EQ(readFile(folder.path / "settings.ini.bak/inside").size(), 8U);

    SettingsStore homeless(folder.path / "missing/settings.ini");
    EXPECT_FALSE(homeless.canSave());
    EXPECT_FALSE(homeless.saveDataFolderSetting("/new", "1"));
    EXPECT_EQ(homeless.value.dataDir, "");
}

TEST(SettingsStore, WhatCouldNotBeSavedIsTriedAgainAtTheEnd) {
    const test::TempFolder folder;
    const std::filesystem::path file = folder.path / "full/settings.ini";
    {
        SettingsStore store(file);
        store.value.playerName = "Ada";
        EXPECT_FALSE(store.save());
        std::filesystem::create_directory(file.parent_path());
    }
    EXPECT_EQ(SettingsStore(file).value.playerName, "Ada");
}

TEST(Hotkeys, EveryKeyThatCanBeBoundSurvivesTheFile) {
    std::vector<int> keys{0xE4};
    for (int key = '!'; key <= 'z'; ++key) keys.push_back(key);
    for (int code = SDL_SCANCODE_CAPSLOCK; code < SDL_NUM_SCANCODES; ++code)
        keys.push_back(SDL_SCANCODE_TO_KEYCODE(code));
    for (const int key : keys) {
        const KeyChord chord{key, KeyChord::alt};
        if (!chordCanBeStored(chord)) continue;
        Settings settings;
        setChordOverride(settings.hotkeys, Act::Guard, chord);
        Hotkeys loaded;
        loaded.load(parseSettings(serializeSettings(settings)).hotkeys);
        EXPECT_EQ(loaded.match(key, KMOD_RALT | KMOD_NUM), Act::Guard) << chordName(chord);
    }
    for (const int key : {int{'+'}, int{'#'}, 0xE4, int{SDLK_KP_PLUS}, int{SDLK_KP_PLUSMINUS}})
        EXPECT_TRUE(chordCanBeStored({key, 0})) << key;
}

TEST(Hotkeys, OverridesThatDoNotParseLeaveTheDefault) {
    for (const auto& [text, name] : {std::pair{"shift+ctrl+d", "Ctrl+Shift+D"},
                                     {"NONE", "UNBOUND"},
                                     {"none", "M"},
                                     {"Ctrl+", "M"},
                                     {"A+B", "B"}})
        EXPECT_EQ(chordName(effectiveChord({{"order.move", text}}, Act::Move)), name);
}

TEST(Hotkeys, PushToTalkYieldsToAnExactChordAndTypingKeepsItsLetters) {
    Hotkeys keys;
    EXPECT_TRUE(keys.pushToTalkPress(SDLK_SPACE, KMOD_LCTRL));
    keys.load({{"order.stop", "Ctrl+Space"}});
    EXPECT_FALSE(keys.pushToTalkPress(SDLK_SPACE, KMOD_LCTRL));
    EXPECT_FALSE(fullscreenPress({{"view.fullscreen", "Q"}}, SDLK_q, 0, true));
    EXPECT_TRUE(fullscreenPress({}, SDLK_F11, 0, true));
}

}  // namespace
}  // namespace vh
