#pragma once

#include "base/stop_token.h"

#include <filesystem>
#include <string>
#include <vector>

// What the client needs of the desktop that it runs on. Texts are UTF-8.
namespace vh::platform {

// The file of the running program; empty when the system does not tell. Ask early: after the file has been
// replaced, Linux names one that does not exist.
std::filesystem::path selfExecutable();

// The file of a program of ours: "vhserver" is "vhserver.exe" on Windows.
std::string programFileName(const std::string& name);
// The folders in which the system looks for programs, without those that depend on the current folder.
std::vector<std::filesystem::path> programFolders();

// Both show the system's dialog and wait for it, on any thread. The answer is empty when the user cancels or
// `stop` is set. They throw when the system has no dialog to show, and say what is missing. Nothing in the
// texts has a meaning for a shell. `patterns` are like "*.ogg".
std::string pickDirectory(const std::string& title, const std::string& startFolder, const StopToken& stop);
std::string pickFile(const std::string& title, const std::string& startFile, const std::string& kindName,
                     const std::vector<std::string>& patterns, const StopToken& stop);

// The form in which two names of a folder are equal if they only differ in how they are written.
std::string comparableFolder(const std::string& folder);
inline bool sameFolder(const std::string& a, const std::string& b) {
    return comparableFolder(a) == comparableFolder(b);
}

}  // namespace vh::platform
