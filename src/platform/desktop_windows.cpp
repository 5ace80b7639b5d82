/*
 * Lets the user choose a path in the open dialog of Windows, which is a COM object. pickDirectory
 * and pickFile both go through ask, which enters COM on the calling thread, sets the dialog up,
 * shows it and returns the chosen path as UTF-8. Its local objects depend on the reverse order of
 * destruction: the timer ends first, then the dialog is released, and COM is left last.
 */
#include "base/files.h"
#include "platform/desktop.h"
#include "platform/desktop_system.h"
#include "platform/windows_api.h"

#include <memory>
#include <stdexcept>

// This one needs the types of windows_api.h.
#include <shobjidl.h>

namespace vh::platform {

const system::FileNames system::fileNames{".exe", ';', true};

namespace {

std::filesystem::path pathOf(const std::string& text) { return std::u8string(text.begin(), text.end()); }
// The path type does the conversion from UTF-8 to UTF-16.
std::wstring wide(const std::string& text) { return pathOf(text).wstring(); }

struct Release {
    // COM objects count their references, so this gives one back instead of deleting.
    void operator()(IUnknown* object) const { object->Release(); }
};
template <class Interface>
using Held = std::unique_ptr<Interface, Release>;

struct Apartment {
    const HRESULT entered = CoInitializeEx(nullptr, COINIT_APARTMENTTHREADED);
    ~Apartment() {
        // Entering fails when the thread already uses COM in another mode, and then there is
        // nothing to undo. A repeated entry in the same mode succeeds and must be matched by a
        // leave.
        if (SUCCEEDED(entered)) CoUninitialize();
    }
};

// The folder is a copy because make_preferred changes it; the shell expects backslashes. If the
// folder cannot be found, the dialog opens at its own default.
void startIn(IFileOpenDialog& dialog, std::filesystem::path folder) {
    IShellItem* item = nullptr;
    if (SUCCEEDED(SHCreateItemFromParsingName(folder.make_preferred().c_str(), nullptr, IID_PPV_ARGS(&item))))
        dialog.SetFolder(Held<IShellItem>(item).get());
}

// A dialog may be closed only from its own thread, whose messages it handles while it is shown. So a timer of
// that thread looks at the token.
class CloseOnStop {
  public:
    CloseOnStop(IFileOpenDialog& shown, const StopToken& token) : dialog(shown), stop(token) {
        // The timer is already running, but its function is called only while this thread handles
        // messages, so it cannot come before this line.
        current = this;
    }
    ~CloseOnStop() {
        KillTimer(nullptr, timer);
        current = nullptr;
    }

  private:
    static void CALLBACK check(HWND, UINT, UINT_PTR, DWORD) {
        // Close makes Show return the same error as when the user cancels, so answerOf gives an
        // empty text in both cases.
        if (current && isStopped(current->stop)) current->dialog.Close(HRESULT_FROM_WIN32(ERROR_CANCELLED));
    }

    // A timer function receives no pointer of ours, so it finds its object here. One for each
    // thread keeps dialogs on several threads apart.
    static inline thread_local CloseOnStop* current = nullptr;
    IFileOpenDialog& dialog;
    const StopToken& stop;
    // Without a window the system picks the number of the timer, which KillTimer needs later.
    const UINT_PTR timer = SetTimer(nullptr, 0, 50, check);
};

std::string answerOf(IFileOpenDialog& dialog) {
    IShellItem* item = nullptr;
    // Show returns only once the dialog is closed, and cancelling counts as a failure.
    if (FAILED(dialog.Show(nullptr)) || FAILED(dialog.GetResult(&item))) return {};
    const Held<IShellItem> chosen(item);
    wchar_t* name = nullptr;
    if (FAILED(chosen->GetDisplayName(SIGDN_FILESYSPATH, &name))) return {};
    // Copied before the next line frees the name, which the shell has allocated.
    const std::filesystem::path path = name;
    CoTaskMemFree(name);
    return utf8(path);
}

// Without a filter it asks for a folder.
std::string ask(const std::string& title, const std::filesystem::path& folder,
                const COMDLG_FILTERSPEC* filter, const StopToken& stop) {
    const Apartment apartment;
    IFileOpenDialog* made = nullptr;
    if (FAILED(CoCreateInstance(CLSID_FileOpenDialog, nullptr, CLSCTX_INPROC_SERVER, IID_PPV_ARGS(&made))))
        throw std::runtime_error("Windows has no dialog for choosing a file");
    const Held<IFileOpenDialog> dialog(made);
    // Only items with a real path may be chosen, as answerOf asks for one, and browsing leaves the
    // current folder of the process as it was.
    dialog->SetOptions(FOS_FORCEFILESYSTEM | FOS_NOCHANGEDIR |
                       (filter ? FOS_FILEMUSTEXIST : FOS_PICKFOLDERS));
    dialog->SetTitle(wide(title).c_str());
    if (filter) dialog->SetFileTypes(1, filter);
    if (!folder.empty()) startIn(*dialog, folder);
    // Created last, so that it is gone before the dialog to which it holds a reference.
    const CloseOnStop closer(*dialog, stop);
    return answerOf(*dialog);
}

}  // namespace

std::filesystem::path selfExecutable() {
    std::wstring name(32768, L'\0');
    const DWORD length = GetModuleFileNameW(nullptr, name.data(), static_cast<DWORD>(name.size()));
    // The call returns 0 on failure and the full buffer size when the name was cut off; both give
    // an empty path.
    name.resize(length < name.size() ? length : 0);
    return name;
}

std::string pickDirectory(const std::string& title, const std::string& startFolder, const StopToken& stop) {
    return ask(title, pathOf(startFolder), nullptr, stop);
}

std::string pickFile(const std::string& title, const std::string& startFile, const std::string& kindName,
                     const std::vector<std::string>& patterns, const StopToken& stop) {
    std::wstring list;
    // Windows separates patterns by semicolons: "*.ogg;*.mp3".
    for (const std::string& pattern : patterns) list += (list.empty() ? L"" : L";") + wide(pattern);
    // The filter holds only pointers, so this name and the list must live until ask returns.
    const std::wstring name = wide(kindName);
    const COMDLG_FILTERSPEC filter{name.c_str(), list.c_str()};
    // Only the folder of the start file is used; the file itself is not selected.
    return ask(title, pathOf(startFile).parent_path(), &filter, stop);
}

}  // namespace vh::platform
