#pragma once

#include "ui/gfx/gpu.h"

#include <map>
#include <string>
#include <tuple>

namespace vh::hpi {
class Vfs;
}

namespace vh::client {

class ModelPainter;
struct Mesh;
struct Pose;

enum class IconView : std::uint8_t { Straight, Tilted };

// The portraits of units. Each is made once, and one that cannot be made stays null.
class UnitPictures {
  public:
    static constexpr int iconSide = 64;

    UnitPictures(Gpu& target, const hpi::Vfs& data, ModelPainter& models)
        : gpu(target), vfs(data), painter(models) {}

    // The painted picture of a unit. It follows the setting for smooth art, so do not keep it beyond a frame.
    SDL_Texture* iconFor(std::string_view unitName);
    // The model in that pose, filling most of the icon. While textures are refused it is null and tried again
    // later.
    SDL_Texture* modelIcon(const Mesh& mesh, const Pose& pose, std::size_t colour, IconView view);
    void dropRenderTargets() { modelIcons.clear(); }

  private:
    Texture loadPicture(std::string_view unitName);

    Gpu& gpu;
    const hpi::Vfs& vfs;
    ModelPainter& painter;
    bool smoothed = false;
    std::map<std::string, Texture, std::less<>> pictures;
    std::map<std::tuple<const Mesh*, std::size_t, IconView>, Texture> modelIcons;
};

}  // namespace vh::client
