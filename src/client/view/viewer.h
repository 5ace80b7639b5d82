#pragma once

#include "client/frame/frame.h"
#include "client/frame/viewer_facts.h"

#include <SDL_pixels.h>
#include <array>
#include <cstdint>
#include <optional>
#include <string>

namespace vh::client {

template <class T>
using BySeat = std::array<T, seatCount>;

template <class T>
constexpr BySeat<T> forAllSeats(T value) {
    BySeat<T> all{};
    all.fill(value);
    return all;
}

// Who sits where, as the room said when the match began.
struct Seats {
    BySeat<std::string> playerNames;  // Empty where nobody gave one, as in a mission.
    BySeat<int> playerColorIndex = {0, 1, 2, 3, 4, 5, 6, 7, 8, 9};
    // Replaced by the colours of the sides' logos where the data set has them.
    BySeat<SDL_Color> colorPalette = {{{70, 130, 240, 255},
                                       {215, 60, 55, 255},
                                       {70, 185, 90, 255},
                                       {235, 205, 55, 255},
                                       {225, 225, 225, 255},
                                       {80, 200, 205, 255},
                                       {160, 95, 205, 255},
                                       {230, 145, 50, 255},
                                       {230, 120, 180, 255},
                                       {120, 120, 130, 255}}};
    BySeat<bool> seatIsComputer{};
    // The tick in which a player has left. A replay that is wound back shows him in the match again.
    BySeat<std::uint32_t> leftAtTick = forAllSeats(UINT32_MAX);
    std::optional<std::uint16_t> occupiedSeats;  // A bit a seat; a mission has none.
    BySeat<std::uint64_t> danceStartMs{};        // 0 while its units do not dance.
    BySeat<std::uint64_t> danceWords{};          // As they were in the last frame.

    // Notes the time at which a player's dancers have changed.
    void noteDances(const Frame& frame, std::uint64_t nowMs);

    // The entry of the palette that belongs to a player. The owner of what belongs to no seat has the last.
    int colorIndex(int player) const;
    SDL_Color playerColor(int player) const;
    // Its name, or "PLAYER 4" for the fourth seat without one.
    std::string nameOf(int player) const;
    // What has become of the player, to stand behind the name in a list; empty for one who plays on.
    const char* fateOf(int player, const Frame& frame) const;
};

// Whom the local player writes and talks to. Masks have a bit for each seat.
struct Diplomacy {
    std::uint16_t chatTargets = 0xFFFF, voiceTargets = 0xFFFF;
    bool chatToSpectators = false, voiceToSpectators = false;
    BySeat<std::uint8_t> voiceVolumes = forAllSeats<std::uint8_t>(100);  // Percent.
    std::uint16_t humanSeats = 0;
};

// The speeds at which a replay plays, as multiples of real time.
inline constexpr std::array<float, 11> replaySpeeds = {0.25f, 0.5f, 1, 2, 4, 8, 16, 32, 64, 128, 256};

// Who looks at the match, and how.
struct Viewer {
    int localPlayer = 0;
    int viewPlayer = -1;  // A power code shows this player's sight; negative for the local player's.
    bool spectator = false, replaying = false;
    bool fallen = false;         // Out of the match before it is decided, and looks on.
    bool carriesOthers = false;  // The match of other players ends with this client, which runs its server.
    bool revealAll = false;      // No fog.
    bool revealRadar = false;    // A power code shows all units as blips.
    bool benchmarkMode = false;
    bool inLobby = false;  // The lobby or a room is shown in place of the world.
    bool singlePlayer = false;
    bool hasMainMenu = false;   // Leaving leads back to a menu.
    std::string missionSpec;    // The campaign mission that is played; empty in every other match.
    std::string hudSidePrefix;  // Of the side whose art the interface shows, in lower case.

    bool paused = false;                       // The match stands still.
    int speedStep = 0;                         // Of a local World: tenths above normal speed.
    std::optional<std::uint8_t> sessionSpeed;  // Of a networked match: tenths of normal speed.
    int replaySpeedLevel = 2;                  // Into replaySpeeds.
    bool replayFrozen = false;                 // The picture is held while a replay jumps.
    int replaySavedHudPlayer = -1;             // Whom the interface followed when the jump began.

    Seats seats;
    Diplomacy diplomacy;

    bool watches() const { return spectator || replaying || fallen; }
    int viewer() const { return viewPlayer >= 0 ? viewPlayer : localPlayer; }
    SDL_Color playerColor(int player) const { return seats.playerColor(player); }

    // Whether the unit's body is drawn, as far as sight decides.
    bool sees(const UnitR& unit) const { return revealAll || unit.sharedView || unit.inSight; }
    // Whether that seat is another human, whose voice can be turned down.
    bool voiceVolumeSlider(int seat) const;

    // How much faster than normal things move on the screen, and a World on the main thread runs.
    float animSpeed() const;
    float speedMult() const;

    ViewerFacts facts() const;
};

}  // namespace vh::client
