/*
 * Turns a script's request to explode a piece into flying debris, and moves that debris tick by
 * tick until it ends. explodePiece fills in the place, tick and owner, and launch then sends off
 * either a copy of the model object or one fragment for each usable face. stepDebris later catches
 * the records up with the frame, and stepPiece picks the rules for a fragment or a whole piece.
 * Launching and moving meet in the detachedPieces list, whose contents also limit new launches.
 * All throws draw from the shared fxRand, so adding or reordering draws changes the debris that
 * follows.
 */
#include "client/visuals/debris.h"

#include "client/art/game_art.h"
#include "client/view/moment.h"
#include "client/visuals/anim.h"
#include "client/visuals/cob_cache.h"

#include <algorithm>
#include <cmath>

namespace vh::client {

namespace {

using sim::Fixed;
using Vertex = std::array<std::int32_t, 3>;

constexpr std::size_t mostPieces = 100;
constexpr std::ptrdiff_t mostFragments = 300;
constexpr std::array pictures{"fx:explosion", "fx:explode2", "fx:explode3",
                              "fx:explode4",  "fx:explode5", "fx:nuke1"};

// Keeps the low 32 bits, so a raw 2147483648 becomes -2147483648 instead of stopping at the limit.
Fixed wrapped(std::int64_t raw) { return Fixed::fromRaw(static_cast<std::int32_t>(raw)); }

// ---- The blast

struct Throw {
    sim::Point3 vel;
    std::array<std::int16_t, 3> spin;
};

Throw randomThrow(FxRandom& random) {
    Throw thrown{};
    // The order of the axes decides which draw each one gets. The braces below are evaluated left
    // to right too, so the speeds draw x, height, z.
    for (const std::size_t axis : {2, 0, 1})
        thrown.spin[axis] = static_cast<std::int16_t>(random.below(3000));
    // A draw of 5 gives 15 * 16384 = 245760 raw, and one above 20 turns the direction round.
    const auto sideways = [&] { return Fixed::fromRaw((20 - random.below(40)) * 16384); };
    thrown.vel = {sideways(), Fixed::fromInt(random.below(10)), sideways()};
    return thrown;
}

bool launchWhole(const FxContext& fx, DetachedPiece debris, const Anim& anim, std::size_t piece,
                 bool withChildren) {
    // This counts the whole list: fragments in flight take up room for whole pieces, though whole
    // pieces take none from fragments.
    if (fx.effects.detachedPieces.size() >= mostPieces) return false;
    // A copy, because the children and the offset are changed below and the model is shared by all
    // units of the type.
    tdo::Object object = *anim.script->objects[piece];
    if (!withChildren) object.children.clear();
    object.offset = {};  // Its place and its turn go into the flight, and must not count twice.
    debris.mesh = fx.art.meshOf(object);
    debris.pieceNames = *anim.pieceNames;
    // The machine is in the middle of a tick, so its pieces for drawing are behind.
    for (const cob::RetailPiece& state : anim.vm.retailPieces())
        debris.pose.push_back(cob::drawnState(state));
    // The piece's own turn starts the flight in angles, so the pose must hold it only for the
    // other pieces.
    debris.pose[piece].position = debris.pose[piece].angle = {};
    for (std::size_t axis = 0; axis < 3; ++axis)
        debris.angles[axis] = static_cast<sim::Bam>(anim.vm.retailPieces()[piece].angle[axis]);
    fx.effects.detachedPieces.push_back(std::move(debris));
    return true;
}

using Quad = std::array<Vertex, 4>;

// Gives nothing for a face without exactly four corners, or with an index beyond the vertices. The
// caller then leaves that face out.
std::optional<Quad> quadOf(const tdo::Object& object, const tdo::Primitive& face) {
    Quad quad;
    if (face.indices.size() != quad.size()) return std::nullopt;
    for (std::size_t corner = 0; corner < quad.size(); ++corner) {
        if (face.indices[corner] >= object.rawVertices.size()) return std::nullopt;
        quad[corner] = object.rawVertices[face.indices[corner]];
    }
    return quad;
}

// The cross product of the edges from corner 1 to corners 2 and 0. With corner 1 at the origin,
// corner 2 at z = 1 and corner 0 at x = 1, it points straight up. A face without area keeps a zero
// normal, as dividing by its length would fail.
std::array<float, 3> normalOf(const Quad& quad) {
    std::array<float, 3> a{}, b{};
    for (std::size_t axis = 0; axis < 3; ++axis) {
        const auto at = [&](std::size_t corner) { return Fixed::fromRaw(quad[corner][axis]).toFloat(); };
        a[axis] = at(2) - at(1);
        b[axis] = at(0) - at(1);
    }
    std::array normal{a[1] * b[2] - a[2] * b[1], a[2] * b[0] - a[0] * b[2], a[0] * b[1] - a[1] * b[0]};
    if (const float length = std::hypot(normal[0], normal[1], normal[2]); length > 0)
        for (float& part : normal) part /= length;
    return normal;
}

// The face alone, around a point half a unit behind its middle.
tdo::Object shardOf(const Quad& quad, const std::array<float, 3>& normal, const tdo::Primitive& face) {
    tdo::Object shard;
    shard.name = "__shatter";
    shard.primitives.push_back({face.color, face.texture, {0, 1, 2, 3}});
    // Each corner is a copy, so the sums below keep reading the unmoved quad while the corners
    // shift.
    for (Vertex corner : quad) {
        for (std::size_t axis = 0; axis < 3; ++axis) {
            // Summed in 64 bits, since four large coordinates can exceed 32. For a normal of 1
            // along this axis and all four corners at 0, the sum is -131070, a quarter of it is
            // -32767, and the corners end up at 32767, in front of the new origin.
            std::int64_t sum = -2 * toInt32(65535 * normal[axis]);
            for (const Vertex& other : quad) sum += other[axis];
            corner[axis] = sim::saturate32(corner[axis] - sum / 4);
            shard.vertices.push_back(Fixed::fromRaw(corner[axis]).toFloat());
        }
        shard.rawVertices.push_back(corner);
    }
    return shard;
}

// Outwards, and up with the speed that gravity takes away in a second.
Throw shardThrow(FxRandom& random, const std::array<float, 3>& normal, std::int64_t gravity) {
    const auto scatter = [&] { return (80 - random.below(160)) * 512; };
    // Drawn one by one in the order x, z, height. Written inside the braces below, they would take
    // their draws in another order.
    const std::int32_t x = scatter();
    const std::int32_t z = scatter();
    const std::int32_t y = scatter();
    Throw thrown{};
    for (std::int16_t& spin : thrown.spin) spin = static_cast<std::int16_t>(800 - random.below(1600));
    // Every call draws again, so x and z get different strengths: a normal part of 1 and a draw of
    // 100 give 51200 raw. The height of the normal has no part in the throw.
    const auto outwards = [&](std::size_t axis) { return toInt32(512 * normal[axis]) * random.below(200); };
    thrown.vel = {wrapped(x + outwards(0)), wrapped(y + ticksPerSecond * gravity), wrapped(z - outwards(2))};
    return thrown;
}

// The record passed in is the pattern for all fragments, which share its place, tick, owner and
// burst flag but get their own mesh and throw. Returns false when no face was usable or no room
// was left.
bool shatter(const FxContext& fx, DetachedPiece debris, const tdo::Object& object) {
    std::vector<DetachedPiece>& flying = fx.effects.detachedPieces;
    const std::size_t before = flying.size();
    std::ptrdiff_t room = mostFragments - std::ranges::count_if(flying, &DetachedPiece::fragment);
    debris.fragment = debris.falls = true;
    for (std::size_t index = 0; index < object.primitives.size() && room > 0; ++index) {
        const tdo::Primitive& face = object.primitives[index];
        const std::optional<Quad> quad = quadOf(object, face);
        // The selection primitive is left out, and a skipped face uses up neither room nor random
        // draws.
        if (!quad || static_cast<std::int32_t>(index) == object.selectionPrimitive) continue;
        const std::array<float, 3> normal = normalOf(*quad);
        const Throw thrown = shardThrow(fx.effects.fxRand, normal, fx.m.facts.gravityPerTick);
        // This reference holds only until the list grows again, so the fragment is completed
        // before the next face.
        DetachedPiece& fragment = flying.emplace_back(debris);
        fragment.mesh = fx.art.meshOf(shardOf(*quad, normal, face));
        fragment.vel = thrown.vel;
        fragment.spin = thrown.spin;
        --room;
    }
    return flying.size() > before;
}

bool launch(const FxContext& fx, DetachedPiece debris, const Anim& anim, std::size_t piece,
            std::int32_t flags) {
    // Drawn before the checks, so a piece that the model lacks advances the random numbers as
    // well. Shattering draws this throw too, then gives each fragment its own.
    const Throw thrown = randomThrow(fx.effects.fxRand);
    // A negative piece number has become a huge one through the caller's cast and is caught by the
    // size test.
    if (piece >= anim.script->objects.size() || !anim.script->objects[piece]) return false;
    debris.vel = thrown.vel;
    debris.spin = thrown.spin;
    debris.falls = (flags & explode_flag::fall) != 0;
    debris.bursts = (flags & explode_flag::burstOnHit) != 0;
    // Shattering wins over withChildren: only the faces of the object itself fly, not those of its
    // children.
    if (flags & explode_flag::shatter) return shatter(fx, std::move(debris), *anim.script->objects[piece]);
    return launchWhole(fx, std::move(debris), anim, piece, (flags & explode_flag::withChildren) != 0);
}

// ---- The flight

// Half way between the highest and the lowest corner of the cell; -1 off the map.
std::int32_t retailDebrisTerrainHeight(const Ground& ground, const sim::Point3& point) {
    const int column = point[0].floorInt() / sim::cellSize, row = point[2].floorInt() / sim::cellSize;
    if (column < 0 || row < 0 || column >= ground.width() || row >= ground.height()) return -1;
    const auto corner = [&](int right, int down) {
        // Cells in the last column or row have no neighbour further on, so they use the edge
        // heights again.
        return ground.heights()[std::min(row + down, ground.height() - 1) * ground.width() +
                                std::min(column + right, ground.width() - 1)];
    };
    const auto [lowest, highest] = std::minmax({corner(0, 0), corner(1, 0), corner(0, 1), corner(1, 1)});
    // Corners of 10, 12, 14 and 20 give 15; the two middle heights do not matter.
    return (lowest + highest) / 2;
}

void turn(DetachedPiece& piece) {
    for (std::size_t axis = 0; axis < 3; ++axis)
        piece.angles[axis] = static_cast<sim::Bam>(piece.angles[axis] + piece.spin[axis]);
}

// Tests the sea and the ground before moving, with the terrain under the present position. A
// bounce halves all three speeds and turns the vertical one round: falling at 6 goes on upwards at
// 3, while falling at 3 would leave 1.5, less than leastBounce, and the piece lands.
DebrisFate stepWhole(DetachedPiece& piece, const Ground& ground, Fixed gravity) {
    constexpr Fixed leastBounce = Fixed::fromInt(2);
    if (piece.pos[1] <= Fixed::fromInt(ground.seaLevel())) return DebrisFate::Sinks;
    if (piece.pos[1] + piece.vel[1] <= Fixed::fromInt(retailDebrisTerrainHeight(ground, piece.pos))) {
        for (Fixed& speed : piece.vel) speed = Fixed::fromRaw(speed.raw() >> 1);
        piece.vel[1] = -piece.vel[1];
        if (piece.vel[1] < leastBounce) return DebrisFate::Lands;
    }
    piece.pos = movedBy(piece.pos, piece.vel);
    turn(piece);
    // Gravity comes after the move, so it first shows in the next tick. Without the fall flag the
    // piece keeps its speed until it bounces or ends.
    if (piece.falls) piece.vel[1] -= gravity;
    return DebrisFate::Flies;
}

// Moves first and tests afterwards, unlike a whole piece. On a hit it goes back to where the tick
// began and bounces with half the vertical speed, keeping its sideways speeds. After gravity, a
// fall of 4 turns into a rise of 2 and flies on; a fall of 1 turns into 0.5, whose floor is 0, and
// lands.
DebrisFate stepFragment(DetachedPiece& piece, const Ground& ground, Fixed gravity) {
    const sim::Point3 before = piece.pos;
    turn(piece);
    piece.pos = movedBy(piece.pos, piece.vel);
    piece.vel[1] -= gravity;
    const std::int32_t floor = retailDebrisTerrainHeight(ground, piece.pos);
    // Being below sea level is not enough: over ground at or above the sea, the fragment goes on
    // to the ground test.
    if (piece.pos[1] <= Fixed::fromInt(ground.seaLevel()) && floor < ground.seaLevel())
        return DebrisFate::Sinks;
    if (floor < piece.pos[1].floorInt()) return DebrisFate::Flies;
    piece.pos = before;
    piece.vel[1] = Fixed::fromRaw(-(piece.vel[1].raw() / 2));
    return piece.vel[1].floorInt() > 0 ? DebrisFate::Flies : DebrisFate::Lands;
}

// Debris that merely runs out of time shows nothing. The effects start at the tick in which the
// piece ended, which may lie before the presented one.
void burst(const FxContext& fx, const DetachedPiece& piece, DebrisFate fate) {
    if (fate == DebrisFate::Lands)
        spawnExplosion(fx, "fx:explosion", piece.pos, FlashSize::Small, piece.lastTick);
    if (fate == DebrisFate::Sinks && !fx.m.facts.noSeaLevelTrigger)
        spawnRetailEffect(fx, fx.m.facts.lavaWorld ? "fx:lavasplash" : "fx:h2oboom2", piece.pos,
                          piece.lastTick);
}

}  // namespace

bool explodePiece(const FxContext& fx, const UnitR& unit, const Anim& anim, std::int32_t piece,
                  std::int32_t flags) {
    const sim::Point3 point = piecePoint(unit, anim, piece);
    DetachedPiece debris;
    debris.pos = point;
    debris.lastTick = fx.m.frame.tick;
    debris.owner = unit.owner;
    // The record is moved away here, so the pictures below use the separate copy of the point.
    // They play even if nothing flies.
    const bool flies = !(flags & explode_flag::pictureOnly) &&
                       launch(fx, std::move(debris), anim, static_cast<std::size_t>(piece), flags);
    for (std::size_t picture = 0; picture < pictures.size(); ++picture)
        if (flags & explode_flag::firstPicture << picture)
            spawnExplosion(fx, pictures[picture], point, FlashSize::Large, fx.m.frame.tick);
    return flies;
}

DebrisFate stepPiece(DetachedPiece& piece, const Ground& ground, Fixed gravity) {
    // A piece that starts with 900 ticks moves 900 times. The next call finds 0, leaves -1 behind
    // and ends it.
    if (piece.ticksLeft-- == 0) return DebrisFate::Expires;
    return piece.fragment ? stepFragment(piece, ground, gravity) : stepWhole(piece, ground, gravity);
}

void stepDebris(const FxContext& fx) {
    constexpr std::int32_t ended = -1;
    for (DetachedPiece& piece : fx.effects.detachedPieces) {
        DebrisFate fate = DebrisFate::Flies;
        // Catches up one tick at a time: a piece last moved at tick 40 takes three steps for a
        // frame at tick 43, or fewer if it ends on the way.
        while (fate == DebrisFate::Flies && piece.lastTick < fx.m.frame.tick) {
            ++piece.lastTick;
            fate = stepPiece(piece, fx.m.ground, Fixed::fromRaw(fx.m.facts.gravityPerTick));
        }
        if (fate == DebrisFate::Flies) continue;
        if (piece.bursts) burst(fx, piece, fate);
        // Only marked here, because erasing would upset the running loop. A flying piece has 0 or
        // more ticks left, so the mark cannot hit one.
        piece.ticksLeft = ended;
    }
    std::erase_if(fx.effects.detachedPieces,
                  [](const DetachedPiece& piece) { return piece.ticksLeft == ended; });
}

}  // namespace vh::client
