#pragma once

#include "client/terrain/fog_remap.h"

namespace vh::client {

struct Camera;

// The fog of war over the world. On OpenGL it has the classic look; elsewhere it is a soft black veil.
class Fog {
  public:
    Fog(Gpu& owner, const hpi::Vfs& data)
        : gpu(owner), vfs(data), remap(owner), veil(owner, FogTexture::Look::Soft) {}

    // Covers what has been drawn into the renderer's viewport, which has the size `port`.
    void draw(const FogPlane& plane, const Camera& camera, PixelSize port);
    // It is read on first use. Null when the data set has none.
    const terrain::FogArt* art();
    // For when the renderer has lost its targets, and perhaps more.
    void invalidateRenderTargets() {
        remap.invalidate();
        veil.invalidate();
    }

    std::uint64_t remapPasses() const { return remap.installs(); }

  private:
    Gpu& gpu;
    const hpi::Vfs& vfs;
    bool artTried = false;
    std::optional<terrain::FogArt> pieces;
    FogRemapGL remap;
    FogTexture veil;
};

}  // namespace vh::client
