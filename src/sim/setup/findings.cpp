/*
 * Counts what a loaded type registry holds and puts the counts into words. findingsIn() gathers
 * them in one pass over the types and then checks the sides; summary() makes one line of them, and
 * doubts() lists what looks absent from the game data.
 */
#include "sim/setup/findings.h"

#include "base/ascii.h"
#include "data/archives/sides.h"
#include "sim/types/type_registry.h"

#include <algorithm>

namespace vh::sim {
namespace {

std::string counted(std::size_t count, const std::string& noun, const std::string& more) {
    return std::to_string(count) + " " + noun + (count == 1 ? "" : more);
}

}  // namespace

std::string Findings::summary() const {
    // Gives, for instance, "12 types, 9 armed, 1 builder with a menu, 2 movement classes". The
    // builders named here are the types with build options.
    return counted(types, "type", "s") + ", " + std::to_string(armed) + " armed, " +
           counted(withMenu, "builder", "s") + (withMenu == 1 ? " with a menu, " : " with menus, ") +
           counted(moveClasses, "movement class", "es");
}

std::vector<std::string> Findings::doubts() const {
    // Without types the shares below would all be 0 of 0 and raise no doubt, so this is told
    // alone.
    if (types == 0) return {"the game data has no unit types: see units/*.fbi"};
    std::vector<std::string> doubts;
    const auto doubt = [&](std::size_t found, std::size_t among, const std::string& what) {
        // Any game has more of these than one in ten.
        if (found * 10 < among)
            doubts.push_back((found == 0 ? "none" : "only " + std::to_string(found)) + " of " +
                             std::to_string(among) + " " + what);
    };
    doubt(armed, types, "units are armed: see weapons/*.tdf and units/*.fbi");
    doubt(withMenu, builders, "builders have a menu: see canbuild/*.tdf");
    doubt(scripted, types, "units have a script: see scripts/*.cob");
    doubt(withModel, types, "units have a model: see objects3d/*.3do");
    if (moveClasses == 0) doubts.push_back("there are no movement classes: see gamedata/moveinfo.tdf");
    for (const std::string& side : sidesWithoutCommander)
        doubts.push_back("side " + side + " has no commander: see gamedata/sidedata.tdf");
    return doubts;
}

Findings findingsIn(const TypeRegistry& registry) {
    Findings found;
    found.moveClasses = registry.moveClassCount();
    for (const auto& [name, type] : registry.types()) {
        ++found.types;
        found.armed += !type.weapons.empty();
        found.scripted += type.script != nullptr;
        found.withModel += !type.modelPieces.empty();
        found.builders += type.builder;
        found.withMenu += !type.buildOptions.empty();
    }
    const auto hasUnits = [&](const std::string& side) {
        return std::ranges::any_of(registry.types(),
                                   [&](const auto& type) { return sameName(type.second.side, side); });
    };
    for (int side = 0; side < sides::count(); ++side) {
        // The first two sides need a commander in any case, a later one only if some type belongs
        // to it. The walk over all types is made only for a later side without one.
        const std::string name = sides::at(side).name;
        // A third side may be there for scenery alone.
        if (!registry.find(sides::commander(side)) && (side < 2 || hasUnits(name)))
            found.sidesWithoutCommander.push_back(name);
    }
    return found;
}

}  // namespace vh::sim
