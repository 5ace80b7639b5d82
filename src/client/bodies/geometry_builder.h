#pragma once

#include "client/bodies/unit_geom.h"
#include "client/work/retained.h"

namespace vh::client {

class DistantModels;
class GameArt;
class UnitVisuals;
struct Moment;
struct UnitR;

// What every build of a frame reads. Nobody changes any of it meanwhile.
struct BuildContext {
    const Moment& m;
    const UnitVisuals& visuals;
    const GameArt& art;
    std::span<SDL_Texture* const> atlasPages;  // by colour
    const DistantModels* impostors;            // null: no stage may be put off
};

// Brings the geometry of units up to date. There is one for each thread, and it writes only to itself and to
// the entry that it is given.
class alignas(64) GeometryBuilder {
  public:
    explicit GeometryBuilder(unsigned thread) : lastStamp(std::uint64_t{thread} << 48) {}

    void buildUnitGeom(const BuildContext& context, const UnitR& unit, UnitGeom& geom);
    void trim(render::RetainedLists& retained) { retained.trim(tris, order, shadow.opaque, shadow.masked); }
    // A number that no builder has given out before.
    std::uint64_t nextStamp() { return ++lastStamp; }

  private:
    struct Inputs;

    static Inputs inputsOf(const BuildContext& context, const UnitR& unit, const Mesh& mesh, UnitGeom& geom);
    const PosedMesh& pose(const UnitGeom& geom);
    void buildTriangles(const BuildContext& context, const UnitR& unit, UnitGeom& geom);
    void buildShadow(const UnitR& unit, UnitGeom& geom);
    void buildNanoframe(const BuildContext& context, const UnitR& unit, UnitGeom& geom);

    std::uint64_t lastStamp;
    bool isPosed = false;  // `posed` is of the unit that is being built
    PosedMesh posed;
    std::vector<Tri> tris;
    std::vector<std::uint64_t> order;
    ShadowShape shadow;
    NanoRaster raster;
};

}  // namespace vh::client
