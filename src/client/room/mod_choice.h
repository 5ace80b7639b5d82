#pragma once

#include "client/room/lobby_links.h"
#include "data/archives/mods.h"

namespace vh::client {

class RoomMemory;

using PackNames = std::vector<std::string>;

// Packs are folders, so letter case does not tell two of them apart.
bool holdsPack(const PackNames& packs, const std::string& name);

// The packs of one kind, as the mods screen shows them.
struct ModColumn {
    struct Row {
        std::string name;
        bool on, always;
    };

    PackNames installed, chosen, always;
    bool changeable = false;
    std::string note = {};  // Shown in place of the list.

    // Returns those that are always on, then the others. A chosen pack that is no longer installed is among
    // them, so that it can be switched off.
    std::vector<Row> rows(std::string_view filter) const;
    std::size_t countOn() const;
    // Returns the choice with that pack switched. At the limit of packs, none is switched on.
    PackNames toggled(const std::string& name) const;
};

// The choice of mod packs. Cosmetic ones are each player's own affair; the host chooses the game mods for
// all. The folders are read once.
class ModChoice {
  public:
    ModChoice(LobbyLinks& shared, RoomMemory& roomMemory);

    ModColumn column(hpi::ModKind kind) const;
    void toggle(hpi::ModKind kind, const std::string& name);

    bool roomUsesGameMods() const { return !links.playsMission() && links.room().options.gameMods; }
    bool hasGamePacks() const { return !gamePacks.empty() || !gameAlways.empty(); }
    // Whether one of the game packs that are switched on has that unit.
    bool chosenPacksHave(const std::string& unitName);
    // Returns how the transfer of the room's game mods stands, unless there is nothing to say.
    std::string status() const;
    // What in the host's own packs does nothing.
    std::vector<std::string> doubts() const;

  private:
    ModColumn gameColumn() const;
    void listUnitFiles();

    LobbyLinks& links;
    RoomMemory& memory;
    PackNames cosmeticPacks, cosmeticAlways, gamePacks, gameAlways;
    PackNames listedPacks;               // Whose units are listed here,
    std::vector<std::string> unitFiles;  // as lower-case names.
};

}  // namespace vh::client
