#include "sim/types/unit_reader.h"

#include "data/archives/unit_files.h"
#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"
#include "data/models/tdo.h"
#include "data/text/keys.h"
#include "sim/types/key_reader.h"
#include "sim/types/type_file.h"

#include <set>

namespace vh::sim {
namespace {

void readIdentity(const Keys& keys, const std::string& path, TypeIdentity& type) {
    type.name = hpi::unitNameOf(keys.node(), path);
    type.displayName = keys.text("name");
    if (type.displayName.empty()) type.displayName = keys.text("unitname");
    if (type.displayName.empty()) type.displayName = type.name;
    type.side = keys.text("side");
    type.category = keys.text("category");
    type.categories = keys.words("category");
    type.soundClass = keys.lower("soundcategory");
    if (type.soundClass.empty()) type.soundClass = keys.lower("soundclass");
    if (const std::string body = keys.lower("bodytype"); !body.empty()) type.bodyType = body;
    type.corpse = keys.lower("corpse");
    type.aiWeight = keys.text("ai_weight");
    type.isFeature = keys.flag("isfeature");
    type.downloadable = keys.flag("downloadable");
    type.commander = keys.flag("commander");
}

void readBody(const Keys& keys, TypeBody& type) {
    type.footprintX = keys.clamped<std::int32_t>("footprintx", 1, 1, 64);
    type.footprintZ = keys.clamped<std::int32_t>("footprintz", 1, 1, 64);
    type.yardMap = keys.text("yardmap");
    std::erase_if(type.yardMap, [](char c) { return c == ' ' || (c >= '\t' && c <= '\r'); });
    type.maxDamage = keys.clamped<std::int32_t>("maxdamage", 100, 1, 32767);
    type.damageModifier = keys.fixed("damagemodifier", 1);
    type.bmCode = keys.byte("bmcode");
    type.canFly = keys.flag("canfly");
    type.canHover = keys.flag("canhover");
    type.floater = keys.flag("floater");
    type.upright = keys.flag("upright");
    type.amphibious = keys.flag("amphibious");
    type.noShadow = keys.flag("noshadow");
    type.digger = keys.bit("digger");
    type.zBuffer = keys.bit("zbuffer");
    type.waterline = keys.distance("waterline");
    // Spawning takes half a turn off this. What is built then faces south: as its ghost did, and towards the
    // lane of its yard.
    type.spawnHeadingBase = 0x8000;
    type.spawnHeadingSpread = static_cast<std::uint16_t>(keys.integer(guessed::headingSpread));
}

void readMotion(const Keys& keys, bool canFly, TypeMotion& type) {
    // A screen's width a tick: nobody sees anything faster, and its square fits wherever one is needed.
    static constexpr Fixed mostPace = Fixed::fromInt(1024);
    const auto pace = [](Fixed value) { return std::clamp(value, Fixed{}, mostPace); };
    type.maxVelocity = pace(keys.fixed("maxvelocity"));
    type.canMove = keys.flag("canmove");
    type.mobile = type.canMove && keys.integer("bmcode", 1) != 0;
    type.acceleration = pace(keys.fixed("acceleration", 0.5));
    type.brakeRate = pace(keys.fixed("brakerate", 0.5));
    // A half turn a tick: nothing turns faster. Below zero counts as that, as it does to those who read 16
    // bits.
    const auto turnRate = [&](const char* key, std::int32_t usual) {
        constexpr std::int32_t fastest = 32767;
        const std::int32_t rate = keys.integer(key, usual);
        return rate < 0 ? fastest : std::min(rate, fastest);
    };
    type.turnRate = turnRate("turnrate", type.maxVelocity > Fixed{} ? 500 : 0);
    type.turnInPlaceRate = turnRate("turninplacerate", 0);
    type.roadMultiplier = keys.fixed("roadmultiplier", 1);
    type.waterMultiplier = keys.fixed("watermultiplier", 1);
    type.moveRate1 = keys.fixed(guessed::moveRate1);
    type.moveRate2 = keys.fixed(guessed::moveRate2);
    type.cruiseAlt = keys.distance("cruisealt");
    type.pitchScale = keys.fixed("pitchscale", canFly ? 1.0 : 0.5);
    type.bankScale = keys.fixed("bankscale", canFly ? 0.0 : 0.5);
    type.hoverAttack = keys.flag("hoverattack");
    type.attackRunLength = keys.clamped<std::int16_t>("attackrunlength");
    type.maneuverLeashLength = keys.distance("maneuverleashlength");

    const Fixed best = std::max({Fixed::fromInt(1), type.roadMultiplier, type.waterMultiplier});
    const std::int64_t speed = (std::int64_t{type.maxVelocity.raw()} * best.raw()) >> 16;
    constexpr std::int64_t step = 8 << 16;
    type.stepTicks =
        speed < 1 ? 255 : static_cast<std::int32_t>(std::clamp<std::int64_t>(step / speed, 1, 255));
}

void readSenses(const Keys& keys, TypeSenses& type) {
    type.sightDistance = keys.distance("sightdistance", 180);
    type.radarDistance = keys.distance("radardistance");
    type.sonarDistance = keys.clamped<std::int16_t>("sonardistance");
    type.radarDistanceJam = keys.clamped<std::int16_t>("radardistancejam");
    type.sonarDistanceJam = keys.clamped<std::int16_t>("sonardistancejam");
    type.stealth = keys.flag("stealth");
    type.isTargetingUpgrade = keys.flag("istargetingupgrade");
    type.initCloaked = keys.flag("init_cloaked");
    type.cloakCost = keys.whole("cloakcost");
    type.cloakCostMoving = keys.whole("cloakcostmoving", type.cloakCost);
    type.minCloakDistance = keys.distance("mincloakdistance");
    if (type.canCloak() && type.minCloakDistance == 0) type.minCloakDistance = 80;
}

void readEconomy(const Keys& keys, TypeEconomy& type) {
    type.builder = keys.flag("builder");
    type.buildTime = keys.real("buildtime");
    type.workerTime = keys.real("workertime", 1);
    type.buildCostMetal = keys.whole("buildcostmetal");
    type.buildCostEnergy = keys.whole("buildcostenergy");
    type.buildDistance = keys.distance("builddistance");
    type.canReclamate = keys.byte("canreclamate");
    type.canResurrect = keys.byte("canresurrect");
    type.canCapture = keys.byte("cancapture");
    type.energyMake = keys.real("energymake");
    type.energyUse = keys.real("energyuse");
    type.metalMake = keys.real("metalmake");
    type.extractsMetal = keys.real("extractsmetal");
    type.windGenerator = keys.real("windgenerator");
    type.tidalGenerator = keys.real("tidalgenerator");
    type.energyStorage = keys.real("energystorage");
    type.metalStorage = keys.real("metalstorage");
    type.makesMetal = keys.byte("makesmetal");
    type.wind = keys.flag("wind");
}

void readOrders(const Keys& keys, TypeOrders& type) {
    type.standingMoveOrder = keys.clamped<std::int32_t>("standingmoveorder", type.standingMoveOrder, 0, 2);
    type.standingFireOrder = keys.clamped<std::int32_t>("standingfireorder", type.standingFireOrder, 0, 2);
    constexpr const char* abilities[] = {"mobilestandorders", "firestandorders", "onoffable", "canstop",
                                         "canattack",         "canguard",        "canpatrol"};
    for (std::size_t i = 0; i < std::size(abilities); ++i)
        type.orderMask = static_cast<std::uint8_t>(type.orderMask | keys.flag(abilities[i]) << i);
    type.hasStandingOrders = (type.orderMask & (order_mask::move | order_mask::fire)) != 0;
    type.canGuard = keys.flag("canguard");
    type.canPatrol = keys.flag("canpatrol");
    type.activateWhenBuilt = keys.flag("activatewhenbuilt");
    type.canLoad = keys.flag("canload");
    type.cantBeTransported = keys.flag("cantbetransported");
    type.isAirBase = keys.flag("isairbase");
    type.transportCapacity = keys.byte("transportcapacity");
    type.transportSize = keys.byte("transportsize");
}

std::string modelFile(const std::string& model) { return "objects3d/" + model + ".3do"; }

// Reads one unit file, and keeps its path for what there is to complain about.
class UnitReader {
  public:
    UnitReader(const UnitFile& file, const TypeSources& from)
        : keys(file.unitInfo), path(file.path), sources(from) {}

