/*
 * Draws one model as a single sorted list of triangles, fitted to the output and moved by its
 * script. Each draw advances the spin and the script, walks the tree of pieces to collect
 * triangles in view space, sorts them, and only then scales and centres them. Input merely changes
 * the angles and the zoom, which the next draw picks up.
 */
#include "client/art/model_view.h"

#include "base/ascii.h"
#include "base/report.h"
#include "client/gl/geometry_submit.h"
#include "data/models/auxiliary_piece.h"

#include <algorithm>
#include <cmath>

namespace vh::client {
namespace {

constexpr float scriptStep = 1.0F / 30, spinRate = 0.8F, radiansPerPixel = 0.01F, steepest = 1.4F;
constexpr float filledShare = 0.8F;

SDL_Color bareColour(const tdo::Primitive& face, const std::optional<gaf::Palette>& palette) {
    if (palette && !face.texture.empty()) return {255, 0, 255, 255};
    // Loose files leave the view without a palette, so their untextured faces are all this grey,
    // as is an index outside 0 to 255.
    if (!palette || face.color < 0 || face.color > 255) return {170, 170, 180, 255};
    const gaf::Color entry = palette->colors[static_cast<std::size_t>(face.color)];
    return {entry.red, entry.green, entry.blue, 255};
}

}  // namespace

void ModelView::initializeScript(cob::File file, const std::string& function, std::uint32_t statics) {
    // The names must be copied before the file is moved into the machine below.
    for (const std::string& name : file.pieces) pieceNames.push_back(lowered(name));
    vm.emplace(std::make_shared<const cob::File>(std::move(file)));
    // A value of 5 sets variables 0 and 2. This precedes "Create", so that the script finds them
    // set.
    for (std::size_t bit = 0; bit < 32; ++bit)
        if (statics >> bit & 1) vm->setStatic(bit, 1);
    // Gives "Create" one second, 30 steps of 1/30, before the function starts.
    if (vm->start("Create"))
        for (int step = 0; step < 30; ++step) vm->tick(scriptStep);
    if (!function.empty() && !vm->start(function))
        logLine("no script '%s' in model preview", function.c_str());
}

void ModelView::input(const SDL_Event& event) {
    if (event.type == SDL_MOUSEMOTION && (event.motion.state & SDL_BUTTON_LMASK)) {
        yaw += static_cast<float>(event.motion.xrel) * radiansPerPixel;
        // 100 pixels turn the model by one radian. The limit of 1.4 lies just short of a quarter
        // turn, so the view cannot tip over the top.
        pitch =
            std::clamp(pitch + static_cast<float>(event.motion.yrel) * radiansPerPixel, -steepest, steepest);
        spinning = false;
    } else if (event.type == SDL_MOUSEWHEEL && event.wheel.y != 0) {
        // The factors nearly cancel out: 1.15 * 0.87 is about 1.0005.
        zoom = std::clamp(zoom * (event.wheel.y > 0 ? 1.15F : 0.87F), 0.1F, 10.0F);
    }
}

void ModelView::advance(float seconds) {
    spinning = false;
    // Whole steps are run, so the script may go slightly further than asked: 0.05 seconds take two
    // steps, about 0.067.
    for (float done = 0; vm && done < seconds; done += scriptStep) vm->tick(scriptStep);
}

void ModelView::draw(PixelSize output, float seconds) {
    if (spinning) yaw += spinRate * seconds;
    if (vm) vm->tick(seconds);

    const Xform turn = turnedBy({}, yaw);
    // Yaw and pitch are multiplied out by hand below. At pitch 0 the sine is 0 and the cosine 1,
    // which leaves the plain yaw.
    const float sin = std::sin(pitch), cos = std::cos(pitch);
    const auto& m = turn.m;
    tris.clear();
    // From above, as in the game.
    walk(model, {{m[0], 0, m[2], sin * m[6], cos, sin * m[8], cos * m[6], -sin, cos * m[8]}, {}});
    if (tris.empty()) return;
    sortIntoRuns(tris, order, vertices, runs);

    // The scale stays while the model turns and moves; only its centre is followed.
    const Extent box = extentOf(vertices);
    // Fits anew only when the output size changes. A box of 4 by 3 in 800 by 600 gets 0.8 * 600 /
    // 4 = 120 pixels per unit; the 0.001 prevents a division by zero.
    if (std::exchange(fittedTo, output) != output)
        fitScale = filledShare * static_cast<float>(std::min(output.w, output.h)) /
                   std::max({0.001F, box.width(), box.height()});
    const float scale = fitScale * zoom;
    const ScreenPlace place{
        {(output.w - scale * (box.left + box.right)) / 2, (output.h - scale * (box.top + box.bottom)) / 2},
        scale};
    for (SDL_Vertex& vertex : vertices) vertex.position = place(vertex.position);
    forEachRun(runs, vertices, [&](SDL_Texture* texture, std::span<const SDL_Vertex> run) {
        renderTriangles(gpu, texture, run);
    });
}

void ModelView::walk(const tdo::Object& piece, const Xform& parent) {
    const cob::PieceState* state = vm ? pieceFor({pieceNames, vm->pieces()}, piece.name) : nullptr;
    const Xform own = scriptTransform(parent, piece.offset, state);
    const bool tidy = palette.has_value();
    // A hidden or auxiliary piece loses just its own faces. Its children are still walked, with
    // its transform as their parent.
    if ((!state || state->visible) && !(tidy && tdo::isAuxiliaryPiece(piece.name)))
        for (std::int32_t i = 0; i < std::ssize(piece.primitives); ++i)
            if (!tidy || i != piece.selectionPrimitive)
                addFace(piece, piece.primitives[static_cast<std::size_t>(i)], own);
    for (const tdo::Object& child : piece.children) walk(child, own);
}

void ModelView::addFace(const tdo::Object& piece, const tdo::Primitive& face, const Xform& toView) {
    constexpr SDL_FPoint corners[] = {{0, 0}, {1, 0}, {1, 1}, {0, 1}};
    const auto named = textures.find(lowered(face.texture));
    SDL_Texture* texture = named == textures.end() ? nullptr : named->second.get();
    const SDL_Color colour = texture ? pureWhite : bareColour(face, palette);

    // Splits the face into a fan around its first corner: a quad gives 0, 1, 2 and 0, 2, 3. Fewer
    // than three corners give nothing.
    for (std::size_t last = 2; last < face.indices.size(); ++last) {
        Tri tri{{}, texture, 0};
        std::size_t placed = 0;
        for (const std::size_t corner : {std::size_t{0}, last - 1, last}) {
            const std::size_t at = 3 * std::size_t{face.indices[corner]};
            // An index beyond the vertices drops this triangle, while the rest of the fan is kept.
            if (at + 2 >= piece.vertices.size()) break;
            const ModelPoint point =
                toView({piece.vertices[at], piece.vertices[at + 1], piece.vertices[at + 2]});
            // Height is negated because y grows downwards on the screen. A fifth corner takes the
            // texture corner of the first again.
            tri.verts[placed++] = {{point.x, -point.y}, colour, corners[corner % 4]};
            tri.depth += point.z / 3;
        }
        if (placed == 3) tris.push_back(tri);
    }
}

}  // namespace vh::client
