#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace vh::sim {
class TypeRegistry;
struct UnitType;
}  // namespace vh::sim

namespace vh::client {
struct RangeRingStats;
}

// What the sheet of a unit type says, and where. Nothing here draws or keeps anything.
namespace vh::client::unitinfo {

// Positions are pixels of the sheet's GUI screen.
struct Text {
    std::string text;
    int x = 0, y = 0;
};

struct Sheet {
    int width = 480, height = 190;
    int doneY = 145;  // The top of the button that closes the sheet.
    std::vector<Text> texts;
};

struct WeaponRow {
    std::string weaponName, damageText, rangeText, reloadText, splashText;
    std::string secondLine;     // Notes on the weapon; empty when there are none.
    bool damageVaries = false;  // Some units take another damage than the one shown.
};

// Gives the width of a text in pixels of the sheet.
using Measure = std::function<int(const std::string&)>;

// `builder` sets the build time, and may be null.
Sheet sheet(const sim::UnitType& type, const sim::UnitType* builder, const RangeRingStats& stats,
            const Measure& measure);

// The text, cut and ended with "..." when it is wider than `width`.
std::string fit(const std::string& text, int width, const Measure& measure);

// One text for each label of the sheet's upper left block; those of the two headings are empty.
std::array<std::string, 8> values(const sim::UnitType& type, const sim::UnitType* builder);
std::vector<std::pair<std::string, std::string>> sensorRows(const RangeRingStats& stats);
std::vector<WeaponRow> weaponRows(const sim::UnitType& type);

// Counts the ticks as the simulation spends them, rounding errors and all, which can take milliseconds. None
// when the builder would never finish.
std::optional<int> buildTicks(const sim::UnitType& type, const sim::UnitType* builder);
std::string buildTimeText(const sim::UnitType& type, const sim::UnitType* builder);

// The builder whose build time the sheet shows: the first of `selected` that builds the type, else the
// fastest factory, else the fastest mobile builder, else null.
const sim::UnitType* builderFor(const sim::UnitType& type, const std::vector<const sim::UnitType*>& selected,
                                const sim::TypeRegistry& registry);

std::string metres(double mapUnits);
std::string formatTicks(int ticks);

}  // namespace vh::client::unitinfo
