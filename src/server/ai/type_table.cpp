#include "server/ai/type_table.h"

#include "base/strings.h"

#include <algorithm>

namespace vh::ai {
namespace {

bool offers(const KnownType& builder, const auto& test) {
    return std::ranges::any_of(builder.menu, [&](const KnownType* made) { return test(*made); });
}

bool isShipyard(const UnitType& type) { return type.builder && !isMobile(type) && isWaterBound(type); }

Armament armamentOf(const UnitType& type) {
    using enum sim::WeaponFlag;
    constexpr std::int32_t longRange = 2500;
    constexpr float costly = 10000;
    if (type.weapons.empty()) return Armament::Ordinary;
    const sim::Weapon& first = type.weapons.front();
    if (first.has(Stockpile) && first.has(Interceptor)) return Armament::Interceptor;
    if (first.has(Stockpile) && first.has(CommandFire)) return Armament::Launcher;
    if (isMobile(type) || first.has(Stockpile) || first.has(CommandFire) || first.range < longRange ||
        first.defaultDamage <= 0)
        return Armament::Ordinary;
    return type.buildCostMetal < costly ? Armament::LongGun : Armament::CostlyLongGun;
}

// Some facts rest on those of what is on the menu.
TypeFacts factsOf(const KnownType& known) {
    const UnitType& type = *known.type;
    const bool buildsFlyers = offers(known, [](const KnownType& made) { return made.type->canFly; });
    return {
        .builds = type.builder && !type.buildOptions.empty(),
        .buildsFlyers = buildsFlyers,
        .buildsForLand = offers(
            known, [](const KnownType& made) { return !made.type->canFly && !isWaterBound(*made.type); }),
        .seaplaneYard = isShipyard(type) && buildsFlyers,
        .makesSeaplaneYard = type.builder && isMobile(type) &&
                             offers(known, [](const KnownType& made) { return made.facts.seaplaneYard; }),
        .yardMakesSeaplaneMaker =
            isShipyard(type) &&
            offers(known, [](const KnownType& made) { return made.facts.makesSeaplaneYard; }),
        .level2Builder = type.builder && isMobile(type) && std::ranges::count(type.categories, "level2") != 0,
        .firesOnlyAtFlyers =
            !type.weapons.empty() && std::ranges::all_of(type.weapons,
                                                         [](const sim::Weapon& weapon) {
                                                             return weapon.has(sim::WeaponFlag::ToAirWeapon);
                                                         }),
        .armament = armamentOf(type)};
}

bool namesLevel(std::vector<std::string> plan, std::string_view level) {
    constexpr std::size_t mostWords = 20;
    plan.resize(std::min(plan.size(), mostWords));
    return std::ranges::any_of(plan, [&](const std::string& word) { return word == "any" || word == level; });
}

}  // namespace

TypeTable::TypeTable(const sim::TypeRegistry& types) : registry(types) {
    for (const auto& [name, type] : registry.types()) listed.emplace_back().type = &type;
    for (KnownType& known : listed) readMenu(known);
    // Whoever makes a yard is known in the round after that yard, and who makes him in the one after that.
    // To follow the menus from each type instead would take hours with the long ones of some mods.
    for (int round = 0; round < 3; ++round)
        for (KnownType& known : listed) known.facts = factsOf(known);
}

void TypeTable::readMenu(KnownType& known) {
    for (const std::string& name : known.type->buildOptions)
        if (const UnitType* const type = registry.find(name)) known.menu.push_back(&listed[type->index]);
}

KnownType& TypeTable::of(const UnitType& type) {
    if (type.index < listed.size() && listed[type.index].type == &type) return listed[type.index];
    KnownType& stranger = strangers[&type];
    if (!std::exchange(stranger.type, &type)) {
        readMenu(stranger);
        stranger.facts = factsOf(stranger);
    }
    return stranger;
}

const KnownType* TypeTable::find(std::string_view name) const {
    const UnitType* const type = registry.find(name);
    return type ? &listed[type->index] : nullptr;
}

void TypeTable::useProfile(std::string_view text, std::string_view level) {
    std::map<std::string, std::vector<Taste*>> groups;
    for (KnownType& known : listed)
        for (const std::string& word : known.type->categories)
            for (std::vector<Taste*>* group : {&groups[word], &groups["all"]})
                if (group->empty() || group->back() != &known.taste) group->push_back(&known.taste);

    const auto apply = [&](const std::vector<std::string>& words) {
        const std::optional<Statement> statement = Statement::of(words);
        if (!statement) return;
        if (const UnitType* const named = registry.find(statement->target))
            return statement->applyTo(of(*named).taste, Statement::Naming::Type);
        for (Taste* const taste : groups[statement->target])
            statement->applyTo(*taste, Statement::Naming::Group);
    };
    bool planActive = true;
    for (const std::string_view line : piecesOf(text, '\n')) {
        const std::vector<std::string> words = tokens(line);
        if (!words.empty() && words.front() == "plan") planActive = namesLevel(words, level);
        else if (planActive) apply(words);
    }
    for (const KnownType& known : listed)
        if (!known.taste.weightPinned) apply(tokens(known.type->aiWeight));
}

bool needsVent(const UnitType& type) {
    return !isMobile(type) && type.yardMap.find('G') != std::string::npos &&
           type.yardMap.find_first_not_of(".CGOYcfowy") == std::string::npos;
}

std::int32_t groundRange(const UnitType& type) {
    std::int32_t longest = 0;
    for (const sim::Weapon& weapon : type.weapons)
        if (!weapon.has(sim::WeaponFlag::ToAirWeapon)) longest = std::max(longest, weapon.range);
    return longest;
}

float energyOutput(const UnitType& type, float wind) {
    if (type.energyUse != 0) return -type.energyUse;
    if (type.energyMake > 0 && !isMobile(type)) return type.energyMake;
    if (type.windGenerator > 0) return type.windGenerator * wind;
    return std::max(0.5f * type.tidalGenerator, 0.0f);
}

Kind kindOf(const KnownType& known, float wind) {
    const UnitType& type = *known.type;
    if (type.extractsMetal > 0) return Kind::Extractor;
    if (type.makesMetal != 0) return Kind::MetalMaker;
    if (known.facts.builds) return isMobile(type) ? Kind::Constructor : Kind::Factory;
    return energyOutput(type, wind) > 0 && type.weapons.empty() ? Kind::Energy : Kind::Other;
}

}  // namespace vh::ai
