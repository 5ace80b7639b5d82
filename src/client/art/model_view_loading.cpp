// The half of ModelView that gets a model, its textures and its script.

#include "base/ascii.h"
#include "base/files.h"
#include "base/report.h"
#include "client/art/model_textures.h"
#include "client/art/model_view.h"
#include "data/archives/optional_file.h"
#include "data/archives/virtual_path.h"
#include "data/models/auxiliary_piece.h"

#include <set>

namespace vh::client {
namespace {

// Gathers the lower-case names that the drawn faces of an asset need. The exclusions match those
// of `walk` and `addFace`: auxiliary pieces, selection faces and faces of fewer than three
// corners. Without them, textures that are not needed would be searched for and reported as
// missing.
void collectTextureNames(const tdo::Object& piece, std::set<std::string>& names) {
    for (std::int32_t i = 0; i < std::ssize(piece.primitives) && !tdo::isAuxiliaryPiece(piece.name); ++i) {
        const tdo::Primitive& face = piece.primitives[static_cast<std::size_t>(i)];
        if (i != piece.selectionPrimitive && face.indices.size() >= 3 && !face.texture.empty())
            names.insert(lowered(face.texture));
    }
    for (const tdo::Object& child : piece.children) collectTextureNames(child, names);
}

// A side may have a palette of its own, named after the first three letters of its texture files.
gaf::Palette paletteFor(const std::filesystem::path& textureFile, const std::filesystem::path& paletteFolder,
                        const gaf::Palette& standard) {
    // For "Abcdef.gaf" this tries "abc_textures.pcx". Having no such file is the ordinary case, so
    // a failure of any kind falls back to the standard palette.
    try {
        return gaf::Palette::load(paletteFolder /
                                  u8path(lowered(utf8(textureFile.stem())).substr(0, 3) + "_textures.pcx"));
    } catch (const std::exception&) {
        return standard;
    }
}

}  // namespace

ModelView::Asset ModelView::loadAsset(const hpi::Vfs& vfs, std::string_view name,
                                      const std::atomic<bool>* cancel) {
    // Cancelling works by throwing, and the flag is looked at only between files, so a file that
    // is being decoded is finished first.
    const auto checkpoint = [&] {
        if (cancel && cancel->load()) throw std::runtime_error("Preview cancelled");
    };
    checkpoint();
    const std::string stem = lowered(name);
    Asset asset;
    asset.model = tdo::load(vfs.read("objects3d/" + stem + ".3do")).root;
    // The script is optional, and a model without one simply does not move. The model and the
    // palette are required, and loading throws without them.
    if (const auto script = vfs.tryRead("scripts/" + stem + ".cob")) asset.script = cob::load(*script, stem);
    const auto colours = vfs.tryRead("palettes/palette.pal");
    if (!colours) throw std::runtime_error("Missing model texture palette");
    asset.palette = gaf::Palette::fromBytes(*colours, "palettes/palette.pal");

    std::set<std::string> wanted;
    // `wanted` shrinks as textures are found. Once it is empty the remaining files are not read.
    collectTextureNames(asset.model, wanted);
    for (const std::string& path : vfs.list("textures")) {
        checkpoint();
        if (wanted.empty()) break;
        if (vpath::extension(path) != ".gaf") continue;
        auto textures = hpi::readOptional(
            vfs, path, [&](const Bytes& file) { return gaf::load(file, asset.palette, textureHole, path); });
        if (!textures) continue;
        // `erase` succeeds once for each name, so the first sequence with frames wins and later
        // ones are ignored. Only its first frame is kept, so animated textures stand still in the
        // preview.
        for (gaf::Sequence& sequence : *textures)
            if (!sequence.frames.empty() && wanted.erase(lowered(sequence.name)) != 0)
                asset.textures[lowered(sequence.name)] = std::move(sequence.frames[0]);
    }
    // What was not found is left over, already sorted because it comes from a set.
    asset.missingTextures.assign(wanted.begin(), wanted.end());
    checkpoint();
    return asset;
}

// Setting `palette` does more than supply colours: `walk` and `bareColour` take its presence as
// the sign of an asset, and so leave out plates and selection faces and show magenta.
ModelView::ModelView(Gpu& target, Asset asset, const std::string& function)
    : gpu(target), model(std::move(asset.model)), palette(asset.palette) {
    for (const auto& [name, frame] : asset.textures) {
        // An empty frame gets no texture, so its faces appear in magenta like those of a missing
        // one.
        if (frame.width == 0 || frame.height == 0) continue;
        const Texture& texture = textures[name] = gpu.create(frame.width, frame.height);
        // A texture that the renderer refuses makes the constructor throw, whereas `loadTextures`
        // carries on.
        if (!texture || !texture.upload(frame.pixels)) throw std::runtime_error(SDL_GetError());
        SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
    }
    if (asset.script) initializeScript(std::move(*asset.script), function, 0);
}

// `palette` stays unset here, so every face of a visible piece is drawn, ground plates and
// selection faces included. A texture folder without a palette is ignored, and so is a script
// without a function.
ModelView::ModelView(Gpu& target, const Files& files) : gpu(target), model(tdo::load(files.model).root) {
    if (!files.textureFolder.empty() && !files.palette.empty())
        loadTextures(files.textureFolder, files.palette);
    if (!files.script.empty() && !files.function.empty())
        initializeScript(cob::load(files.script), files.function, files.statics);
}

void ModelView::loadTextures(const std::filesystem::path& folder, const std::filesystem::path& paletteFile) {
    // Read outside the `try`, so a standard palette that cannot be loaded ends the construction
    // instead of being skipped like a bad texture file.
    const gaf::Palette standard = gaf::Palette::load(paletteFile);
    for (const auto& entry : std::filesystem::directory_iterator(folder)) {
        const std::filesystem::path& file = entry.path();
        if (file.extension() != ".gaf") continue;
        try {
            for (const gaf::Sequence& sequence :
                 gaf::load(file, paletteFor(file, paletteFile.parent_path(), standard), textureHole)) {
                const std::string name = lowered(sequence.name);
                // The first usable sequence of a name is kept.
                if (sequence.frames.empty() || sequence.frames[0].pixels.empty() || textures.contains(name))
                    continue;
                const gaf::Frame& first = sequence.frames[0];
                const Texture& texture = textures[name] = gpu.create(first.width, first.height);
                // A refused texture leaves an empty entry under its name, and `addFace` then draws
                // the face in its bare colour.
                if (texture) texture.upload(first.pixels);
            }
        } catch (const std::exception&) {
            // A modder's folder holds all kinds of files; the faces that wanted this one show it.
        }
    }
    logLine("loaded %zu textures", textures.size());
}

}  // namespace vh::client