    UnitType read() {
        UnitType type;
        readIdentity(keys, path, type);
        readBody(keys, type);
        mendYardMap(type);
        readMotion(keys, type.canFly, type);
        resolveMovement(readLimits(keys.node()), moveClass(), type);
        readSenses(keys, type);
        readWeapons(type);
        readEconomy(keys, type);
        readOrders(keys, type);
        loadScript(type);
        loadModel(type);
        return type;
    }

  private:
    void report(const std::string& fault) const { sources.problems.push_back(path + ": " + fault); }

    // A letter too few or too many was never noticed in a yard of thirty. Without its yard a factory would
    // never open.
    void mendYardMap(TypeBody& type) const {
        std::string& yard = type.yardMap;
        if (yard.empty()) return;
        const auto cells = static_cast<std::size_t>(type.footprintX * type.footprintZ);
        if (yard.size() != cells)
            report("yard map has " + std::to_string(yard.size()) + " letters for " +
                   std::to_string(type.footprintX) + " x " + std::to_string(type.footprintZ) + " cells");
        yard.resize(cells, yard.back());

        constexpr std::string_view known = ".CGOYcfowy";
        for (std::size_t at; (at = yard.find_first_not_of(known)) != std::string::npos;) {
            const char strange = yard[at], otherCase = static_cast<char>(strange ^ ' ');
            report(std::string("yard map has a cell that is called ") + strange);
            std::ranges::replace(yard, strange, known.find(otherCase) != known.npos ? otherCase : 'o');
        }
    }

