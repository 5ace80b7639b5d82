/*
 * Matches the pieces of a type's script to the objects of its model once, and places those pieces
 * in the world for single units. The CobCache constructor walks the model in the order of
 * modelPieces, so one index serves both lists. An Anim seeds its script machine from the unit's id
 * and keeps plain pointers into the cache, which therefore has to outlive it. piecePoint reads the
 * machine's current pieces through that link.
 */
#include "client/visuals/cob_cache.h"

#include "base/ascii.h"
#include "client/frame/unit_record.h"
#include "client/visuals/anim.h"
#include "sim/units/piece_points.h"

namespace vh::client {

namespace {

// In the order of ModelFacts::modelPieces.
void listObjects(const tdo::Object& object, std::vector<const tdo::Object*>& list) {
    // Parent first, then the whole subtree of each child: a root with children A and B, where A
    // holds C, gives root, A, C, B.
    list.push_back(&object);
    for (const tdo::Object& child : object.children) listObjects(child, list);
}

// Neighbouring ids must not give machines that fidget in step.
std::uint32_t seedOf(std::int32_t id) {
    // Going through 32 unsigned bits keeps a negative id from filling the upper half with ones.
    std::uint64_t z = static_cast<std::uint32_t>(id) + 0x9E3779B97F4A7C15;
    z = (z ^ z >> 30) * 0xBF58476D1CE4E5B9;
    z = (z ^ z >> 27) * 0x94D049BB133111EB;
    return static_cast<std::uint32_t>(z ^ z >> 31);
}

}  // namespace

// The class declares file before the members that read it, so it is set first. The parameter
// script is empty after the move.
CobCache::CobCache(std::shared_ptr<const cob::File> script, const tdo::Model& model)
    : file(std::move(script)),
      explosionReach(cob::explosionReachability(*file)),
      gaitCode(cob::gaitCode(*file)),
      modelPieces(sim::factsOf(model, file.get()).modelPieces),
      objects(file->pieces.size()),
      dependents(file->pieces.size()),
      hasActivate(file->scriptIndex("Activate") >= 0),
      hasBeginFlight(file->scriptIndex("BeginFlight") >= 0),
      hasDying(file->scriptIndex("Dying") >= 0),
      hasStartBuilding(file->scriptIndex("StartBuilding") >= 0),
      hasStartCloaking(file->scriptIndex("StartCloaking") >= 0),
      hasTurnDirection(file->scriptIndex("TurnDirection") >= 0),
      hasWindChange(file->scriptIndex("WindChange") >= 0) {
    for (const std::string& name : file->pieces) pieceNames.push_back(lowered(name));
    std::vector<const tdo::Object*> inOrder;
    listObjects(model.root, inOrder);
    for (std::size_t i = 0; i < modelPieces.size(); ++i) {
        const std::int32_t piece = modelPieces[i].script;
        if (piece < 0) continue;
        // If several objects map to one script piece, the first in walking order stays.
        if (!objects[piece]) objects[piece] = inOrder[i];
        // The climb goes on past ancestors without a script piece, so a piece below such an object
        // still counts for the pieces higher up.
        for (std::int32_t above = modelPieces[i].parent; above >= 0; above = modelPieces[above].parent)
            if (modelPieces[above].script >= 0) dependents[modelPieces[above].script].push_back(piece);
    }
}

Anim::Anim(std::int32_t unitId, const CobCache& cache)
    : id(unitId), script(&cache), pieceNames(&cache.pieceNames), vm(cache.file) {
    vm.seedRandom(seedOf(id));
    vm.setGaitCode(cache.gaitCode);
    vm.dependents = cache.dependents;
}

sim::Point3 pointOf(const UnitR& unit) {
    return {sim::Fixed::fromRaw(unit.fixX), sim::Fixed::fromRaw(unit.fixY), sim::Fixed::fromRaw(unit.fixZ)};
}

sim::Point3 piecePoint(const UnitR& unit, const Anim& anim, std::int32_t piece) {
    const std::array<std::int32_t, 3> offset =
        sim::retailPieceOrigin(anim.script->modelPieces, anim.vm.retailPieces(), piece, unit.script.heading,
                               static_cast<sim::Bam>(unit.pitch), static_cast<sim::Bam>(unit.roll));
    sim::Point3 point = pointOf(unit);
    for (std::size_t axis = 0; axis < point.size(); ++axis) point[axis] += sim::Fixed::fromRaw(offset[axis]);
    return point;
}

}  // namespace vh::client
