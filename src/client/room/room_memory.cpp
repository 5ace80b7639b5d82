#include "client/room/room_memory.h"

#include "client/room/mod_choice.h"
#include "client/room/rule_values.h"
#include "data/generator/map_id.h"
#include "ui/settings/settings_store.h"

#include <algorithm>

namespace vh::client {

Settings::RoomPrefs& RoomMemory::record() const {
    return links.singlePlayer() ? links.settings.value.spRoom : links.settings.value.mpRoom;
}

net::GameOptions RoomMemory::options() const {
    const Settings::RoomPrefs& last = prefs();
    net::GameOptions options;
    options.gameMods = 1;
    const auto take = [&](RoomField field, int value) {
        if (faultOfRule(field, value).empty()) setRule(options, field, value);
    };
    take(RoomField::DoubleSight, last.doubleSight);
    take(RoomField::UnitCap, last.unitCap);
    take(RoomField::CommanderDeath, last.monarchExpendable);
    take(RoomField::SpeedChange, last.speedUnlock);
    take(RoomField::Fog, std::clamp(last.fog, 0, 2));
    take(RoomField::LineOfSight, last.losTrue);
    take(RoomField::StartLocations, std::clamp(last.randomStarts, 0, 2));
    take(RoomField::Pathfinding, last.pathfindingMode);
    take(RoomField::CheatCodes, last.powerCodes);
    // A single player watches the computer players as a spectator.
    take(RoomField::Spectators, last.allowSpectators || links.singlePlayer());
    return options;
}

void RoomMemory::change(const std::function<void(Settings::RoomPrefs&)>& edit) {
    if (!roomPrefsOn || !links.isHost() || !links.isFreePlay()) return;
    edit(record());
    links.settings.save();
}

void RoomMemory::rememberRule(RoomField field, const net::GameOptions& wanted) {
    const int value = ruleNumber(field, wanted);
    change([&](Settings::RoomPrefs& last) {
        switch (field) {
            case RoomField::DoubleSight:
                last.doubleSight = value;
                break;
            case RoomField::UnitCap:
                last.unitCap = value;
                break;
            case RoomField::CommanderDeath:
                last.monarchExpendable = value;
                break;
            case RoomField::SpeedChange:
                last.speedUnlock = value;
                break;
            case RoomField::Fog:
                last.fog = value;
                break;
            case RoomField::LineOfSight:
                last.losTrue = value;
                break;
            case RoomField::StartLocations:
                last.randomStarts = value;
                break;
            case RoomField::Pathfinding:
                last.pathfindingMode = wanted.pathfindingMode;
                break;
            case RoomField::CheatCodes:
                last.powerCodes = value;
                break;
            case RoomField::Spectators:
                last.allowSpectators = value;
                break;
            case RoomField::Map:
            case RoomField::MapScenario:
            case RoomField::Players:
            case RoomField::GameMods:
                break;  // no rules; the map and the mods are remembered below
        }
    });
}

void RoomMemory::rememberMap() {
    change([&](Settings::RoomPrefs& last) {
        last.generated = mapgen::isGeneratedMapId(links.room().map);
        (last.generated ? last.generator : last.map) = links.room().map;
    });
}

// A pack that is always on for now cannot be chosen, but it stays chosen for the day when it no longer is.
void RoomMemory::rememberGameMods() {
    change([&](Settings::RoomPrefs& last) {
        const net::ModTransfer& mods = links.session.mods;
        PackNames packs = mods.selectedModPacks();
        for (const std::string& pack : last.gamePacks)
            if (!holdsPack(packs, pack) && holdsPack(mods.alwaysModPacks(), pack)) packs.push_back(pack);
        last.gamePacks = std::move(packs);
    });
}

void RoomMemory::rememberSort(const MapList& maps) {
    change([&](Settings::RoomPrefs& last) {
        last.mapSort = static_cast<int>(maps.sortKey());
        last.mapSortDir = maps.sortDirection();
    });
}

}  // namespace vh::client