    const MoveClass* moveClass() const {
        const std::string name = keys.lower(guessed::movementClass);
        if (name.empty()) return nullptr;
        const auto found = sources.moveClasses.find(name);
        if (found != sources.moveClasses.end()) return &found->second;
        // Without any class the missing file has been reported already.
        if (!sources.moveClasses.empty()) report("unknown movement class " + name);
        return nullptr;
    }

    const Weapon* weapon(std::string_view key) const {
        const std::string name = keys.lower(key);
        const Weapon* found = sources.weapons.resolve(name);
        if (!found && !name.empty()) report("unknown weapon " + name);
        return found;
    }

    void readWeapons(TypeWeapons& type) const {
        for (std::uint8_t number = 0; number < std::size(guessed::weapon); ++number) {
            const Weapon* found = weapon(guessed::weapon[number]);
            if (!found) continue;
            type.scriptWeaponNumber[type.weapons.size()] = number;
            type.weapons.push_back(*found);
            type.weapons.back().slot = number;
            type.maxReloadMs = std::max(type.maxReloadMs, found->reloadTicks * 1000 / ticksPerSecond);
        }
        const auto blast = [this](std::string_view key) {
            const Weapon* found = weapon(key);
            return found && found->id > 0 ? found : nullptr;
        };
        type.deathWeapon = blast("explodeas");
        type.selfDestructWeapon = blast(guessed::selfDestructAs);
        type.selfDestructCountdown = keys.integer("selfdestructcountdown", 5) & 7;
        type.noTargetCategory = keys.words("notargetcategory");
        type.noChaseCategory = keys.words("nochasecategory");
        type.badTargetCategory = {keys.words("wpri_badtargetcategory"), keys.words("wsec_badtargetcategory"),
                                  keys.words("wspe_badtargetcategory")};
        type.onOffable = keys.flag("onoffable");
        type.immuneToParalyzer = keys.flag("immunetoparalyzer");
        type.kamikaze = keys.flag("kamikaze");
        type.canDgun = keys.flag("candgun");
        type.kamikazeDistance = keys.clamped<std::uint16_t>("kamikazedistance");
    }

