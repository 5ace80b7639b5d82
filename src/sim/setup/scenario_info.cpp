/*
 * Finds out whether a map's scenario can be played and, if not, why. One Inspection gathers facts
 * from the text file, then the use-only list, then the rules file, and only at the end reduces
 * them to a single status. The registry is optional; without it, unit types are not checked.
 * Broken data does not throw to the caller: it ends as a status or as an info left almost blank.
 */
#include "sim/setup/scenario_info.h"

#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"
#include "data/scenarios/crt.h"
#include "sim/setup/scenario_header.h"
#include "sim/setup/use_only.h"
#include "sim/types/type_registry.h"

#include <algorithm>
#include <initializer_list>
#include <optional>

namespace vh::sim {
namespace {

using crt::ActionCode;

// Besides telling seats from the neutral owner, this bounds the shift in seatOf, where owner 3
// gives the mask 8 and an owner without a seat gives 0.
bool isSeat(std::int64_t owner) { return owner >= 0 && owner < crt::neutralOwner; }
SeatMask seatOf(std::int64_t owner) { return isSeat(owner) ? static_cast<SeatMask>(1 << owner) : 0; }

bool hasAction(const std::vector<crt::RuleGroup>& groups, std::initializer_list<ActionCode> codes) {
    for (const crt::RuleGroup& group : groups)
        for (const crt::Rule& action : group.actions)
            if (std::ranges::find(codes, ActionCode{action.opcode}) != codes.end()) return true;
    return false;
}

// Anything that builds, moves or does damage counts. An unarmed building that makes nothing does
// not.
bool makesAnArmy(const UnitType& type) {
    return type.builder || type.maxVelocity > Fixed() ||
           std::ranges::any_of(type.weapons, [](const Weapon& weapon) { return weapon.defaultDamage > 0; });
}

// Good for one run, and it holds references, so the arguments must outlive it. missingType keeps
// the first name found, and the use-only list is read before the placed units.
struct Inspection {
    const hpi::Vfs& data;
    const std::string& mapPath;
    const TypeRegistry* registry;

    ScenarioInfo info{};
    bool fileFound = false, ownerInvalid = false;
    std::optional<std::string> brokenList{}, missingType{};

    void run() {
        const ScenarioHeader header = readScenarioHeader(data, mapPath);
        if (!header.exists) return;
        info.authored = header.authored;
        info.hasScenario = header.hasScenario;
        if (!header.useOnlyFile.empty()) countUseOnly(header.useOnlyFile);
        if (const std::optional<Bytes> bytes = data.tryRead(vpath::replaceExtension(mapPath, ".crt"))) {
            fileFound = true;
            // Version 0 marks a file that could not be read. rulesLoaded then stays false, by
            // which status() tells a damaged file from a missing one.
            if (const crt::Scenario file = crt::parse(*bytes); file.version != 0) summarise(file);
        }
        info.status = status();
        if (info.status == ScenarioStatus::UseOnlyBroken) info.detail = *brokenList;
        if (info.status == ScenarioStatus::UnitMissing) info.detail = *missingType;
    }

    // Catches its own exceptions, so that a broken list becomes part of the findings and the rules
    // file is still read. The count is stored only after the whole list has been gone through.
    void countUseOnly(const std::string& fileName) try {
        std::int32_t count = 0;
        for (const std::string& name : readUseOnlyList(data, mapPath, fileName)) {
            const bool known = !registry || registry->find(name);
            // In an authored scenario unknown names count as well, and one is reported missing if
            // it has no balance unit file either. Elsewhere unknown names are just left out of the
            // count.
            count += known || info.authored;
            if (!known && info.authored && !missingType && !balanceUnitFile(data, name)) missingType = name;
        }
        info.useOnlyCount = count;
    } catch (const UseOnlyMissing&) {
        brokenList = fileName;
        info.useOnlyMissing = true;
    } catch (const std::exception&) {
        brokenList = fileName;
    }

    void summarise(const crt::Scenario& file) {
        info.rulesLoaded = true;
        info.placedUnits = static_cast<std::int32_t>(file.units.size());
        // With a registry the seats are collected from nothing. Without one the initial value
        // stays, since no type can be judged.
        if (registry) info.armySeats = 0;
        for (const crt::PlacedUnit& unit : file.units) summarise(unit);
        // The position in the file decides the owner: the first list is everybody's, the second
        // belongs to seat 0, the third to seat 1.
        for (std::int64_t owner = -1; const std::vector<crt::RuleGroup>& groups : file.ruleLists)
            summarise(groups, owner++);
    }

    void summarise(const crt::PlacedUnit& unit) {
        info.unitSeats |= seatOf(unit.owner);
        // A neutral unit sets no seat, yet its owner is valid.
        ownerInvalid |= !isSeat(unit.owner) && unit.owner != crt::neutralOwner;
        if (!registry) return;
        const UnitType* const type = registry->find(unit.typeName);
        if (!type && !missingType) missingType = unit.typeName;
        // A type that is not known gets the benefit of the doubt and counts as an army.
        if (!type || makesAnArmy(*type)) info.armySeats |= seatOf(unit.owner);
    }

    // The owner of the list that everybody runs is -1.
    void summarise(const std::vector<crt::RuleGroup>& groups, std::int64_t owner) {
        using enum ActionCode;
        if (!std::ranges::all_of(groups, &crt::RuleGroup::empty)) {
            info.everyoneRules |= owner < 0;
            info.ruleSeats |= seatOf(owner);
        }
        ownerInvalid |= owner > crt::neutralOwner && !groups.empty();
        info.victoryRules |= hasAction(groups, {Win, Lose, TeamWins, TeamLoses, EnemiesWin, EnemiesLose});
        // A list that everybody runs may create units for whichever seat runs it, so all seats
        // count.
        if (hasAction(groups, {CreateUnit})) info.armySeats |= owner < 0 ? allSeats : seatOf(owner);
    }

    // The order is the precedence: a damaged file is reported as such even when the use-only list
    // is broken too. Rules without the header's flag count as leftovers, whatever else is wrong
    // with them.
    ScenarioStatus status() const {
        using enum ScenarioStatus;
        if (!info.hasScenario) return info.hasContent() ? LeftoverRules : NoScenario;
        if (!fileFound) return FileMissing;
        if (!info.rulesLoaded) return FileDamaged;
        if (!info.hasContent()) return Empty;
        if (ownerInvalid) return OwnerInvalid;
        if (brokenList) return UseOnlyBroken;
        return missingType ? UnitMissing : Playable;
    }
};

}  // namespace

ScenarioInfo inspectScenario(const hpi::Vfs& data, const std::string& mapPath, const TypeRegistry* registry) {
    Inspection inspection{data, mapPath, registry};
    try {
        inspection.run();
        return inspection.info;
    } catch (const std::exception&) {
        // Half-gathered facts are dropped. Only `authored` is kept, and it is false if the header
        // itself could not be read.
        ScenarioInfo unknown;
        unknown.authored = inspection.info.authored;
        return unknown;
    }
}

}  // namespace vh::sim
