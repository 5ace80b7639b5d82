/*
 * Lets the user choose another data folder, and shows the one in use with a status line. A click
 * starts a background task that asks for a folder and checks it; poll collects the answer on the
 * caller's thread and saves it. A saved folder that differs from the one in use awaits a restart.
 * The task copies the dialog function and the start path, as it may outlive this object.
 */
#include "ui/options/folder_choice.h"

#include "base/files.h"
#include "base/report.h"
#include "base/strings.h"
#include "data/archives/installation.h"
#include "data/archives/virtual_path.h"
#include "platform/desktop.h"
#include "ui/options/background_task.h"
#include "ui/options/look.h"
#include "ui/settings/settings_store.h"
#include "ui/text/text.h"

namespace vh::options {
namespace {

using namespace look;

Rect changeButton(const Control& row) { return row.boxOf(96); }

std::string withPath(const std::string& words, const std::string& path, float width) {
    return words + fitPath(path, noteSize, width - uiTextWidth(words, noteSize));
}

}  // namespace

// Shortens a path from the left until it fits, keeping its end after three dots. The loop's length
// is the size in bytes that the result aims at, dots included.
std::string fitPath(const std::string& path, float size, float width) {
    constexpr std::size_t dots = 3;
    if (path.size() > dots && uiTextWidth(path, size) <= width) return path;
    for (std::size_t length = path.size(); length-- > dots + 1;) {
        // Moves past UTF-8 continuation bytes, so that no character is split.
        std::size_t cut = path.size() - (length - dots);
        while (cut < path.size() && (path[cut] & 0xC0) == 0x80) ++cut;
        // Starts at a folder boundary if one is near. The path /home/me/games/install is first cut
        // at 4, then at the slash at 5, which gives .../me/games/install. With no separator left,
        // npos makes the difference huge and the cut stays.
        if (const std::size_t separator = path.find_first_of("/\\", cut); separator - cut < length / 3)
            cut = separator;
        const std::string candidate = "..." + path.substr(cut);
        if (uiTextWidth(candidate, size) <= width) return candidate;
    }
    return "...";
}

FolderChoice::FolderChoice(SettingsStore& settings, const DataFolderRow& folder)
    : store(settings), shown(folder) {}
FolderChoice::~FolderChoice() = default;

void FolderChoice::click(const Control& row, SDL_FPoint point) {
    if (locked() || task || !changeButton(row).holds(point)) return;
    failure.clear();
    const PathDialog ask = shown.pick ? shown.pick : platform::pickDirectory;
    const std::string start = store.value.dataDir.empty() ? shown.current : store.value.dataDir;
    task = std::make_unique<BackgroundTask<Answer>>([ask, start](const StopToken& stop) -> Answer {
        // An exception would otherwise come out of take() on the main thread, so it becomes a
        // message here.
        try {
            const std::string path = ask("Select your Varnholt install folder", start, stop);
            // An empty path gives an answer without a problem, so no error is shown.
            if (path.empty()) return {};
            std::string reason;
            if (hpi::validInstall(u8path(path), &reason)) return {path, hpi::rootManifest(u8path(path))};
            return {.problem = "NOT A GAME FOLDER (" + (reason.empty() ? "no game data" : reason) + ")."};
        } catch (const std::exception& error) {
            return {.problem = raised(error.what()) + "."};
        }
    });
}

// Returns true when the answer leaves a saved folder that awaits a restart. A failed pick or save
// returns false, even if an earlier choice still waits.
bool FolderChoice::poll() {
    const std::optional<Answer> answer = task ? task->take() : std::nullopt;
    if (!answer) return false;
    task.reset();
    failure = answer->problem;
    if (answer->path.empty()) return false;
    // The folder that is already saved is not written again.
    if (platform::sameFolder(answer->path, store.value.dataDir)) return awaitsRestart();
    if (!store.saveDataFolderSetting(answer->path, answer->manifest)) {
        failure = "COULD NOT SAVE THE SETTING.";
        return false;
    }
    logLine("options: data folder set to %s%s", answer->path.c_str(),
            awaitsRestart() ? " (restart required)" : "");
    return awaitsRestart();
}

bool FolderChoice::awaitsRestart() const {
    return !store.value.dataDir.empty() && !platform::sameFolder(store.value.dataDir, shown.current);
}

// The first case that holds wins, so a failure hides a pending restart until a new choice begins.
std::string FolderChoice::statusText(float width) const {
    if (task) return "CHOOSING A FOLDER...";
    if (locked()) return shown.lockReason;
    if (!failure.empty()) return failure + " KEPT THE CURRENT ONE.";
    if (awaitsRestart()) return withPath("RESTART TO USE: ", store.value.dataDir, width);
    return "SHARED WITH PLOTWRIGHT. A NEW FOLDER IS LOADED BY RESTARTING THE GAME.";
}

SDL_Color FolderChoice::statusColour() const {
    if (locked()) return {150, 155, 170, 255};
    if (!failure.empty()) return errorColour;
    return task || awaitsRestart() ? warning : quiet;
}

void FolderChoice::draw(Gpu& gpu, const Control& row) const {
    constexpr BoxColours lockedField{{30, 33, 42, 255}, dimEdge, {120, 126, 140, 255}};
    const Rect &area = row.rect, button = changeButton(row);
    // The field takes what the button and a gap of 8 leave, but at least 60: a boxWidth of 400
    // gives 296.
    const float width = std::max(row.boxWidth - button.w - 8, 60.0F);
    const Rect box(button.x - 8 - width, button.y, width, button.h);
    const BoxColours& colours = locked() ? lockedField : fileField;
    drawBox(gpu, box, colours);
    textInLine(gpu, fitPath(shown.current, valueSize, box.w - 12), box.x + 6, box, valueSize, colours.text);
    drawButton(gpu, button, "CHANGE", labelSize, locked() || task ? disabled : field);
    const FittedText status = uiTextFitted(statusText(area.w), noteSize, area.w);
    uiText(gpu, status.text, area.x, area.y + 38, status.size, statusColour());
    // Appending an empty path adds the trailing separator.
    if (!store.path().empty())
        uiText(gpu, withPath("SETTINGS AND REPLAYS: ", utf8(store.replayDir() / ""), area.w), area.x,
               area.y + 56, noteSize, quiet);
}

}  // namespace vh::options
