/*
 * Writes a scenario as a version and four sections: types, units, rules and regions. Each section
 * is a count followed by its records, and the rules nest further counts inside. Texts fill fields
 * of fixed width.
 */
#include "demo/writers/crt.h"

#include "demo/writers/writers.h"

#include <bit>

namespace vh::demo {

namespace {

constexpr std::size_t nameBytes = 256, argumentBytes = 64;

void writeRules(Writer& file, const std::vector<CrtFile::Rule>& rules) {
    file.u32(rules.size());
    for (const CrtFile::Rule& rule : rules) {
        file.u32(rule.code);
        // All five arguments are written, empty or not, so a rule takes 4 + 5 * 64 = 324 bytes.
        for (const std::string& argument : rule.arguments) file.field(argument, argumentBytes);
    }
}

}  // namespace

Bytes writeCrt(const CrtFile& scenario) {
    Writer file;
    file.u32(std::bit_cast<std::uint32_t>(3.0F));
    file.u32(scenario.types.size());
    for (const CrtFile::TypeSetting& type : scenario.types) {
        file.field(type.type, nameBytes);
        for (int value : {type.health, type.armor, type.damage, type.kills}) file.u32(value);
    }
    file.u32(scenario.units.size());
    for (const CrtFile::PlacedUnit& unit : scenario.units) {
        file.field(unit.type, nameBytes), file.field(unit.name, nameBytes);
        // Nine words in a fixed order; with both names and the 20 bytes behind them, a unit takes
        // 568 bytes.
        for (int value : {unit.col, 200, unit.row, unit.owner, 100, 100, 100, unit.heading, 0})
            file.u32(value);
        file.field({}, 20);
    }
    file.u32(scenario.rules.size());
    // A list's position alone tells whose rules it holds, so empty lists are written too.
    for (const std::vector<CrtFile::Group>& list : scenario.rules) {
        file.u32(list.size());
        for (const CrtFile::Group& group : list)
            writeRules(file, group.conditions), writeRules(file, group.actions);
    }
    file.u32(scenario.regions.size());
    for (const CrtFile::Region& region : scenario.regions) {
        file.field(region.name, nameBytes);
        for (int value : {region.left, region.top, region.right, region.bottom}) file.u32(value);
    }
    return file.bytes;
}

}  // namespace vh::demo
