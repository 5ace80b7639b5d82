/*
 * Moves the faces with either of two textures into pieces of their own, and exempts those pieces
 * from caching and shading by the names that the first step returns.
 */
#include "demo/models/live_faces.h"

#include "demo/models/shapes.h"

#include <algorithm>

namespace vh::demo {

std::vector<std::string> splitOffLiveFaces(Piece& root) {
    std::vector<std::string> names;
    // Children go first, so that the piece added below is not visited itself.
    for (Piece& child : root.children) std::ranges::move(splitOffLiveFaces(child), std::back_inserter(names));

    const auto isStill = [](const Face& face) {
        return face.paint.texture != "lampblink" && face.paint.texture != "fanblades";
    };
    const auto live = std::ranges::stable_partition(root.faces, isStill);
    if (live.empty()) return names;
    Piece& own = addPiece(root, root.name + "live", {});
    // Takes all points along, so that the moved faces find the same ones as before.
    own.points = root.points;
    own.faces.assign(live.begin(), live.end());
    root.faces.erase(live.begin(), live.end());
    names.push_back(own.name);
    return names;
}

void keepLive(Script& script, const std::vector<std::string>& pieces) {
    for (const std::string& name : pieces) {
        script.dontCache(script.piece(name));
        script.dontShade(script.piece(name));
    }
}

}  // namespace vh::demo
