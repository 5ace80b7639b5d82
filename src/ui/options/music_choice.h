#pragma once

#include "ui/options/control.h"
#include "ui/options/options_setup.h"

#include <map>
#include <memory>

namespace vh {
class Gpu;
}

namespace vh::options {

template <class Result>
class BackgroundTask;

// The rows that put the player's own files in place of music tracks. One dialog is open at a time, and the
// game goes on meanwhile.
class MusicChoice {
  public:
    struct Status {
        std::string text;
        SDL_Color colour;
    };

    // The map is that of the settings. An empty dialog means the system's.
    MusicChoice(std::map<int, std::string>& customMusic, PathDialog dialog);
    ~MusicChoice();

    // Both return true when they have changed the map.
    bool click(const Control& row, SDL_FPoint point);
    bool poll();

    Status statusOf(int track) const;
    void draw(Gpu& gpu, const Control& row) const;

  private:
    struct Answer {
        std::string path, problem;
    };

    std::string startFolder(int track) const;

    std::map<int, std::string>& files;
    PathDialog ask;
    std::unique_ptr<BackgroundTask<Answer>> task;
    int pickedTrack = 0;
    std::string noDialog;                   // why no file can be chosen; shown in the row of `pickedTrack`
    std::map<int, std::string> unplayable;  // files that failed their trial on this screen, by track
};

}  // namespace vh::options
