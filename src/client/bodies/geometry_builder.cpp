#include "client/bodies/geometry_builder.h"

#include "client/art/game_art.h"
#include "client/bodies/distant_models.h"
#include "client/bodies/emotes.h"
#include "client/view/moment.h"
#include "client/visuals/poses.h"
#include "client/visuals/unit_visuals.h"
#include "sim/planes/placement.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace vh::client {

struct GeometryBuilder::Inputs {
    GeometryKey key;
    Pose pose;
    ScreenPlace place, shadowPlace;
    BodyLook look;
};

namespace {

constexpr float shadowAside = 5;
constexpr SDL_Color soot{24, 22, 20, 255};

// How the shape of a unit differs from the one that is built. Each includes those before it.
enum class ShapeChange { None, Surface, Outline };

// Textures stand still on a unit that does nothing, unless its type asks for them to go on.
bool rests(const UnitR& unit) {
    return !unit.corpseShown && !unit.type->zBuffer &&
           !(sim::isStructure(*unit.type) ? unit.active : unit.moving);
}

BodyLook lookOf(const BuildContext& context, const UnitR& unit, const EmoteMotion& emote) {
    BodyLook look{context.visuals.birthProgress(unit.id), 0, emote.tint, emote.tintStrength};
    if (look.reveal < 1)
        look.seconds = (static_cast<float>(context.m.frame.tick) + context.m.alpha) / ticksPerSecond;
    if (unit.corpseShown)
        look.alpha = unit.hasSink ? std::min(unit.sinkAlpha, unit.fadeAlpha) : unit.fadeAlpha;
    if (context.visuals.burntOut(unit.id)) look.tint = soot, look.tintStrength = 0.85F;
    return look;
}

bool samePieces(std::span<const cob::PieceState> a, std::span<const cob::PieceState> b) {
    return a.size() == b.size() && (a.empty() || std::memcmp(a.data(), b.data(), a.size_bytes()) == 0);
}

// Stores the frames that the unit's animated textures show now. Only one with holes can change the shadow.
ShapeChange followTextures(UnitGeom& geom) {
    const std::vector<const ModelTexture*>& animations = geom.key.mesh->animations;
    ShapeChange change = ShapeChange::None;
    geom.textureFrames.resize(animations.size());
    for (std::size_t i = 0; i < animations.size() && !geom.key.allStill; ++i)
        if (std::exchange(geom.textureFrames[i], animations[i]->shownFrame) != animations[i]->shownFrame)
            change = std::max(change, animations[i]->masked ? ShapeChange::Outline : ShapeChange::Surface);
    return change;
}

void placeVertices(UnitGeom& geom) {
    const ScreenPlace place = geom.place;
    for (std::size_t i = 0; i < geom.sources.size(); ++i) geom.vertices[i].position = place(geom.sources[i]);
}

SDL_Color colourAt(const BodyLook& look, SDL_Color colour, float screenY) {
    if (look.reveal < 1) {
        const float glow = (0.5F * std::sin(0.03F * screenY + 7 * look.seconds) + 0.5F) * (1 - look.reveal);
        colour = {static_cast<Uint8>(colour.r * (1 - 0.75F * glow)),
                  static_cast<Uint8>(colour.g * (1 - 0.25F * glow)), colour.b,
                  static_cast<Uint8>(255 * look.reveal)};
    }
    const auto tinted = [&](Uint8 own, Uint8 tint) {
        return static_cast<Uint8>(own + static_cast<int>(static_cast<float>(tint - own) * look.tintStrength));
    };
    return {tinted(colour.r, look.tint.r), tinted(colour.g, look.tint.g), tinted(colour.b, look.tint.b),
            static_cast<Uint8>(colour.a * look.alpha / 255)};
}

// A face without a texture is never drawn, so every vertex that matters starts from white.
void colourVertices(UnitGeom& geom) {
    const bool fresh = (geom.ran & stage::geometry) != 0;
    if (fresh && geom.look == BodyLook{}) return;
    for (SDL_Vertex& vertex : geom.vertices) vertex.color = colourAt(geom.look, pureWhite, vertex.position.y);
}

float costOf(const UnitGeom& geom) {
    const float perVertex = geom.ran & stage::geometry ? 20 : geom.ran & stage::colour ? 8 : geom.ran ? 2 : 0;
    const float perShadowPoint = geom.ran & stage::geometry ? 5 : 0;
    return 300 + perVertex * static_cast<float>(geom.vertices.size()) +
           perShadowPoint * static_cast<float>(geom.shadow.size()) +
           10 * static_cast<float>(geom.nano.pixels.size());
}

}  // namespace

