#include "client/art/unit_pictures.h"

#include "base/ascii.h"
#include "base/report.h"
#include "client/art/model_painter.h"
#include "data/archives/vfs.h"
#include "data/art/palette.h"
#include "ui/gfx/art.h"

#include <algorithm>

namespace vh::client {
namespace {

constexpr float tilt = -0.6F;

void fitIntoIcon(std::span<SDL_Vertex> vertices) {
    constexpr float centre = UnitPictures::iconSide / 2.0F, filled = 0.82F * UnitPictures::iconSide;
    const Extent box = extentOf(vertices);
    const float scale = filled / std::max({box.width(), box.height(), 1.0F});
    const ScreenPlace place{
        {centre - scale * (box.left + box.right) / 2, centre - scale * (box.top + box.bottom) / 2}, scale};
    for (SDL_Vertex& vertex : vertices) vertex.position = place(vertex.position);
}

}  // namespace

SDL_Texture* UnitPictures::iconFor(std::string_view unitName) {
    if (std::exchange(smoothed, gpu.art.smoothArt) != gpu.art.smoothArt) pictures.clear();
    auto found = pictures.find(unitName);
    if (found == pictures.end()) found = pictures.emplace(unitName, loadPicture(unitName)).first;
    return found->second.get();
}

Texture UnitPictures::loadPicture(std::string_view unitName) {
    const std::string path = "unitpics/" + lowered(unitName) + ".pcx";
    try {
        if (const auto file = vfs.tryRead(path)) {
            const gaf::Image picture = gaf::loadPcx(*file, path);
            return art::makeTexture(gpu, picture.pixels, picture.width, picture.height);
        }
    } catch (const std::exception& error) {
        reportOnce(error.what());
    }
    return {};
}

SDL_Texture* UnitPictures::modelIcon(const Mesh& mesh, const Pose& pose, std::size_t colour, IconView view) {
    const std::tuple key{&mesh, colour, view};
    if (const auto found = modelIcons.find(key); found != modelIcons.end()) return found->second.get();
    if (gpu.budget.heldOff()) return nullptr;

    SortedModel& model = painter.build(mesh, {{}, pose, view == IconView::Tilted ? tilt : 0, colour, {}});
    if (model.vertices.empty()) return modelIcons[key].get();
    Texture icon = gpu.create(iconSide, iconSide, SDL_TEXTUREACCESS_TARGET);
    if (!icon) {
        gpu.budget.noteFail();
        return nullptr;
    }
    SDL_SetTextureBlendMode(icon.get(), SDL_BLENDMODE_BLEND);
    fitIntoIcon(model.vertices);

    const RenderState kept(gpu);
    SDL_SetRenderTarget(gpu.renderer(), icon.get());
    gpu.clear({0, 0, 0, 0});
    painter.draw(model);
    return (modelIcons[key] = std::move(icon)).get();
}

}  // namespace vh::client
