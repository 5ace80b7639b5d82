#include "client/scene/shot_models.h"

#include "client/art/game_art.h"
#include "client/view/moment.h"

#include <numbers>

namespace vh::client {

const SortedModel& ShotModels::build(const Moment& m, const std::string& model, ShotPart part, int owner,
                                     const ShotPose& pose) {
    static const SortedModel nothing;
    const Visual* const visual = model.empty() ? nullptr : art.loadVisual(model);
    const Mesh* const mesh = visual ? meshOf(*visual, part) : nullptr;
    if (!mesh) return nothing;
    // A unit's front is -z, but a shot leads with +z. These two models were made the other way round.
    const bool builtLikeAUnit = model == "verbal1" || model == "verbal1_vet";
    return art.painter.build(*mesh, {.body = modelBodyTransform(pose.pitch, pose.roll),
                                     .pose = {},
                                     .angle = (builtLikeAUnit ? 0 : std::numbers::pi_v<float>)-pose.heading,
                                     .colour = std::size_t(m.viewer.seats.colorIndex(owner)),
                                     .place = {{pose.at.x, pose.at.y}, m.camera.zoom}});
}

const Mesh* ShotModels::meshOf(const Visual& visual, ShotPart part) {
    if (part == ShotPart::Whole) return &visual.mesh;
    const auto [entry, isNew] = split.try_emplace(&visual);
    Pieces& pieces = entry->second;
    if (isNew) {
        const auto alone = [&](tdo::Object piece, std::array<float, 3> offset) {
            piece.children.clear();
            piece.offset = offset;
            return art.meshOf(piece);
        };
        const tdo::Object& root = visual.model.root;
        pieces.body = alone(root, root.offset);
        if (!root.children.empty()) pieces.exhaust = alone(root.children.front(), {});
    }
    if (part == ShotPart::Body) return &pieces.body;
    return pieces.exhaust ? &*pieces.exhaust : nullptr;
}

}  // namespace vh::client
