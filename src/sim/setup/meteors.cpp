/*
 * Takes a meteor storm from the map's schema, or wholly from the default file when the schema
 * leaves any part out, and then looks the storm's weapon up in the registry. Whether the storm is
 * enabled rests on the schema's weapon name alone.
 */
#include "sim/setup/meteors.h"

#include "data/archives/optional_file.h"
#include "sim/types/type_registry.h"

#include <cmath>
#include <optional>
#include <string>

namespace vh::sim {
namespace {

std::string readStorm(const tdf::Node& section, MeteorConfig& storm) {
    constexpr std::size_t longestName = 31;
    storm.radius = section.intOr("meteorradius", 0);
    storm.density = static_cast<float>(section.numberOr("meteordensity", 0));
    storm.duration = static_cast<float>(section.numberOr("meteorduration", 0));
    storm.interval = static_cast<float>(section.numberOr("meteorinterval", 0));
    return section.valueOr("meteorweapon", "").substr(0, longestName);
}

}  // namespace

MeteorConfig meteorStormOf(const TypeRegistry& registry, const hpi::Vfs& data, const tdf::Node* schema) {
    constexpr const char* defaults = "gamedata/meteor.tdf";
    MeteorConfig storm;
    std::string weapon = schema ? readStorm(*schema, storm) : "";
    const bool enabled = !weapon.empty();
    const bool complete =
        enabled && storm.radius != 0 && storm.density != 0 && storm.duration != 0 && storm.interval != 0;
    if (!complete) {  // a storm comes whole from one place
        // A schema with a weapon and a radius but no interval loses its radius too: all five
        // values then come from the default section.
        storm = {};
        weapon.clear();
        const tdf::Node root = hpi::readOptionalText(data, defaults);
        if (const tdf::Node* section = root.child("default")) weapon = readStorm(*section, storm);
    }
    // This was settled before the fallback, so a map that names no weapon gets the default numbers
    // and weapon but stays disabled.
    storm.enabled = enabled;
    // Without a sound number of meteors a second none ever falls, not even by a power code.
    const bool falls = std::isfinite(storm.density) && storm.density > 0;
    storm.weapon = falls && registry.weapons() ? registry.weapons()->resolve(weapon) : nullptr;
    return storm;
}

}  // namespace vh::sim