// Also notes in the entry where the unit stands and in which ways it may be drawn.
GeometryBuilder::Inputs GeometryBuilder::inputsOf(const BuildContext& context, const UnitR& unit,
                                                  const Mesh& mesh, UnitGeom& geom) {
    const Moment& m = context.m;
    const DrawnPose drawn = interpPose(m, context.visuals, unit);
    const WorldPoint point{drawn.x, drawn.z};
    const float aloft = altLift(m, context.visuals, unit);
    const float sunk = unit.corpseShown ? unit.fadeSink * heightRise : 0;
    const ViewPoint anchor = m.camera.project(point, uLiftY(m, context.visuals, unit) + aloft - sunk);
    const bool flies = unit.hasWings() || aloft > 0;
    const EmoteMotion emote = emoteMotion(m, unit);
    const float zoom = m.camera.zoom;

    geom.anchor = {anchor.x, anchor.y};
    geom.wallY = flies ? Ground::noWall : m.ground.wallOcclusionY(m.camera, unit.point());
    geom.behindWall = geom.wallY < anchor.y - 2;
    geom.nanoframe = unit.underConstruction;
    geom.special =
        geom.nanoframe || geom.behindWall || emote.any || unit.helpTarget != 0 || unit.buildTarget != 0;
    geom.mayBeDistant = !geom.special && !geom.selected && !unit.working && !unit.corpseShown;

    Inputs inputs;
    // A wreck has its own shape. A body that stands in for one stays as its script has left it.
    const bool isWreck = unit.corpseShown && !context.visuals.burntOut(unit.id);
    if (const Anim* anim = isWreck ? nullptr : context.visuals.anim(unit.id))
        inputs.pose = {*anim->pieceNames, anim->vm.pieces()};
    const Attitude attitude = bodyAttitude(m, context.visuals, unit);
    inputs.key = {.mesh = &mesh,
                  .pieceNames = inputs.pose.names.data(),
                  .angle = emote.turn - drawn.heading,
                  .pitch = static_cast<std::uint16_t>(attitude.pitch),
                  .roll = static_cast<std::uint16_t>(attitude.roll),
                  .colour = static_cast<std::uint8_t>(m.viewer.seats.colorIndex(unit.owner)),
                  .allStill = !mesh.animations.empty() && rests(unit),
                  .corpse = unit.corpseShown,
                  .castsShadow = m.prefs.unitShadows && !unit.underConstruction && !unit.type->noShadow};
    inputs.place = {{anchor.x, anchor.y - emote.hop * zoom}, zoom};
    const float shadowY = flies ? m.projectGround(point).y : anchor.y;
    inputs.shadowPlace = {{anchor.x + shadowAside * zoom, shadowY}, zoom};
    inputs.look = lookOf(context, unit, emote);
    return inputs;
}

