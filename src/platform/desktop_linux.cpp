/*
 * Lets the user choose a path by running zenity or kdialog as a child process and reading what it
 * prints. pickDirectory and pickFile phrase the same question for both programs, askFirstInstalled
 * starts the first one that it finds and can run, and answerOf waits for the answer. The wait
 * wakes regularly, so that quitting or the stop token can end the dialog.
 */
#include "base/report.h"
#include "platform/desktop.h"
#include "platform/desktop_system.h"
#include "platform/process.h"
#include "platform/quit.h"

#include <stdexcept>

namespace vh::platform {

const system::FileNames system::fileNames{"", ':', false};

namespace {

struct Dialog {
    const char* program;
    std::vector<std::string> arguments;
};

std::string answerOf(Process& dialog, const StopToken& stop) {
    std::string answer;
    // Waits in steps of 50 ms and collects the output between them, so that it does not pile up
    // until the dialog ends.
    while (!dialog.wait(std::chrono::milliseconds(50)) && !quitRequested() && !isStopped(stop))
        answer += dialog.readOutput();
    // Reached when the dialog has ended by itself and also when it must be ended now. A result
    // other than 0 discards what was read.
    if (dialog.stop() != 0) return {};
    // Takes what was printed after the last turn of the loop.
    answer += dialog.readOutput();
    // Removes only the one line end that the program adds, since a file name may itself end in
    // one.
    if (answer.ends_with('\n')) answer.pop_back();
    return answer;
}

// The desktop has no dialogs of its own here, only programs that show them.
std::string askFirstInstalled(std::initializer_list<Dialog> dialogs, const StopToken& stop) {
    // The order is by program first: zenity is sought in all folders before kdialog is tried.
    for (const Dialog& dialog : dialogs)
        for (const std::filesystem::path& folder : programFolders()) {
            // With an error code, a folder that cannot be read counts as one without the program
            // instead of throwing.
            std::error_code unreadable;
            if (!std::filesystem::is_regular_file(folder / dialog.program, unreadable)) continue;
            try {
                Process shown(folder / dialog.program, dialog.arguments, {.capture = Capture::Output});
                // An empty answer returns too, so cancelling does not bring up the next program.
                return answerOf(shown, stop);
            } catch (const std::exception& error) {
                // After a failure the search goes on with the next folder, then the next program.
                logLine("dialog: %s: %s", dialog.program, error.what());
            }
        }
    throw std::runtime_error("choosing needs zenity or kdialog, and neither is installed");
}

// A name that begins with a dash must not pass for an option.
std::string asOperand(const std::string& path) { return path.starts_with('/') ? path : "./" + path; }

}  // namespace

std::filesystem::path selfExecutable() {
    std::error_code unknown;
    // On failure the path is empty and the error is dropped.
    return std::filesystem::read_symlink("/proc/self/exe", unknown);
}

std::string pickDirectory(const std::string& title, const std::string& startFolder, const StopToken& stop) {
    // The slash at the end makes zenity open the folder itself instead of selecting it within its
    // parent.
    return askFirstInstalled(
        {{"zenity",
          {"--file-selection", "--directory", "--title=" + title,
           "--filename=" + asOperand(startFolder) + "/"}},
         {"kdialog", {"--title", title, "--getexistingdirectory", asOperand(startFolder)}}},
        stop);
}

std::string pickFile(const std::string& title, const std::string& startFile, const std::string& kindName,
                     const std::vector<std::string>& patterns, const StopToken& stop) {
    std::string list;
    // Patterns "*.ogg" and "*.mp3" become "*.ogg *.mp3". With the kind "Music", zenity gets "Music
    // | *.ogg *.mp3" and kdialog "Music (*.ogg *.mp3)".
    for (const std::string& pattern : patterns) list += (list.empty() ? "" : " ") + pattern;
    return askFirstInstalled(
        {{"zenity",
          {"--file-selection", "--title=" + title, "--filename=" + asOperand(startFile),
           "--file-filter=" + kindName + " | " + list}},
         {"kdialog",
          {"--title", title, "--getopenfilename", asOperand(startFile), kindName + " (" + list + ")"}}},
        stop);
}

}  // namespace vh::platform
