/*
 * Manages which mod packs are switched on, in one column for cosmetic packs and one for game
 * packs. Both kinds share the row, count and toggle logic, but cosmetic choices live in the local
 * settings while game choices go through the room's session. The installed packs are read once, on
 * construction, and a kind that is not in use keeps empty lists.
 */
#include "client/room/mod_choice.h"

#include "base/ascii.h"
#include "client/room/room_memory.h"
#include "client/view/game_data.h"
#include "ui/settings/settings_store.h"

#include <algorithm>

namespace vh::client {

using hpi::ModKind;

bool holdsPack(const PackNames& packs, const std::string& name) {
    return std::ranges::any_of(packs, [&](const std::string& pack) { return sameName(pack, name); });
}

std::vector<ModColumn::Row> ModColumn::rows(std::string_view filter) const {
    // A chosen pack that is not installed gets a row as well, otherwise it could not be seen or
    // switched off.
    PackNames optional = installed;
    for (const std::string& pack : chosen)
        if (!holdsPack(optional, pack)) optional.push_back(pack);
    std::ranges::sort(optional);

    std::vector<Row> list;
    for (const std::string& pack : always) list.push_back({pack, true, true});
    for (const std::string& pack : optional) list.push_back({pack, holdsPack(chosen, pack), false});
    const std::string part = lowered(filter);
    // Runs over both groups of rows. An empty filter removes nothing.
    std::erase_if(list, [&](const Row& row) { return lowered(row.name).find(part) == std::string::npos; });
    return list;
}

std::size_t ModColumn::countOn() const {
    // A pack that is chosen and also among the constant ones counts once.
    const auto counts = [&](const std::string& pack) { return !holdsPack(always, pack); };
    return always.size() + static_cast<std::size_t>(std::ranges::count_if(chosen, counts));
}

PackNames ModColumn::toggled(const std::string& name) const {
    PackNames packs = chosen;
    const bool wasOn =
        std::erase_if(packs, [&](const std::string& pack) { return sameName(pack, name); }) > 0;
    // Constant packs use up places too. At the limit the list comes back unchanged, so switching
    // on another pack has no effect, while switching one off still works.
    if (!wasOn && packs.size() + always.size() < hpi::mostModPacks) packs.push_back(name);
    return packs;
}

ModChoice::ModChoice(LobbyLinks& shared, RoomMemory& roomMemory) : links(shared), memory(roomMemory) {
    const GameData& data = links.data;
    if (data.modUse.cosmetic) {
        cosmeticPacks = hpi::modPacks(data.dataDir, ModKind::Cosmetic);
        cosmeticAlways = hpi::alwaysEnabledPacks(data.dataDir, ModKind::Cosmetic);
    }
    if (data.modUse.game) {
        gamePacks = hpi::modPacks(data.dataDir, ModKind::Game);
        gameAlways = hpi::alwaysEnabledPacks(data.dataDir, ModKind::Game);
    }
}

ModColumn ModChoice::column(ModKind kind) const {
    if (kind == ModKind::Game) return gameColumn();
    return {cosmeticPacks, links.settings.value.cosmeticPacks, cosmeticAlways, !links.playsMission()};
}

ModColumn ModChoice::gameColumn() const {
    const net::ModTransfer& mods = links.session.mods;
    // Only the host's column lists the constant packs.
    ModColumn game{gamePacks, mods.selectedModPacks(), links.isHost() ? mods.alwaysModPacks() : PackNames{}};
    if (!roomUsesGameMods()) {
        game.note = "THE HOST TURNED GAME MODS OFF";
    } else if (links.isHost()) {
        game.changeable = !mods.isUploading() && !mods.isDownloading();
    } else {
        // Before the package arrives the note says so. A package with an empty name stands for no
        // packs and reads "NONE".
        const std::string packs = mods.package ? mods.package->name : "WAITING FOR THE HOST";
        game.note = "THE HOST CHOOSES: " + (packs.empty() ? "NONE" : packs);
    }
    return game;
}

void ModChoice::toggle(ModKind kind, const std::string& name) {
    // Starts from the column's current choice, so the list that is stored replaces the old one
    // whole.
    PackNames packs = column(kind).toggled(name);
    if (kind == ModKind::Game) {
        links.session.mods.setGameModPacks(std::move(packs));
        memory.rememberGameMods();
    } else {
        links.settings.value.cosmeticPacks = std::move(packs);
        links.settings.save();
    }
}

bool ModChoice::chosenPacksHave(const std::string& unitName) {
    // Selected packs count only if they are installed here.
    PackNames on = gameAlways;
    for (const std::string& pack : links.session.mods.selectedModPacks())
        if (holdsPack(gamePacks, pack)) on.push_back(pack);
    // The folders are listed again only when the set of packs has changed, which keeps repeated
    // questions cheap. The new set is stored before the listing, so a failed listing is not
    // retried until the set changes again.
    if (std::exchange(listedPacks, on) != on) listUnitFiles();
    // Names are compared as lowered paths: a unit "ABC" is looked for as "units/abc.fbi".
    return roomUsesGameMods() && std::ranges::count(unitFiles, "units/" + lowered(unitName) + ".fbi") > 0;
}

// A pack whose folder has gone meanwhile has no units. Who starts with it is told more.
void ModChoice::listUnitFiles() try {
    // An exception ends the listing early but keeps the names found up to then.
    unitFiles.clear();
    for (const std::string& pack : listedPacks)
        for (const std::string& name : hpi::namesInPack(links.data.dataDir, ModKind::Game, pack))
            if (lowered(name).ends_with(".fbi")) unitFiles.push_back(lowered(name));
} catch (const std::exception&) {
}

std::string ModChoice::status() const {
    const net::ModTransfer& mods = links.session.mods;
    const bool hasPacks = mods.package && !mods.package->name.empty();
    // The message that all is verified is left out when the room has no packs; other messages are
    // shown even then.
    return roomUsesGameMods() && (hasPacks || mods.status != "GAME MODS VERIFIED") ? mods.status : "";
}

std::vector<std::string> ModChoice::doubts() const {
    return links.isHost() && roomUsesGameMods() ? links.session.mods.doubtsAboutMods()
                                                : std::vector<std::string>();
}

}  // namespace vh::client
