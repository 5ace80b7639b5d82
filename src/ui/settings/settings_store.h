#pragma once

#include "ui/settings/settings.h"

#include <filesystem>
#include <optional>

namespace vh {

// Returns settings.ini in the user's preference folder, or an empty path when the system has no such folder.
std::filesystem::path settingsPath();

// The one Settings value of the program, and its file. Screens borrow the store, change `value` and call
// `save`; nobody keeps a copy to save later, which would undo what others changed meanwhile.
class SettingsStore {
  public:
    Settings value;

    // Holds the defaults and has no file: saving fails and writes nothing.
    SettingsStore() = default;
    // Loads the file. One that is missing or cannot be read leaves the defaults.
    explicit SettingsStore(std::filesystem::path settingsFile);
    // Tries once more what could not be saved, on a disk that was full.
    ~SettingsStore();
    SettingsStore(const SettingsStore&) = delete;
    SettingsStore& operator=(const SettingsStore&) = delete;

    // True when there was no file to load.
    bool firstStart() const { return !found; }

    // Whether new files can be made where the settings lie. Without that nothing outlasts the run: no
    // progress and no replay either.
    bool canSave() const;
    // Replaces the file in one step and says whether the new one is in place.
    bool save();
    // Saves a new data folder. When that fails, `value` keeps the old one.
    bool saveDataFolderSetting(const std::string& dataDir, const std::string& dataManifest);
    // Takes over the data folder that another client has saved since, if this one has not chosen its own.
    void followDataFolder();
    // Names the packs that the command line put into the single-player room for this run only. Until the
    // player changes them, saving keeps the packs that the file has.
    void setLaunchGameModPacks(std::optional<std::vector<std::string>> packs) {
        launchPacks = std::move(packs);
    }

    const std::filesystem::path& path() const { return file; }
    // The folder of the settings, which also holds replays, and the folder of recorded videos. Both are empty
    // without a file, and neither is created here.
    std::filesystem::path replayDir() const { return file.parent_path(); }
    std::filesystem::path videoDir() const {
        return replayDir().empty() ? replayDir() : replayDir() / "videos";
    }

  private:
    Settings valueToSave();
    bool replaceFile();
    bool hasKnownDataFolder() const;

    std::filesystem::path file;
    bool found = false;
    bool unreadable = false;
    bool unsaved = false;
    // The data folder that this process last read or wrote. While `value` still has it, the file's one
    // stands: another client may have chosen a new folder since.
    std::string knownDataDir, knownManifest;
    std::optional<std::vector<std::string>> launchPacks;
};

}  // namespace vh
