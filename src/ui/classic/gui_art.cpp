#include "ui/classic/gui_art.h"

#include "base/ascii.h"
#include "data/archives/optional_file.h"
#include "data/archives/sides.h"

namespace vh {

void GuiArt::setPalette(const gaf::Palette& palette) {
    colours = palette;
    files.clear();
    uploaded.clear();
}

const Frames* GuiArt::sequence(std::string_view file, std::string_view name) {
    const auto [entry, isNew] = uploaded.try_emplace(lowered(file) + '/' + lowered(name));
    Frames& frames = entry->second;
    if (const gaf::Sequence* raw = isNew ? rawSequence(file, name) : nullptr)
        for (const gaf::Frame& frame : raw->frames) frames.sprites.emplace_back(gpu, frame);
    return frames.sprites.empty() ? nullptr : &frames;
}

const gaf::Sequence* GuiArt::rawSequence(std::string_view file, std::string_view name) {
    const auto [entry, isNew] = files.try_emplace(lowered(file));
    if (isNew) entry->second = loadAnimations(vfs, file, colours);
    for (const gaf::Sequence& candidate : entry->second)
        if (sameName(candidate.name, name)) return candidate.frames.empty() ? nullptr : &candidate;
    return nullptr;
}

std::vector<gaf::Sequence> loadAnimations(const hpi::Vfs& vfs, std::string_view file,
                                          const gaf::Palette& palette) {
    const std::string path = "anims/" + lowered(file) + ".gaf";
    return hpi::readOptional(vfs, path,
                             [&](const Bytes& bytes) { return gaf::load(bytes, palette, gaf::noKey, path); })
        .value_or(std::vector<gaf::Sequence>());
}

std::optional<gaf::Palette> loadPalette(const hpi::Vfs& vfs, const std::string& path) {
    return hpi::readOptional(vfs, path,
                             [&](const Bytes& file) { return gaf::Palette::fromBytes(file, path); });
}

}  // namespace vh
