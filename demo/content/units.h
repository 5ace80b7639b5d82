#pragma once

#include <array>
#include <cstddef>
#include <span>
#include <string>
#include <string_view>

namespace vh::demo {

struct Side {
    std::string_view name;    // as players see it, at most 6 letters
    std::string_view prefix;  // of every unit name
    double speed;             // factors on the values of the unit table
    double hitPoints;
    double sight;
};
inline constexpr std::array<Side, 2> sides{
    {{"TARN", "tar", 1.05, 1.0, 1.1}, {"SCREE", "scr", 1.0, 1.0, 1.0}}};

// Builds the model and the script.
enum class Template { Truck, Tank, Walker, Hover, Ship, Plane, Works, Spinner, Panel, Tower, Silo, Plain };

// The set grows in three steps, each of them a complete game.
enum class Stage { A, B, C };
inline constexpr Stage shipped = Stage::C;

// One row makes a unit of each side. Values are those of the middle; the sides scale them.
struct Unit {
    Stage stage;
    std::string_view code;                  // unit name without the side's prefix
    std::array<std::string_view, 2> names;  // shown, by side
    int metal, energy, buildTime, hitPoints;
    double speed;  // map units a tick; 0 = a structure
    int turn, sight, footX, footZ;
    std::string_view moveClass;
    std::array<std::string_view, 3> weapons;  // empty = none; "a|b" = one for each side
    Template shape;
    std::string_view more;        // further lines of the unit file, "key=value;" each
    std::string_view roles = {};  // further category words
};

// The units that the set holds now.
std::span<const Unit> units();
bool inSet(std::string_view code);

// A value among the further lines, empty when the key is not there.
std::string_view valueOf(const Unit& unit, std::string_view key);
inline bool has(const Unit& unit, std::string_view key) { return !valueOf(unit, key).empty(); }

std::string_view weaponOf(const Unit& unit, std::size_t side, std::size_t slot);
bool isArmed(const Unit& unit);

inline std::string unitName(const Side& side, const Unit& unit) {
    return std::string(side.prefix) + std::string(unit.code);
}

// Both halves of such a name.
struct SideUnit {
    const Unit& unit;
    std::size_t side;
};
SideUnit unitNamed(std::string_view name);

}  // namespace vh::demo
