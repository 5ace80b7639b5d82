#pragma once

#include "sim/types/move_class.h"
#include "sim/types/unit_type.h"

#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace vh::hpi {
class Vfs;
}

namespace vh::sim {

// Every unit type and weapon of a data set. Loaded once, then only read, from any thread. Worlds, orders and
// shots keep pointers into it, so it outlives them and nothing in it ever moves. All walks go in name order:
// what peers derive from a walk is the same everywhere.
class TypeRegistry {
  public:
    TypeRegistry() = default;
    TypeRegistry(const TypeRegistry&) = delete;
    TypeRegistry& operator=(const TypeRegistry&) = delete;

    // Forgets all types. No World may still point to them.
    void clear();
    void loadMoveInfo(const hpi::Vfs& data, std::string_view path);
    void loadDir(const hpi::Vfs& data, std::string_view folder);
    void loadBuildTree(const hpi::Vfs& data, std::string_view folder);

    // Finds a type by its name in any letter case. Returns null for an unknown name.
    const UnitType* find(std::string_view name) const;
    const std::vector<std::string>& buildable(std::string_view builder) const;
    std::vector<const UnitType*> combatUnits(std::string_view side) const;
    const std::map<std::string, UnitType>& types() const { return byName; }
    // Returns the types that came second to a name, which find() never gives.
    const std::map<std::string, UnitType>& shadowed() const { return laterOnes; }
    const VhWeaponTable* weapons() const { return weaponTable.size() ? &weaponTable : nullptr; }
    const MoveClass* moveClass(std::string_view name) const;
    std::size_t moveClassCount() const;
    // Returns a line for each fault in the files, in reading order.
    const std::vector<std::string>& problems() const { return faults; }

  private:
    void addType(UnitType type, const std::string& path);
    void numberTypes();

    std::map<std::string, UnitType> byName, laterOnes;
    std::map<std::string, MoveClass> moveClasses;  // by their names, and by those of their sections
    VhWeaponTable weaponTable;
    std::vector<std::string> faults;
};

}  // namespace vh::sim
