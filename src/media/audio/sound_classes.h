#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vh::hpi {
class Vfs;
}

namespace vh::audio {

// What each class of units says at each event, as "gamedata/sound.tdf" lists it, often in several variants.
class SoundClasses {
  public:
    // Replaces the table. A missing or broken file leaves it empty.
    void load(const hpi::Vfs& data);

    // The name of one variant, or null when the class has none for the event. All three are lower case.
    // Seeds that count up spread over the variants.
    const std::string* pick(std::string_view soundClass, std::string_view event, std::uint32_t seed) const;

  private:
    using Events = std::map<std::string, std::vector<std::string>, std::less<>>;
    std::map<std::string, Events, std::less<>> classes;
};

}  // namespace vh::audio
