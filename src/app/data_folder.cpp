/*
 * Finds the installation to play and remembers it. `resolveDataDir` goes through the possible
 * sources in a fixed order and checks each with `isInstallation`. A folder from the command line,
 * the settings or the prompt passes through `remembered`, which updates the saved setting; the
 * current folder does not. The source is kept in the result, and `lockedNote` explains from it why
 * the options are overruled.
 */
#include "app/data_folder.h"

#include "app/start_failure.h"
#include "base/files.h"
#include "base/report.h"
#include "data/archives/installation.h"
#include "data/archives/virtual_path.h"
#include "platform/desktop.h"
#include "ui/settings/settings_store.h"

namespace vh::app {

namespace {

constexpr int mostPrompts = 6;

// An empty text means that no folder is known and is turned down before the disk is touched;
// `reason` is then left as it was.
bool isInstallation(const std::string& folder, std::string* reason = nullptr) {
    return !folder.empty() && hpi::validInstall(u8path(folder), reason);
}

// Who starts the game from an icon sees no error stream.
std::string ask(const FolderPrompt& prompt, const std::string& startFolder) {
    try {
        return prompt.pick("Select your Varnholt install folder", startFolder);
    } catch (const std::exception& error) {
        throw StartFailure(std::string("no Varnholt data folder: ") + error.what() + "; name it with --data",
                           "Varnholt needs its game data",
                           std::string("This program plays the data of your own installation, and has not "
                                       "found it. You could show it the folder, but ") +
                               error.what() + ".\n\nYou can also name it yourself:\nvhclient --data FOLDER");
    }
}

DataFolder remembered(const std::string& folder, DataDirSource source, SettingsStore& settings) {
    const std::string manifest = hpi::rootManifest(u8path(folder));
    // Saves only if the folder or its manifest differs, so an ordinary start writes nothing, while
    // changed contents in the same folder are noted.
    if (!platform::sameFolder(folder, settings.value.dataDir) || manifest != settings.value.dataManifest)
        settings.saveDataFolderSetting(folder, manifest);
    return {folder, source};
}

}  // namespace

std::string DataFolder::lockedNote() const {
    if (source == DataDirSource::CommandLine)
        return "Set by --data on the command line, which overrides this setting.";
    if (source == DataDirSource::LocalDirectory)
        return "Started from inside a game folder, which is always used first.";
    return {};
}

DataFolder resolveDataDir(const std::string& fromCommandLine, const std::string& currentFolder,
                          SettingsStore& settings, const FolderPrompt& prompt) {
    std::string reason;
    if (!fromCommandLine.empty()) {
        // A wrong folder on the command line ends the start. Falling through to another source
        // would play data that the user did not ask for.
        if (!isInstallation(fromCommandLine, &reason))
            throw StartFailure("data: " + fromCommandLine + ": " + reason);
        // The next start may be from another folder.
        const auto whole = (u8path(currentFolder) / u8path(fromCommandLine)).lexically_normal();
        // From /games/old the argument ../main is kept as /games/main. An absolute argument
        // replaces the current folder altogether.
        return remembered(utf8(whole), DataDirSource::CommandLine, settings);
    }
    if (isInstallation(currentFolder)) {
        logLine("data: using the local directory %s", currentFolder.c_str());
        // Leaves the saved setting alone: this choice holds only for starts from this folder.
        return {currentFolder, DataDirSource::LocalDirectory};
    }
    // May be empty or no longer valid; it still serves as the folder where the prompt opens.
    const std::string saved = settings.value.dataDir;
    if (isInstallation(saved)) return remembered(saved, DataDirSource::SavedSetting, settings);

    for (int attempt = 0; attempt < mostPrompts; ++attempt) {
        const std::string answer = ask(prompt, saved);
        // An empty answer means that the user gave up, which leads to the exception below just as
        // six refused folders do.
        if (answer.empty()) break;
        if (isInstallation(answer, &reason)) return remembered(answer, DataDirSource::Prompted, settings);
        prompt.refuse("Not a game folder", "That folder isn't a Varnholt install (" + reason +
                                               "). Choose the folder that contains varnho1.hpi (for example "
                                               "the installation of a game store).");
    }
    throw StartFailure("no Varnholt data folder selected -- exiting");
}

}  // namespace vh::app
