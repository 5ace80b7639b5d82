#include "ui/settings/settings_store.h"

#include "base/files.h"
#include "base/report.h"
#include "platform/replace_file.h"
#include "ui/settings/settings_text.h"

#include <SDL.h>
#include <fstream>
#include <utility>

namespace vh {
namespace {

std::optional<Settings> tryLoad(const std::filesystem::path& file) {
    try {
        const Bytes bytes = readFile(file);
        return parseSettings({reinterpret_cast<const char*>(bytes.data()), bytes.size()});
    } catch (const std::runtime_error&) {
        return std::nullopt;
    }
}

}  // namespace

std::filesystem::path settingsPath() {
    const std::unique_ptr<char, void (*)(void*)> folder(SDL_GetPrefPath("ZEruzeze", "ZERuzeze"), SDL_free);
    if (!folder || *folder == '\0') return {};
    return std::filesystem::path(reinterpret_cast<const char8_t*>(folder.get())) / "settings.ini";
}

SettingsStore::SettingsStore(std::filesystem::path settingsFile) : file(std::move(settingsFile)) {
    std::error_code ignored;
    found = !file.empty() &&
            std::filesystem::status(file, ignored).type() != std::filesystem::file_type::not_found;
    if (!found) return;
    const std::optional<Settings> loaded = tryLoad(file);
    unreadable = !loaded;
    if (loaded) value = *loaded;
    knownDataDir = value.dataDir;
    knownManifest = value.dataManifest;
}

Settings SettingsStore::valueToSave() {
    Settings result = value;
    const std::optional<Settings> stored = tryLoad(file);
    if (launchPacks != value.spRoom.gamePacks) launchPacks.reset();
    if (launchPacks) result.spRoom.gamePacks = stored ? stored->spRoom.gamePacks : std::vector<std::string>{};
    if (stored && hasKnownDataFolder()) {
        result.dataDir = stored->dataDir;
        result.dataManifest = stored->dataManifest;
    }
    return result;
}

bool SettingsStore::hasKnownDataFolder() const {
    return value.dataDir == knownDataDir && value.dataManifest == knownManifest;
}

void SettingsStore::followDataFolder() {
    const std::optional<Settings> stored = tryLoad(file);
    if (!stored || stored->dataDir.empty() || !hasKnownDataFolder()) return;
    value.dataDir = knownDataDir = stored->dataDir;
    value.dataManifest = knownManifest = stored->dataManifest;
}

SettingsStore::~SettingsStore() {
    if (unsaved && !save())
        logLine("settings: %s cannot be written, so the last changes are lost", utf8(file).c_str());
}

bool SettingsStore::canSave() const {
    if (file.empty()) return false;
    const std::filesystem::path trial = std::filesystem::path(file) += ".trial";
    const bool made = std::ofstream(trial).is_open();
    std::error_code ignored;
    std::filesystem::remove(trial, ignored);
    return made;
}

bool SettingsStore::save() {
    if (file.empty()) return false;
    unsaved = !replaceFile();
    return !unsaved;
}

bool SettingsStore::replaceFile() {
    if (unreadable) {  // it may hold the progress of a whole campaign
        std::error_code fault;
        std::filesystem::rename(file, std::filesystem::path(file) += ".bak", fault);
        if (fault && fault != std::errc::no_such_file_or_directory) return false;
        unreadable = false;
    }
    if (!platform::replaceTextFile(file, serializeSettings(valueToSave()))) return false;
    knownDataDir = value.dataDir;
    knownManifest = value.dataManifest;
    return true;
}

bool SettingsStore::saveDataFolderSetting(const std::string& dataDir, const std::string& dataManifest) {
    const std::string oldDir = std::exchange(value.dataDir, dataDir);
    const std::string oldManifest = std::exchange(value.dataManifest, dataManifest);
    if (save()) return true;
    value.dataDir = oldDir;
    value.dataManifest = oldManifest;
    return false;
}

}  // namespace vh
