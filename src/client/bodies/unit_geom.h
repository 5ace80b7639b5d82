#pragma once

#include "client/art/piece_walk.h"
#include "client/bodies/handle_slots.h"
#include "client/bodies/nanoframe.h"

#include <SDL_render.h>

namespace vh::client {

// The steps by which a unit's vertices come about. Each later one can run without the earlier ones.
namespace stage {
constexpr std::uint8_t geometry = 1, position = 2, colour = 4, all = 7;
}

// All that the shape of a body depends on, but for the states of its pieces and the frames of its textures.
struct GeometryKey {
    const Mesh* mesh = nullptr;  // null: nothing is built
    const std::string* pieceNames = nullptr;
    float angle = 0;
    std::uint16_t pitch = 0, roll = 0;
    std::uint8_t colour = 0;
    bool allStill = false, corpse = false, castsShadow = false;

    bool operator==(const GeometryKey&) const = default;
};

// All that the colours of the vertices depend on.
struct BodyLook {
    float reveal = 1;   // below 1 the unit is being born: it shimmers and is that opaque
    float seconds = 0;  // drives the shimmer; 0 without one
    SDL_Color tint{};
    float tintStrength = 0;
    std::uint8_t alpha = 255;

    bool operator==(const BodyLook& other) const;
};

// The two triangles that show a part of a texture, given in texture coordinates, in a rectangle of the
// screen.
inline std::array<SDL_Vertex, 6> texturedQuad(Rect screen, Rect part, SDL_Color colour) {
    const SDL_Vertex first{{screen.x, screen.y}, colour, {part.x, part.y}};
    const SDL_Vertex third{{screen.right(), screen.bottom()}, colour, {part.right(), part.bottom()}};
    return {{first,
             {{screen.right(), screen.y}, colour, {part.right(), part.y}},
             third,
             first,
             third,
             {{screen.x, screen.bottom()}, colour, {part.x, part.bottom()}}}};
}

// A picture that stands in for a body that is far away.
struct Impostor {
    SDL_Texture* texture = nullptr;  // null: the body itself is drawn in this frame
    std::array<SDL_Vertex, 6> quad{};
};

// The triangles of one unit on the screen, kept from frame to frame. A build compares what they were made
// from with the unit as it is now, and runs only the stages that the difference calls for.
struct alignas(64) UnitGeom {
    static constexpr float firstCost = 16000;

    // Of this frame.
    std::uint8_t changed = 0;  // the stages whose inputs differed from those of the last build
    std::uint8_t ran = 0;
    bool selected = false;
    bool special = false;       // it is drawn by itself and joins no run
    bool mayBeDistant = false;  // an impostor may stand in for it
    bool behindWall = false;    // the part below `wallY` is hidden
    bool nanoframe = false;
    std::uint8_t pending = 0;  // stages put off while an impostor stands in
    bool shadowPending = false;
    float cost = firstCost;  // roughly the nanoseconds that the last build took
    SDL_FPoint anchor{};     // where its origin is on the screen
    float wallY = 0;
    render::RenderHandle handle;    // of its place in the pool
    std::uint64_t stamp = 0;        // changes with the vertices, and is never used twice
    std::uint64_t shapeStamp = 0;   // changes with all that one sees of it but for where it stands
    std::uint64_t shadowStamp = 0;  // changes with the shape of the shadow

    // What it was made from.
    GeometryKey key;
    SDL_Texture* atlasPage = nullptr;
    ScreenPlace place, shadowPlace;
    BodyLook look;
    std::vector<cob::PieceState> pieceStates;
    std::vector<std::size_t> textureFrames;  // parallel to the mesh's animations
    PieceBinding binding;

    std::vector<SDL_Vertex> vertices;
    std::vector<TextureRun> runs;
    std::vector<SDL_FPoint> sources;  // the position of each vertex before `place`
    Extent extent;                    // of the sources
    Impostor impostor;
    NanoImage nano;

    ShadowShape shadow;  // before `shadowPlace`
    render::RenderHandle shadowTile;
    SDL_Texture* shadowPage = nullptr;  // null: the shadow is drawn from its triangles
    SDL_FRect shadowOnPage{}, shadowOnScreen{};

    bool reused() const { return key.mesh && changed == 0; }
    bool distant() const { return pending != 0; }
    // The triangles that are drawn for it in this frame.
    std::span<const SDL_Vertex> drawnVertices() const {
        return impostor.texture ? std::span<const SDL_Vertex>(impostor.quad) : vertices;
    }

    // Of the vertices.
    Extent bounds() const {
        const SDL_FPoint first = place({extent.left, extent.top}),
                         last = place({extent.right, extent.bottom});
        return {first.x, first.y, last.x, last.y};
    }

    // Forgets what was built and keeps the storage.
    void clear();
    std::size_t bytes() const;
};

}  // namespace vh::client