void GeometryBuilder::buildUnitGeom(const BuildContext& context, const UnitR& unit, UnitGeom& geom) {
    const Visual* visual = context.visuals.model(unit.id);
    if (!visual || (unit.underConstruction && !unit.buildStarted)) return geom.clear();
    const Inputs inputs = inputsOf(context, unit, visual->mesh, geom);
    isPosed = false;

    const bool posedAlike = samePieces(inputs.pose.states, geom.pieceStates);
    ShapeChange shape = posedAlike && inputs.key == geom.key ? ShapeChange::None : ShapeChange::Outline;
    if (inputs.key.mesh != geom.key.mesh || inputs.key.pieceNames != geom.key.pieceNames)
        bindPieces(visual->mesh, inputs.pose.names, geom.binding);
    if (!posedAlike) geom.pieceStates.assign(inputs.pose.states.begin(), inputs.pose.states.end());
    geom.key = inputs.key;
    shape = std::max(shape, followTextures(geom));
    SDL_Texture* const page = context.atlasPages[geom.key.colour];
    if (std::exchange(geom.atlasPage, page) != page) shape = std::max(shape, ShapeChange::Surface);

    geom.changed = shape == ShapeChange::None ? 0 : stage::all;
    if (inputs.place != geom.place)
        geom.changed |= inputs.look.reveal < 1 ? stage::position | stage::colour : stage::position;
    if (inputs.look != geom.look) geom.changed |= stage::colour;
    geom.place = inputs.place;
    geom.shadowPlace = inputs.shadowPlace;
    geom.look = inputs.look;

    if (geom.changed & ~stage::position) geom.shapeStamp = nextStamp();
    const std::uint8_t due = geom.pending | geom.changed;
    const bool putOff = due != 0 && context.impostors && context.impostors->holds(geom);
    geom.pending = putOff ? due : 0;
    geom.ran = putOff ? 0 : due;
    if (geom.changed != 0 || geom.ran != 0) geom.stamp = nextStamp();

    if (geom.ran & stage::geometry) buildTriangles(context, unit, geom);
    else if (geom.ran & stage::position) placeVertices(geom);
    if (geom.ran & stage::colour) colourVertices(geom);
    geom.shadowPending |= shape == ShapeChange::Outline;
    if (!putOff && std::exchange(geom.shadowPending, false)) buildShadow(unit, geom);
    if (geom.nanoframe) buildNanoframe(context, unit, geom);
    else geom.nano.pixels.clear();
    geom.cost = costOf(geom);
}

const PosedMesh& GeometryBuilder::pose(const UnitGeom& geom) {
    if (!std::exchange(isPosed, true))
        poseMesh(*geom.key.mesh, geom.binding, geom.pieceStates,
                 turnedBy(modelBodyTransform(geom.key.pitch, geom.key.roll), geom.key.angle), posed);
    return posed;
}

void GeometryBuilder::buildTriangles(const BuildContext& context, const UnitR& unit, UnitGeom& geom) {
    const WalkStyle style{geom.atlasPage, geom.key.colour, sim::isStructure(*unit.type),
                          context.art.unitScaleMode() != SDL_ScaleModeNearest, geom.key.allStill};
    tris.clear();
    collectTriangles(*geom.key.mesh, pose(geom), style, tris);
    // A unit that turns shows now more faces, now fewer. Room for most of them spares it growing step by
    // step.
    if (3 * tris.size() > geom.vertices.capacity()) {
        const std::size_t room =
            3 * std::max(tris.size() + tris.size() / 4, geom.key.mesh->triangles.size() * 3 / 4);
        geom.vertices.reserve(room);
        geom.sources.reserve(room);
    }
    sortIntoRuns(tris, order, geom.vertices, geom.runs);
    geom.sources.resize(geom.vertices.size());
    geom.extent = {};
    const ScreenPlace place = geom.place;
    for (std::size_t i = 0; i < geom.sources.size(); ++i) {
        geom.extent.add(geom.sources[i] = geom.vertices[i].position);
        geom.vertices[i].position = place(geom.sources[i]);
    }
}

void GeometryBuilder::buildShadow(const UnitR& unit, UnitGeom& geom) {
    const bool standsFree = unit.type->bmCode == 0 && !unit.type->digger;
    const ShadowStyle style{standsFree ? ShadowStyle::Diagonal : ShadowStyle::Straight, geom.key.colour,
                            geom.key.corpse, geom.key.allStill};
    shadow.clear();
    if (geom.key.castsShadow) collectShadow(*geom.key.mesh, pose(geom), style, shadow);
    // A piece that casts no shadow may move for ever, and the shadow's tile in the atlas stays good.
    if (shadow.sameBitsAs(geom.shadow)) return;
    geom.shadow = shadow;
    geom.shadowStamp = nextStamp();
}

void GeometryBuilder::buildNanoframe(const BuildContext& context, const UnitR& unit, UnitGeom& geom) {
    const std::uint32_t tick = context.m.frame.tick;
    if (!geom.nano.pixels.empty() && geom.nano.tick == tick && !(geom.changed & stage::geometry)) return;
    const NanoStyle style{
        geom.key.colour, sim::isStructure(*unit.type), unit.type->digger ? 125 : 50, unit.buildLeft, tick,
        unit.id};
    raster.build(*geom.key.mesh, pose(geom), style, context.art.palette, context.art.textures.shades(),
                 geom.nano);
}

}  // namespace vh::client
