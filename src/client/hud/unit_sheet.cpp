#include "client/hud/unit_sheet.h"

#include "base/ascii.h"
#include "base/numbers.h"
#include "client/overlays/range_stats.h"
#include "client/view/printed.h"
#include "sim/core/ticks.h"
#include "sim/types/type_registry.h"

#include <algorithm>
#include <cmath>

namespace vh::client::unitinfo {
namespace {

using sim::UnitType;
using sim::Weapon;
using sim::WeaponFlag;

constexpr double ticksPerSecond = sim::ticksPerSecond, metresPerMapUnit = 0.4,
                 degreesPerAngleUnit = 360.0 / 65536;
constexpr double largestWithDecimal = 9.95;  // From here on one decimal would print as "10.0".
constexpr const char* notAvailable = "N/A";

constexpr int lineHeight = 15, firstLineY = 32, weaponsY = 160, valueX = 240, rightEdge = 465;

struct Label {
    const char* text;
    int x;
};
constexpr std::array<Label, 8> labels{{{"Cost", 130},
                                       {"Energy", 140},
                                       {"Metal", 140},
                                       {"Build Time", 140},
                                       {"Statistics", 130},
                                       {"Max Velocity", 140},
                                       {"Acceleration", 140},
                                       {"Turn Rate", 140}}};
using Columns = std::array<std::string, 4>;
constexpr std::array<int, 4> columnRight{280, 345, 410, rightEdge};

void append(std::string& list, const char* separator, const std::string& item) {
    if (item.empty()) return;
    if (!list.empty()) list += separator;
    list += item;
}

std::string costNote(const Weapon& weapon) {
    std::string cost;
    if (weapon.metalPerShot > 0) append(cost, " + ", printed("%.0f M", weapon.metalPerShot));
    if (weapon.energyPerShot > 0) append(cost, " + ", printed("%.0f E", weapon.energyPerShot));
    if (!weapon.has(WeaponFlag::Stockpile)) return cost.empty() ? cost : cost + " a shot";
    return "stockpile: " + formatTicks(weapon.reloadTicks) + (cost.empty() ? cost : ", " + cost + " each");
}

bool intercepts(const Weapon& weapon) { return weapon.has(WeaponFlag::Interceptor) && weapon.coverage > 0; }

std::string notesOn(const Weapon& weapon, bool isDgun) {
    const std::pair<bool, const char*> kinds[] = {
        {isDgun, "D-gun"},
        {!isDgun && weapon.has(WeaponFlag::CommandFire), "manual fire"},
        {weapon.has(WeaponFlag::ToAirWeapon), "air only"},
        {weapon.has(WeaponFlag::WaterWeapon), "water only"},
        {weapon.has(WeaponFlag::Paralyzer), "paralyzer"},
        {intercepts(weapon), "interceptor"}};
    std::string notes;
    for (const auto& [holds, note] : kinds)
        if (holds) append(notes, ", ", note);
    append(notes, ", ", costNote(weapon));
    return notes;
}

std::string reloadText(const Weapon& weapon) {
    if (weapon.has(WeaponFlag::Stockpile)) return "-";
    const double seconds = weapon.reloadTicks / ticksPerSecond;
    return seconds < 10 ? printed("%.2f s", seconds) : formatTicks(weapon.reloadTicks);
}

WeaponRow rowOf(const Weapon& weapon, bool isDgun) {
    constexpr int largestDirectHit = 16;  // a diameter in map units
    WeaponRow row;
    row.weaponName = weapon.name.empty() ? weapon.key : weapon.name;
    row.damageVaries = std::ranges::any_of(
        weapon.damages, [&](const auto& against) { return against.second != weapon.defaultDamage; });
    row.damageText = std::to_string(weapon.defaultDamage);
    if (weapon.burst > 1) row.damageText += printed(" x%d", weapon.burst);
    if (row.damageVaries) row.damageText += '*';
    row.rangeText = metres(intercepts(weapon) ? weapon.coverage : weapon.range);
    row.reloadText = reloadText(weapon);
    row.splashText = weapon.areaOfEffect > largestDirectHit ? metres(weapon.areaOfEffect / 2) : "-";
    row.secondLine = notesOn(weapon, isDgun);
    return row;
}

// Returns the y of the last line.
int addWeapons(std::vector<Text>& texts, const std::vector<WeaponRow>& rows, const Measure& measure) {
    int y = weaponsY;
    const auto addColumns = [&](const Columns& columns) {
        for (std::size_t i = 0; i < columns.size(); ++i)
            texts.push_back({columns[i], columnRight[i] - measure(columns[i]), y});
    };
    const auto addLine = [&](const std::string& text, int x, int width) {
        y += lineHeight;
        texts.push_back({fit(text, width, measure), x, y});
    };
    texts.push_back({"Weapons", 20, y});
    addColumns({"Damage", "Range", "Reload", "Splash"});
    for (const WeaponRow& row : rows) {
        addLine(row.weaponName, 30, 180);
        addColumns({row.damageText, row.rangeText, row.reloadText, row.splashText});
        if (!row.secondLine.empty()) addLine(row.secondLine, 40, 430);
    }
    if (std::ranges::any_of(rows, &WeaponRow::damageVaries))
        addLine("* default damage; some units take more or less", 30, 440);
    return y;
}

}  // namespace

Sheet sheet(const UnitType& type, const UnitType* builder, const RangeRingStats& stats,
            const Measure& measure) {
    Sheet result;
    std::vector<Text>& texts = result.texts;
    int y = firstLineY - lineHeight;
    for (const Label& label : labels) texts.push_back({label.text, label.x, y += lineHeight});
    y = firstLineY - lineHeight;
    for (const std::string& value : values(type, builder)) texts.push_back({value, valueX, y += lineHeight});

    y = firstLineY;
    texts.push_back({"Sensors", 315, y});
    for (const auto& [name, distance] : sensorRows(stats)) {
        texts.push_back({name, 325, y += lineHeight});
        texts.push_back({distance, rightEdge - measure(distance), y});
    }

    if (const std::vector<WeaponRow> rows = weaponRows(type); !rows.empty()) {
        const int lastLine = addWeapons(texts, rows, measure);
        result.height = lastLine + 68;
        result.doneY = lastLine + 23;
    }
    return result;
}

std::string fit(const std::string& text, int width, const Measure& measure) {
    constexpr std::size_t longestWorthTrying = 256;  // A mod's name may have any length.
    if (measure(text) <= width) return text;
    std::string start = text.substr(0, longestWorthTrying);
    while (!start.empty() && (start.back() == ' ' || measure(start + "...") > width)) start.pop_back();
    return start + "...";
}

std::array<std::string, 8> values(const UnitType& type, const UnitType* builder) {
    const auto whenMobile = [&](const char* format, double perTick, double unit) {
        return type.bmCode != 0 ? printed(format, perTick * ticksPerSecond * unit) : notAvailable;
    };
    return {"",
            std::to_string(toInt32(type.buildCostEnergy)),
            std::to_string(toInt32(type.buildCostMetal)),
            buildTimeText(type, builder),
            "",
            whenMobile("%.1f m/s", type.maxVelocity.toFloat(), metresPerMapUnit),
            whenMobile("%.2f m/s/s", type.acceleration.toFloat(), metresPerMapUnit),
            whenMobile("%.0f deg/s", static_cast<sim::Bam>(type.turnRate), degreesPerAngleUnit)};
}

std::vector<std::pair<std::string, std::string>> sensorRows(const RangeRingStats& stats) {
    const std::pair<const char*, int> others[] = {{"Radar", stats.radar},
                                                  {"Sonar", stats.sonar},
                                                  {"Radar Jammer", stats.radarJammer},
                                                  {"Sonar Jammer", stats.sonarJammer}};
    std::vector<std::pair<std::string, std::string>> rows;
    rows.emplace_back("Sight", metres(stats.sight));
    for (const auto& [name, range] : others)
        if (range > 0) rows.emplace_back(name, metres(range));
    return rows;
}

std::vector<WeaponRow> weaponRows(const UnitType& type) {
    std::vector<WeaponRow> rows;
    for (auto weapon = type.weapons.begin(); weapon != type.weapons.end(); ++weapon) {
        const bool isFirstOfItsKind = std::ranges::find(type.weapons, weapon->id, &Weapon::id) == weapon;
        if (weapon->id > 0 && isFirstOfItsKind)
            rows.push_back(rowOf(*weapon, isDgunSlot(type, static_cast<int>(weapon - type.weapons.begin()))));
    }
    return rows;
}

std::optional<int> buildTicks(const UnitType& type, const UnitType* builder) {
    constexpr int mostTicks = 10'000'000;
    if (!builder) return std::nullopt;
    const float workPerTick =
        std::floor(static_cast<float>(toInt32(builder->workerTime)) / sim::ticksPerSecond);
    const float step = workPerTick / std::max(1.0f, type.buildTime);
    float left = 1;
    for (int ticks = 1; ticks <= mostTicks; ++ticks) {
        const float next = left - step;
        if (!(next < left)) break;
        if (next <= 0) return ticks;
        left = next;
    }
    return std::nullopt;
}

std::string buildTimeText(const UnitType& type, const UnitType* builder) {
    const std::optional<int> ticks = buildTicks(type, builder);
    return ticks ? formatTicks(*ticks) : notAvailable;
}

const UnitType* builderFor(const UnitType& type, const std::vector<const UnitType*>& selected,
                           const sim::TypeRegistry& registry) {
    const auto builds = [&](const UnitType* builder) {
        return builder->builder &&
               std::ranges::any_of(registry.buildable(builder->name),
                                   [&](const std::string& name) { return sameName(name, type.name); }) &&
               buildTicks(type, builder);
    };
    if (const auto found = std::ranges::find_if(selected, builds); found != selected.end()) return *found;

    const auto rank = [](const UnitType& t) {
        return std::pair{t.maxVelocity <= sim::Fixed(), t.workerTime};
    };
    const UnitType* best = nullptr;
    for (const auto& [name, other] : registry.types())
        if ((!best || rank(other) > rank(*best)) && builds(&other)) best = &other;
    return best;
}

std::string metres(double mapUnits) {
    const double length = mapUnits * metresPerMapUnit;
    return length < largestWithDecimal ? printed("%.1f m", length) : printed("%ld m", std::lround(length));
}

std::string formatTicks(int ticks) {
    const double exact = ticks / ticksPerSecond;
    if (exact < largestWithDecimal) return printed("%.1f s", exact);
    const long seconds = std::lround(exact), minutes = seconds / 60;
    if (minutes == 0) return printed("%ld s", seconds);
    if (minutes >= 60) return printed("%ld h %ld min", minutes / 60, minutes % 60);
    return seconds % 60 == 0 ? printed("%ld min", minutes) : printed("%ld min %ld s", minutes, seconds % 60);
}

}  // namespace vh::client::unitinfo
