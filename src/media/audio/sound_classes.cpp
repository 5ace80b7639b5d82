/*
 * Turns the sound table of the game data into lists of sound names by class and event, and picks
 * one of them by a seed. The names have the form that a SoundBank looks up.
 */
#include "media/audio/sound_classes.h"

#include "data/archives/optional_file.h"
#include "media/audio/sound_bank.h"

namespace vh::audio {

void SoundClasses::load(const hpi::Vfs& data) {
    constexpr std::string_view soundsFile = "gamedata/sound.tdf";
    classes.clear();
    // Without the file units answer with the click tone.
    const tdf::Node root = hpi::readOptionalText(data, soundsFile, hpi::IfMissing::Reported);
    for (const auto& [name, section] : root.orderedChildren()) {
        Events& events = classes[std::string(name)];
        for (const auto& [key, value] : section->values) {
            // Variants are numbered: select1, select2.
            const std::string event = key.substr(0, key.find_last_not_of("0123456789") + 1);
            if (event.empty() || value.empty()) continue;
            events[event].push_back(soundNameOf(value));
            if (event == "ok") events["move"].push_back(soundNameOf(value));
        }
    }
}

const std::string* SoundClasses::pick(std::string_view soundClass, std::string_view event,
                                      std::uint32_t seed) const {
    const auto events = classes.find(soundClass);
    if (events == classes.end()) return nullptr;
    const auto variants = events->second.find(event);
    if (variants == events->second.end()) return nullptr;

    // Multiplying by the constant scatters successive seeds over 0 to whole - 1, and that share
    // scales to an index. With three variants, seeds 0 to 4 give 0, 1, 2, 1, 2. The index stays
    // below the size, and no list is empty, as load creates each with its first entry.
    constexpr std::uint32_t goldenRatio = 2654435761, whole = 1 << 20;
    const std::uint64_t share = std::uint64_t{seed * goldenRatio % whole} * variants->second.size();
    return &variants->second[share == 0 ? 0 : (share - 1) / whole];
}

}  // namespace vh::audio
