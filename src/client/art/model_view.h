#pragma once

#include "client/art/piece_walk.h"
#include "data/art/gaf.h"
#include "ui/gfx/gpu.h"

#include <SDL_events.h>
#include <atomic>
#include <filesystem>
#include <map>

namespace vh::client {

// Shows one model outside any match, moved by its script and seen through an orbit camera. Dragging turns it
// and the wheel zooms; until the first drag it spins. Loading throws what the readers throw.
class ModelView {
  public:
    // A model of the data set with all that it needs. It holds nothing of the renderer, so any thread can
    // load it.
    struct Asset {
        tdo::Object model;
        std::map<std::string, gaf::Frame> textures;
        std::optional<cob::File> script;
        gaf::Palette palette;
        std::vector<std::string> missingTextures;  // sorted
    };

    // Loose files, as a modder has them. Textures need both their paths, and the script needs a function.
    struct Files {
        std::filesystem::path model, textureFolder, palette, script;
        std::string function;
        std::uint32_t statics = 0;  // a bit for each static variable that starts at 1
    };

    // Throws "Preview cancelled" soon after another thread has set the flag.
    static Asset loadAsset(const hpi::Vfs& vfs, std::string_view name,
                           const std::atomic<bool>* cancel = nullptr);

    // Leaves out ground plates and selection faces, and shows a missing texture in magenta. The model's own
    // script goes on with the function, if one is named.
    ModelView(Gpu& gpu, Asset asset, const std::string& function = {});
    ModelView(Gpu& gpu, const Files& files);

    void input(const SDL_Event& event);
    // Runs the script ahead and stops the spin.
    void advance(float seconds);
    void draw(PixelSize output, float seconds);

  private:
    void loadTextures(const std::filesystem::path& folder, const std::filesystem::path& paletteFile);
    void initializeScript(cob::File file, const std::string& function, std::uint32_t statics);
    void walk(const tdo::Object& piece, const Xform& parent);
    void addFace(const tdo::Object& piece, const tdo::Primitive& face, const Xform& toView);

    Gpu& gpu;
    tdo::Object model;
    std::optional<cob::Vm> vm;
    std::vector<std::string> pieceNames;
    std::map<std::string, Texture> textures;
    std::optional<gaf::Palette> palette;  // only of an asset
    float yaw = 0.7F, pitch = 0.4F, zoom = 1;
    bool spinning = true;
    PixelSize fittedTo;
    float fitScale = 1;
    std::vector<Tri> tris;
    std::vector<std::uint64_t> order;
    std::vector<SDL_Vertex> vertices;
    std::vector<TextureRun> runs;
};

}  // namespace vh::client