    // Calls `use` with the bytes of a file, or reports why it cannot.
    template <class Use>
    void load(const std::string& file, Use use) const {
        if (const auto fault = readTypeFile(sources.data, file, use)) sources.problems.push_back(*fault);
    }

    void loadScript(UnitType& type) const {
        const std::string file = "scripts/" + type.name + ".cob";
        load(file, [&](const Bytes& bytes) {
            type.script = std::make_shared<const cob::File>(cob::load(bytes, file));
            type.transportPiece = cob::queryTransportPiece(*type.script);
            type.unloadReach =
                static_cast<std::uint16_t>(std::clamp(cob::transportBoomReach(*type.script), 0, 65535));
        });
    }

    void loadModel(UnitType& type) const {
        type.modelName = type.name;
        const std::string other = keys.lower(guessed::objectName);
        if (!other.empty() && !sources.data.has(modelFile(type.name))) type.modelName = other;
        load(modelFile(type.modelName), [&](const Bytes& bytes) {
            static_cast<ModelFacts&>(type) = factsOf(tdo::load(bytes), type.script.get());
        });
        // Without support points it would keep its height over hill and dale.
        if (!type.hasGroundSupport && type.maxVelocity > Fixed{} && !type.canFly) {
            const std::int32_t x = type.footprintX * 8 * 65536, z = type.footprintZ * 8 * 65536;
            type.standOn(-x, x, -z, z);
        }
    }

    Keys keys;
    const std::string& path;
    const TypeSources& sources;
};

}  // namespace

void settleUnitKeys(std::vector<UnitFile>& files, const TypeSources& sources) {
    tdf::Spelling::Sections all, withoutModel;
    std::set<std::string> blasts;  // a weapon that units explode as is not one that they carry
    for (UnitFile& file : files) {
        const Keys keys(file.unitInfo);
        all.push_back(&file.unitInfo);
        if (!sources.data.has(modelFile(hpi::unitNameOf(file.unitInfo, file.path))))
            withoutModel.push_back(&file.unitInfo);
        blasts.insert(keys.lower("explodeas"));
    }
    tdf::Spelling spelling("units/*.fbi",
                           {"unitname", "name", "side", "category", "soundcategory", "soundclass", "bodytype",
                            "corpse", "explodeas", guessed::weapon[0], guessed::weapon[1], guessed::weapon[2],
                            guessed::selfDestructAs, guessed::movementClass, guessed::objectName});
    spelling.settle(guessed::selfDestructAs, all,
                    [&](const tdf::Clue& clue) { return blasts.contains(lowered(clue.value)); });
    const auto isWeapon = [&](const tdf::Clue& clue) {
        return sources.weapons.resolve(clue.value) != nullptr;
    };
    // What fires on command has the third place.
    const auto firesAtWill = [&](const tdf::Clue& clue) {
        return isWeapon(clue) && !sources.weapons.resolve(clue.value)->has(WeaponFlag::CommandFire);
    };
    spelling.settle(guessed::weapon[0], all, isWeapon);
    spelling.passOverEchoesOf(guessed::weapon[0], all);
    spelling.settle(guessed::weapon[1], all, firesAtWill);
    spelling.settle(guessed::weapon[2], all, isWeapon);
    spelling.settle(guessed::movementClass, all,
                    [&](const tdf::Clue& clue) { return sources.moveClasses.contains(lowered(clue.value)); });
    spelling.settle(guessed::objectName, withoutModel,
                    [&](const tdf::Clue& clue) { return sources.data.has(modelFile(lowered(clue.value))); });
}

UnitType readUnit(const UnitFile& file, const TypeSources& sources) {
    return UnitReader(file, sources).read();
}

}  // namespace vh::sim
