#include "sim/types/weapon.h"

#include "platform/alloc_count.h"
#include "sim/types/key_reader.h"
#include "sim/types/unit_type.h"

#include <algorithm>

namespace vh::sim {
namespace {

// In the order of WeaponFlag.
constexpr const char* flagKeys[] = {
    "lineofsight", "ballistic",    "shellweapon", "beamweapon",  "vlaunch",      "meteor",      "noradar",
    "paralyzer",   "dropped",      "startsmoke",  "endsmoke",    "soundtrigger", "guidance",    "tracks",
    "unitsonly",   "groundbounce", "waterweapon", "toairweapon", "smoketrail",   "turret",      "selfprop",
    "propeller",   "noexplode",    "burnblow",    "twophase",    "cruise",       "commandfire", "noautorange",
    "stockpile",   "targetable",   "interceptor"};
static_assert(std::size(flagKeys) == static_cast<std::size_t>(WeaponFlag::Interceptor) + 1);

void readFlight(const Keys& keys, Weapon& weapon) {
    constexpr double ticks = ticksPerSecond;
    weapon.velocityPerSecond = keys.real("weaponvelocity");
    weapon.weaponVelocity = keys.fixed("weaponvelocity", 0, 65536 / ticks);
    weapon.startVelocity = keys.fixed("startvelocity", 0, 65536 / ticks);
    weapon.weaponAcceleration = keys.fixed("weaponacceleration", 0, 65536 / ticks / ticks);
    weapon.turnRate = std::max(keys.integer("turnrate"), 0) / ticksPerSecond;
    weapon.minBarrelAngle = static_cast<float>(keys.real("minbarrelangle") * 3.14159265358979323846 / 180);
    weapon.weaponTimer = keys.ticks("weapontimer");
    weapon.flightTime = keys.ticks("flighttime");
    weapon.randomDecay = keys.ticks("randomdecay");

    // A fast shot is moved in steps, so that it cannot pass through what it should hit.
    constexpr std::int32_t acrossAnyMap = 32767 * ticksPerSecond;
    const std::int32_t velocity = std::min(toInt32(weapon.velocityPerSecond), acrossAnyMap);
    weapon.substeps = velocity > 0 ? static_cast<std::uint32_t>((std::int64_t{velocity} + 479) / 480) : 1;

    using enum WeaponFlag;
    if (weapon.has(Turret)) weapon.launchKind = launch_kind::turret;
    else if (weapon.has(VLaunch)) weapon.launchKind = launch_kind::upwards;
    else if (weapon.has(LineOfSight) || weapon.has(SelfProp)) weapon.launchKind = launch_kind::straight;
    else if (weapon.has(Dropped)) weapon.launchKind = launch_kind::dropped;
    if (weapon.has(Dropped)) weapon.guidanceKind = guidance_kind::falls;
    else if (weapon.has(Guidance) || weapon.has(Tracks)) weapon.guidanceKind = guidance_kind::steers;
}

void readFiring(const Keys& keys, Weapon& weapon) {
    weapon.range = keys.distance("range", weapon.range);
    weapon.coverage = keys.distance("coverage");
    weapon.accuracy = keys.integer("accuracy");
    weapon.tolerance = keys.integer("tolerance");
    weapon.pitchTolerance = keys.integer("pitchtolerance");
    weapon.reloadSeconds = keys.real("reloadtime");
    weapon.reloadTicks = static_cast<std::uint16_t>(
        std::clamp(toInt32(ticksPerSecond * weapon.reloadSeconds + 0.5f), 0, 65535));
    weapon.burst = keys.clamped<std::uint16_t>("burst");
    weapon.burstRate = keys.ticks("burstrate");
    weapon.sprayAngle = keys.clamped<std::uint16_t>("sprayangle");
    weapon.energyPerShot = keys.real("energypershot");
    weapon.metalPerShot = keys.real("metalpershot");
}

void readImpact(const Keys& keys, const tdf::Node* damage, Weapon& weapon) {
    weapon.areaOfEffect = keys.clamped<std::uint16_t>("areaofeffect");
    weapon.edgeEffectiveness = keys.real("edgeeffectiveness");
    weapon.fireStarter = keys.byte("firestarter");
    weapon.shakeMagnitude = keys.integer("shakemagnitude");
    weapon.shakeDuration = keys.real("shakeduration");
    if (!damage) return;
    weapon.defaultDamage = damage->intOr("default", 0);
    for (const auto& [word, value] : damage->values)
        if (word != "default") weapon.damages.emplace_back(word, damage->intOr(word, 0));
}

void readLook(const Keys& keys, Weapon& weapon) {
    weapon.renderType = keys.byte("rendertype");
    weapon.color = keys.byte("color");
    weapon.color2 = keys.byte("color2");
    weapon.model = keys.lower("model");
    weapon.soundStart = keys.text("soundstart");
    weapon.soundHit = keys.text("soundhit");
    weapon.explosionGaf = keys.text("explosiongaf");
    weapon.explosionArt = keys.text("explosionart");
    weapon.waterExplosionGaf = keys.text("waterexplosiongaf");
    weapon.waterExplosionArt = keys.text("waterexplosionart");
    weapon.lavaExplosionGaf = keys.text("lavaexplosiongaf");
    weapon.lavaExplosionArt = keys.text("lavaexplosionart");
}

}  // namespace

Weapon readWeapon(const tdf::Node& section, std::string_view sectionName) {
    const Keys keys(section);
    Weapon weapon;
    weapon.key = lowered(sectionName);
    weapon.name = keys.text("name");
    weapon.id = keys.integer("id", weapon.id);
    for (std::size_t i = 0; i < std::size(flagKeys); ++i)
        weapon.flags |= std::uint32_t{keys.bit(flagKeys[i])} << i;
    readFlight(keys, weapon);
    readFiring(keys, weapon);
    readImpact(keys, section.child("damage"), weapon);
    readLook(keys, weapon);
    return weapon;
}

float Weapon::damageVs(const UnitType& target) const {
    return static_cast<float>(damageRow ? (*damageRow)[target.index] : defaultDamage);
}

bool categoryMatch(const std::vector<std::string>& words, const UnitType& type) {
    // A mod can give both lists millions of words. Usual ones are compared far too often to ask each time.
    constexpr std::size_t many = 1000;
    return std::ranges::any_of(words, [&](const std::string& word) {
        if (type.categories.size() > many) platform::AllocCount::endIfRefused();
        return std::ranges::find(type.categories, word) != type.categories.end();
    });
}

bool isDgunSlot(const UnitType& type, int slot) {
    if (slot < 0 || slot > 2) return false;
    const auto index = static_cast<std::size_t>(slot);
    return index < type.weapons.size() && type.weapons[index].has(WeaponFlag::CommandFire) &&
           type.scriptSlot(index) == 2;
}

const Weapon* VhWeaponTable::resolve(std::string_view name) const {
    const auto found = weapons.find(lowered(name));
    return found == weapons.end() ? nullptr : &found->second;
}

}  // namespace vh::sim
