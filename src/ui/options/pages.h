#pragma once

#include "platform/cpus.h"
#include "ui/options/control.h"
#include "ui/options/options_setup.h"
#include "ui/settings/settings.h"

namespace vh {
class TextureBudget;
}

// The rows of the five pages. All that a function gets by reference must outlive the rows.
namespace vh::options {

// The names of the sound devices, sorted, behind an empty name that stands for the system's default.
struct DeviceLists {
    Lines outputs, microphones;

    // Only the VOICE CHAT page looks for microphones.
    void refresh(OptionsPage page);
};
// Returns the names as the player reads them.
Lines deviceLabels(Lines names);

void addGraphicsRows(Rows& rows, Settings& settings, TextureBudget& budget);
void addInterfaceRows(Rows& rows, Settings& settings);
void addPlayerRows(Rows& rows, Settings& settings, const DataFolderRow& folder);
void addPerformanceRows(Rows& rows, Settings& settings, const platform::Cpus& cpus,
                        std::vector<platform::Ccd> groups);
void addVoiceRows(Rows& rows, Settings& settings, const DeviceLists& devices, const OptionsSetup& setup);
// `deviceChosen` is called when `settings.audioDevice` has changed.
void addAudioRows(Rows& rows, Settings& settings, const DeviceLists& devices, int channels,
                  std::function<void()> deviceChosen);
void addMusicRows(Rows& rows, const std::vector<music::SideTracks>& groups);

const char* titleOf(OptionsPage page);
// Returns the settings with all that the page edits back at its default, and the words that announce it.
Settings pageDefaults(OptionsPage page, Settings settings);
Lines resetWarning(OptionsPage page);

}  // namespace vh::options
