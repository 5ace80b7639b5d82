#pragma once

#include "base/bytes.h"
#include "media/audio/device.h"
#include "media/audio/gui_sounds.h"

namespace vh {

struct Settings;

namespace guisound {
// Returns the sound key for a button of a classic front-end screen, both in any letter case, or nothing.
std::string frontEnd(std::string_view screen, std::string_view button);
}  // namespace guisound

// The clicks of screens that have no mixer. All of them share one small device, and a click cuts the last one
// off.
class MenuSfx {
  public:
    // Both must outlive the player. The volumes are read at each click.
    MenuSfx(const hpi::Vfs& vfs, const Settings& current) : data(vfs), settings(current) {}

    // Plays a key of the table of interface sounds, or a file under "sounds" whose name ends in ".wav".
    // What is missing stays silent. `area` and `detail` are for the log.
    void play(std::string_view key, std::string_view area = "menu", std::string_view detail = {});
    // Returns the 8-bit samples of a file, which are read once; none for a file that is missing or broken.
    const Bytes& load(const std::string& file);

    const std::string& lastSound() const { return lastFile; }

  private:
    const hpi::Vfs& data;
    const Settings& settings;
    guisound::Table table;
    std::map<std::string, Bytes> clips;
    std::string lastFile;
};

// Returns the samples of a click at the player's volumes.
Bytes atMenuVolume(ByteView samples, const Settings& settings);

// One spoken text, on a device of its own.
class WavClip {
  public:
    // Stops what was playing. A file that is missing or broken stays silent.
    void play(const hpi::Vfs& data, const std::string& path, const Settings& settings);
    void stop() { device.close(); }

  private:
    AudioDevice device;
};

}  // namespace vh
