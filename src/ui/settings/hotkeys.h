#pragma once

#include "ui/settings/settings.h"

#include <span>

namespace vh {

// A key together with exactly the modifiers that must be held.
struct KeyChord {
    static constexpr std::uint16_t ctrl = 1, shift = 2, alt = 4;

    std::int32_t key = 0;  // SDL's key code; 0 when unbound
    std::uint16_t mods = 0;

    bool operator==(const KeyChord&) const = default;
};

// The actions that a key can be bound to.
enum class Act : std::uint8_t {
    Move,
    Attack,
    FightMove,
    Patrol,
    Guard,
    Stop,
    Repair,
    Reclaim,
    Capture,
    Load,
    Unload,
    DGun,
    FireOrders,
    MoveOrders,
    NextUnit,
    Track,
    ToggleCloak,
    OnOff,
    SelectAll,
    SelectSameType,
    SelectOnScreen,
    SelectMonarch,
    SelectBuilders,
    SelectFactories,
    SelectBoats,
    SelectArmed,
    SelectOnScreenType,
    SelectFlying,
    SelfDestruct,
    Diplomacy,
    ScoreTable,
    UnitInfo,
    FullRadar,
    RetailZoom,
    PushToTalk,
    Poster,
    Streaming,
    Fullscreen,
    None
};
constexpr std::size_t actCount = static_cast<std::size_t>(Act::None);

struct HotkeyDef {
    Act act;
    const char* settingsKey;
    const char* label;
    const char* group;
    KeyChord defaultChord;
};

// Returns all actions in the order in which the hotkeys screen lists them.
std::span<const HotkeyDef> hotkeyDefs();

// Reduces SDL's modifier state to the three bits of a chord.
std::uint16_t normMod(std::uint16_t sdlMods);

// Returns the chord as the player reads it, such as "Ctrl+Shift+D", or "UNBOUND".
std::string chordName(const KeyChord& chord);
// Reads a stored chord. An empty text and "NONE" are the unbound chord.
bool parseChord(std::string_view text, KeyChord& out);
// False for the few keys that would be another key, or none, once they are saved and loaded.
bool chordCanBeStored(const KeyChord& chord);

KeyChord effectiveChord(const ChordOverrides& overrides, Act act);
// Binds one action. Other actions that have the same chord keep it.
void setChordOverride(ChordOverrides& overrides, Act act, KeyChord chord);

// The chords in force, for looking up key presses. It starts with the defaults.
class Hotkeys {
  public:
    Hotkeys() { load({}); }

    void load(const ChordOverrides& overrides);
    const KeyChord& chord(Act act) const { return chords[static_cast<std::size_t>(act)]; }

    // Returns the action of exactly this chord, the one listed first if there are two, or Act::None.
    Act match(int key, std::uint16_t sdlMods) const;
    // Push to talk tolerates further modifiers, unless they make the chord of another action.
    bool pushToTalkPress(int key, std::uint16_t sdlMods) const;

  private:
    std::array<KeyChord, actCount> chords;
};

// True for the keys that the game needs and that therefore cannot be push to talk.
bool pushToTalkReserved(int key);
// True for the keys that a match uses itself before it looks for an action: chat, squads, speed and pause.
bool takenByMatch(int key);

// While the player is typing, a printable key counts for these two only with Ctrl or Alt.
bool streamingPanelPress(const ChordOverrides& overrides, int key, std::uint16_t sdlMods, bool typing);
bool fullscreenPress(const ChordOverrides& overrides, int key, std::uint16_t sdlMods, bool typing);

// True while the hotkeys screen waits for a new chord. The two keys that work everywhere then do nothing.
extern bool hotkeyCaptureActive;

}  // namespace vh
