#pragma once

#include "ui/options/control.h"
#include "ui/options/options_setup.h"

#include <memory>

namespace vh {
class Gpu;
class SettingsStore;
}  // namespace vh

namespace vh::options {

template <class Result>
class BackgroundTask;

// The row that shows which installation is played and lets the player choose another for the next start.
class FolderChoice {
  public:
    // Both must outlive the choice.
    FolderChoice(SettingsStore& settings, const DataFolderRow& folder);
    ~FolderChoice();

    void click(const Control& row, SDL_FPoint point);
    bool choosing() const { return task != nullptr; }
    // Saves the answer of a dialog that has ended. Returns true when only a restart can bring it into use.
    bool poll();

    // Returns the line under the row. A path in it is shortened to keep the line within `width`.
    std::string statusText(float width) const;
    void draw(Gpu& gpu, const Control& row) const;

  private:
    struct Answer {
        std::string path = {}, manifest = {};
        std::string problem = {};  // In capitals, with its full stop.
    };

    bool locked() const { return !shown.lockReason.empty(); }
    bool awaitsRestart() const;
    SDL_Color statusColour() const;

    SettingsStore& store;
    const DataFolderRow& shown;
    std::unique_ptr<BackgroundTask<Answer>> task;
    std::string failure;  // why the last answer was not taken
};

// Shortens a path from its front until it fits, at a separator if one is near.
std::string fitPath(const std::string& path, float size, float width);

}  // namespace vh::options
