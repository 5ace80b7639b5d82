/*
 * Lets the player assign a file to a music track and tells in each row how that stands. A click on
 * CHOOSE starts a background task that asks for a path and tries the file; the owner has to keep
 * calling `poll`, which puts the answer into the map. The task works on copies, so the map and the
 * other members stay with the owner's thread. `statusOf` works out the text of a row from them
 * each time it is drawn.
 */
#include "ui/options/music_choice.h"

#include "base/files.h"
#include "base/report.h"
#include "base/strings.h"
#include "data/archives/virtual_path.h"
#include "platform/desktop.h"
#include "ui/options/background_task.h"
#include "ui/options/look.h"
#include "ui/text/text.h"

namespace vh::options {
namespace {

using namespace look;

constexpr float buttonGap = 8;

Rect clearButton(const Control& row) { return row.boxOf(80); }

Rect chooseButton(const Control& row) {
    const Rect clear = clearButton(row);
    return {clear.x - buttonGap - 100, clear.y, 100, clear.h};
}

std::string askSystem(const std::string& title, const std::string& folder, const StopToken& stop) {
    return platform::pickFile(title, folder.empty() ? "" : folder + "/", "Audio files",
                              {"*.wav", "*.mp3", "*.flac", "*.ogg"}, stop);
}

// This form of `exists` throws when the file system cannot answer, for instance for lack of
// rights. Such a file counts as missing, and drawing goes on.
bool isPresent(const std::string& path) {
    try {
        return std::filesystem::exists(u8path(path));
    } catch (const std::filesystem::filesystem_error&) {
        return false;
    }
}

// Returns why the file will not play, or nothing.
std::string trial(const std::string& path) {
    std::error_code notAFile;
    // A missing file sets the error code instead of throwing. The size is checked before the file
    // is read, so that an overlong one is not loaded into memory.
    const std::uintmax_t size = std::filesystem::file_size(u8path(path), notAFile);
    if (notAFile || size == 0) return "cannot read the file";
    if (size > audio::maxTrackBytes) return "track too long";
    std::string problem;
    return music::decode(readFile(u8path(path)), audio::outputRate, &problem) ? "" : problem;
}

}  // namespace

MusicChoice::MusicChoice(std::map<int, std::string>& customMusic, PathDialog dialog)
    : files(customMusic), ask(dialog ? std::move(dialog) : askSystem) {}
// Defined here because the header only declares `BackgroundTask`, and the `unique_ptr` needs the
// complete type to delete it.
MusicChoice::~MusicChoice() = default;

bool MusicChoice::click(const Control& row, SDL_FPoint point) {
    if (clearButton(row).holds(point)) {
        unplayable.erase(row.slot);
        // False when the track had no file, so that the caller does not save an unchanged map.
        return files.erase(row.slot) != 0;
    }
    // A running task blocks a second dialog for every track. CLEAR is handled above and still
    // works meanwhile.
    if (task || !chooseButton(row).holds(point)) return false;
    pickedTrack = row.slot;
    noDialog.clear();
    // Everything is captured by value, since the rows may be rebuilt while the dialog is open.
    // Exceptions become text: one from the dialog leaves the path empty and ends up in `noDialog`,
    // one from the trial marks the chosen file as unplayable.
    task = std::make_unique<BackgroundTask<Answer>>([dialog = ask, title = "MUSIC FOR " + row.label,
                                                     folder = startFolder(row.slot)](const StopToken& stop) {
        Answer answer;
        try {
            answer.path = dialog(title, folder, stop);
            if (!answer.path.empty() && !isStopped(stop)) answer.problem = trial(answer.path);
        } catch (const std::exception& error) {
            answer.problem = error.what();
        }
        return answer;
    });
    return false;
}

bool MusicChoice::poll() {
    const std::optional<Answer> answer = task ? task->take() : std::nullopt;
    if (!answer) return false;
    task.reset();
    // No path and no problem means that nothing was chosen: the track keeps the file it had and
    // the row shows no error.
    if (answer->path.empty()) {
        noDialog = answer->problem;
        return false;
    }
    const bool plays = answer->problem.empty();
    // A file that failed its trial is entered too, and its row then says so. For one that plays,
    // the empty text in `unplayable` replaces an earlier failure.
    files[pickedTrack] = answer->path;
    unplayable[pickedTrack] = plays ? "" : answer->path;
    logLine("options: custom music for track %d: %s%s%s", pickedTrack, answer->path.c_str(),
            plays ? "" : " -- will not play: ", answer->problem.c_str());
    return true;
}

std::string MusicChoice::startFolder(int track) const {
    if (files.empty()) return {};
    // A track without a file borrows the folder of the highest track that has one: if only track 7
    // has `/songs/a.ogg`, track 3 starts in `/songs`.
    const std::string& example = files.contains(track) ? files.at(track) : files.rbegin()->second;
    const std::size_t separator = example.find_last_of("/\\");
    return separator == std::string::npos ? "" : example.substr(0, separator);
}

MusicChoice::Status MusicChoice::statusOf(int track) const {
    if (track == pickedTrack && !noDialog.empty()) return {raised(noDialog), errorColour};
    if (!files.contains(track)) return {"ORIGINAL", {120, 126, 140, 255}};
    // Without a separator `find_last_of` gives npos, and npos + 1 wraps to 0, so the whole path is
    // the name.
    const std::string &path = files.at(track), name = path.substr(path.find_last_of("/\\") + 1);
    if (!isPresent(path)) return {"MISSING: " + name, errorColour};
    // The paths are compared because the map can change by other ways, such as a reset of the
    // page. A failure noted for an earlier file then no longer counts.
    if (unplayable.contains(track) && unplayable.at(track) == path)
        return {"WILL NOT PLAY: " + name, errorColour};
    return {name, field.text};
}

void MusicChoice::draw(Gpu& gpu, const Control& row) const {
    const Rect choose = chooseButton(row);
    Rect box = row.box();
    box.w = std::max(choose.x - buttonGap - box.x, 60.0F);
    const Status status = statusOf(row.slot);
    drawBox(gpu, box, fileField);
    textInLine(gpu, uiTextFit(status.text, valueSize, box.w - 12, true), box.x + 6, box, valueSize,
               status.colour);
    // Only the row that is waiting shows the dots, but CHOOSE is greyed in all rows, as `click`
    // ignores it there too.
    drawButton(gpu, choose, task && pickedTrack == row.slot ? "..." : "CHOOSE", labelSize,
               task ? disabled : field);
    drawButton(gpu, clearButton(row), "CLEAR", labelSize, files.contains(row.slot) ? field : disabled);
}

}  // namespace vh::options
