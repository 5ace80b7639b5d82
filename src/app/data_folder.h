#pragma once

#include <functional>
#include <string>

namespace vh {
class SettingsStore;
}

namespace vh::app {

enum class DataDirSource { CommandLine, LocalDirectory, SavedSetting, Prompted };

// The installation that this run plays.
struct DataFolder {
    std::string path;
    DataDirSource source = DataDirSource::CommandLine;

    // Why the options cannot choose another; empty when they can.
    std::string lockedNote() const;
};

struct FolderPrompt {
    std::function<std::string(const std::string& title, const std::string& startFolder)> pick;
    std::function<void(const std::string& title, const std::string& text)> refuse;
};

// Takes the first that there is: the folder of the command line, the current folder if it is an installation,
// the saved one, the user's answer. Keeps the saved setting in step. Throws a StartFailure when there is
// none.
DataFolder resolveDataDir(const std::string& fromCommandLine, const std::string& currentFolder,
                          SettingsStore& settings, const FolderPrompt& prompt);

}  // namespace vh::app
