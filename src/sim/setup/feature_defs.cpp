#include "sim/setup/feature_defs.h"

#include "base/ascii.h"
#include "data/art/gaf.h"
#include "data/maps/feature_files.h"
#include "data/text/tdf.h"
#include "sim/core/ticks.h"
#include "sim/types/type_registry.h"

#include <algorithm>
#include <set>

namespace vh::sim {
namespace {

// Files keep these in 16 bits, and some count on it.
float low16(const tdf::Node& section, std::string_view key) {
    return static_cast<float>(static_cast<std::uint16_t>(section.intOr(key, 0)));
}

// Cells. What has none, or more than 255, is never placed, so larger numbers need not be carried about.
std::int32_t sideOf(const tdf::Node& section, std::string_view key) {
    return std::clamp(section.intOr(key, 1), 0, 256);
}

bool isSet(const tdf::Node& section, std::string_view key) { return section.numberOr(key, 0) != 0; }

FeatDef readDef(const tdf::Node& s, const std::string& name, gaf::FeatureBurnTiming& timing) {
    FeatDef def;
    FeatType& type = def.type;
    type.name = name;
    type.energy = low16(s, "energy");
    type.metal = low16(s, "metal");
    def.metalDeposit = (s.intOr("indestructible", 0) & 1) != 0 && type.metal > 0;
    type.blocking = s.intOr("blocking", 0) != 0;
    type.footprintX = sideOf(s, "footprintx");
    type.footprintZ = sideOf(s, "footprintz");
    type.reclaimable = s.intOr("reclaimable", 0) != 0;
    type.autoReclaimable = (s.intOr("autoreclaimable", 1) & 1) != 0;
    type.height = static_cast<std::uint8_t>(s.intOr("height", 0));
    type.flamable = isSet(s, "flamable");
    type.burnTicks = static_cast<std::int32_t>(timing.burn(s));
    type.burns = type.burnTicks != 0;
    type.dieTicks = static_cast<std::int32_t>(timing.body(s, "seqnamedie"));
    type.spreadChance = s.intOr("spreadchance", 0);
    type.sparkTicks = toInt32(s.numberOr("sparktime", 0) * ticksPerSecond);
    type.decomposeTicks =
        static_cast<std::uint16_t>(toInt32(s.numberOr("decomposetime", 0) * ticksPerSecond));
    type.resurrectable = isSet(s, "resurrectable");
    type.indestructible = isSet(s, "indestructible");
    type.geothermal = (s.intOr("geothermal", 0) & 1) != 0;
    type.damage = toInt32(s.numberOr("damage", 0));
    type.object = lowered(s.valueOr("object", ""));
    const std::string category = lowered(s.valueOr("category", ""));
    type.natural = category == "trees" || category == "plant" || category == "plants" || category == "rocks";
    def.featureBurnt = lowered(s.valueOr("featureburnt", ""));
    def.featureDead = lowered(s.valueOr("featuredead", ""));
    return def;
}

// Marks all that can turn into something that stands for ever and blocks the way, from there backwards.
void markClearable(FeatDefs& defs) {
    std::multimap<std::string, FeatDef*> origins;
    std::vector<std::string> left;
    for (auto& [name, def] : defs) {
        origins.emplace(def.featureBurnt, &def);
        origins.emplace(def.featureDead, &def);
        def.type.clearable = !def.type.indestructible;
        if (def.type.indestructible && def.type.blocking) left.push_back(name);
    }
    std::set<std::string> seen(left.begin(), left.end());
    while (!left.empty()) {
        const auto [from, to] = origins.equal_range(left.back());
        left.pop_back();
        for (auto origin = from; origin != to; ++origin) {
            origin->second->type.clearable = false;
            if (seen.insert(origin->second->type.name).second) left.push_back(origin->second->type.name);
        }
    }
}

}  // namespace

FeatDefs loadFeatureDefs(const hpi::Vfs& data) {
    FeatDefs defs;
    gaf::FeatureBurnTiming timing(data);
    tnt::forEachFeatureFile(data, [&](const tdf::Node& file) {
        for (const auto& [name, section] : file.orderedChildren())
            // What leaves nothing behind names nothing, and must not find a section without a name.
            if (!name.empty())
                defs.insert_or_assign(std::string(name), readDef(*section, std::string(name), timing));
    });
    markClearable(defs);
    return defs;
}

std::int32_t FeatTypeInterner::intern(const std::string& name) {
    // A file can chain as many features as it has room for, so the chains wait on a list of their own, not on
    // the stack of calls: first all that a feature burns into, then what it breaks into.
    struct Link {
        std::string name;
        std::int32_t owner;
        std::int32_t FeatType::*place;
    };
    std::int32_t first = -1;
    std::vector<Link> left{{name, -1, nullptr}};
    while (!left.empty()) {
        const Link link = std::move(left.back());
        left.pop_back();
        std::int32_t number = -1;
        if (const auto def = defs.find(link.name); def != defs.end()) {
            const auto [known, isNew] =
                numbers.try_emplace(link.name, static_cast<std::int32_t>(types.size()));
            number = known->second;
            if (isNew) {
                types.push_back(def->second.type);
                left.push_back({def->second.featureDead, number, &FeatType::deadType});
                left.push_back({def->second.featureBurnt, number, &FeatType::burntType});
            }
        }
        if (link.owner < 0) {
            first = number;
        } else {
            types[static_cast<std::size_t>(link.owner)].*link.place = number;
        }
    }
    return first;
}

void linkRaisedUnits(std::vector<FeatType>& types, const TypeRegistry& registry) {
    constexpr std::size_t longestName = 63;
    for (FeatType& type : types) {
        const std::string name = type.name.substr(0, std::min(type.name.find('_'), longestName));
        type.raisedUnit = name.empty() ? nullptr : registry.find(name);
    }
}

}  // namespace vh::sim
