#include "ui/settings/hotkeys.h"

#include "base/ascii.h"
#include "base/strings.h"

#include <SDL.h>
#include <algorithm>

namespace vh {
namespace {

constexpr std::uint16_t ctrl = KeyChord::ctrl, shift = KeyChord::shift, alt = KeyChord::alt;

constexpr std::array<HotkeyDef, actCount> defs{{
    {Act::Move, "order.move", "MOVE", "ORDERS", {SDLK_m}},
    {Act::Attack, "order.attack", "ATTACK", "ORDERS", {SDLK_a}},
    {Act::FightMove, "order.fightmove", "FIGHT-MOVE", "ORDERS", {SDLK_f}},
    {Act::Patrol, "order.patrol", "PATROL", "ORDERS", {SDLK_p}},
    {Act::Guard, "order.guard", "GUARD", "ORDERS", {SDLK_g}},
    {Act::Stop, "order.stop", "STOP", "ORDERS", {SDLK_s}},
    {Act::Repair, "order.repair", "REPAIR", "ORDERS", {SDLK_r}},
    {Act::Reclaim, "order.reclaim", "RECLAIM", "ORDERS", {SDLK_e}},
    {Act::Capture, "order.capture", "CAPTURE", "ORDERS", {SDLK_c}},
    {Act::Load, "order.load", "LOAD", "ORDERS", {SDLK_l}},
    {Act::Unload, "order.unload", "UNLOAD", "ORDERS", {SDLK_u}},
    {Act::DGun, "order.dgun", "D-GUN", "ORDERS", {SDLK_d}},
    {Act::FireOrders, "order.fireorders", "FIRE ORDERS", "ORDERS", {SDLK_f, shift}},
    {Act::MoveOrders, "order.moveorders", "MOVE ORDERS", "ORDERS", {SDLK_v}},
    {Act::OnOff, "unit.onoff", "ON/OFF", "ORDERS", {SDLK_x}},
    {Act::ToggleCloak, "unit.togglecloak", "CLOAK", "ORDERS", {SDLK_k}},
    {Act::NextUnit, "order.nextunit", "NEXT UNIT", "ORDERS", {SDLK_n}},
    {Act::Track, "view.track", "TRACK SELECTION", "ORDERS", {SDLK_t}},
    {Act::SelectAll, "select.all", "SELECT ALL", "SELECTION", {SDLK_a, ctrl}},
    {Act::SelectSameType, "select.sametype", "SELECT SAME TYPE", "SELECTION", {SDLK_z, ctrl}},
    {Act::SelectOnScreen, "select.onscreen", "SELECT ON SCREEN", "SELECTION", {SDLK_u, ctrl}},
    {Act::SelectMonarch, "select.monarch", "SELECT COMMANDER", "SELECTION", {SDLK_c, ctrl}},
    {Act::SelectBuilders, "select.builders", "SELECT BUILDERS", "SELECTION", {SDLK_b, ctrl}},
    {Act::SelectFactories, "select.factories", "SELECT FACTORIES", "SELECTION", {SDLK_f, ctrl}},
    {Act::SelectBoats, "select.boats", "SELECT BOATS", "SELECTION", {SDLK_n, ctrl}},
    {Act::SelectArmed, "select.armed", "SELECT ATTACKERS", "SELECTION", {SDLK_w, ctrl}},
    {Act::SelectOnScreenType, "select.onscreentype", "ON-SCREEN TYPE", "SELECTION", {SDLK_x, ctrl}},
    {Act::SelectFlying, "select.flying", "SELECT FLYING", "SELECTION", {SDLK_y, ctrl}},
    {Act::SelfDestruct, "unit.selfdestruct", "SELF-DESTRUCT", "SELECTION", {SDLK_d, ctrl | shift}},
    {Act::Diplomacy, "unit.give", "DIPLOMACY", "VIEW", {SDLK_F2}},
    {Act::RetailZoom, "view.retailzoom", "RETAIL ZOOM", "VIEW", {SDLK_z, shift}},
    {Act::ScoreTable, "view.counts", "SCORE TABLE", "VIEW", {SDLK_F4}},
    {Act::UnitInfo, "view.unitinfo", "UNIT INFO", "VIEW", {SDLK_F1}},
    {Act::FullRadar, "view.fullradar", "FULL-SCREEN MAP", "VIEW", {SDLK_TAB}},
    {Act::Streaming, "view.streaming", "STREAMING PANEL", "VIEW", {SDLK_F9}},
    {Act::Fullscreen, "view.fullscreen", "FULLSCREEN", "VIEW", {SDLK_F11}},
    {Act::PushToTalk, "voice.ptt", "PUSH TO TALK", "VOICE", {SDLK_SPACE}},
    {Act::Poster, "view.poster", "MAKE POSTER", "CHEAT CODES", {SDLK_p, shift}},
}};

const HotkeyDef& defOf(Act act) { return *std::ranges::find(defs, act, &HotkeyDef::act); }

std::string replaced(std::string text, std::string_view from, std::string_view to) {
    for (std::size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
        text.replace(at, from.size(), to);
    return text;
}

std::string modifierNames(std::uint16_t mods) {
    return std::string(mods & ctrl ? "Ctrl+" : "") + (mods & shift ? "Shift+" : "") +
           (mods & alt ? "Alt+" : "");
}

// A "+" would read as a separator and a "#" as the start of a comment, so both are spelled out.
std::string storedText(const KeyChord& chord) {
    if (chord.key == 0) return "NONE";
    return modifierNames(chord.mods) +
           replaced(replaced(SDL_GetKeyName(chord.key), "+", "Plus"), "#", "Hash");
}

bool globalPress(const KeyChord& chord, int key, std::uint16_t sdlMods, bool typing) {
    if (hotkeyCaptureActive || chord.key == 0 || chord != KeyChord{key, normMod(sdlMods)}) return false;
    const bool printable = key >= SDLK_SPACE && key <= SDLK_z;
    return !(typing && printable) || (chord.mods & (ctrl | alt)) != 0;
}

}  // namespace

bool hotkeyCaptureActive = false;

std::span<const HotkeyDef> hotkeyDefs() { return defs; }

std::uint16_t normMod(std::uint16_t sdlMods) {
    return (sdlMods & KMOD_CTRL ? ctrl : 0) | (sdlMods & KMOD_SHIFT ? shift : 0) |
           (sdlMods & KMOD_ALT ? alt : 0);
}

std::string chordName(const KeyChord& chord) {
    if (chord.key == 0) return "UNBOUND";
    const std::string key = SDL_GetKeyName(chord.key);
    return modifierNames(chord.mods) + (key.empty() ? "?" : key);
}

bool parseChord(std::string_view text, KeyChord& out) {
    out = {};
    if (text.empty() || text == "NONE") return true;
    std::string key;
    while (!text.empty()) {
        const std::string_view piece = text.substr(0, text.find('+'));
        text.remove_prefix(std::min(text.size(), piece.size() + 1));
        if (sameName(piece, "ctrl")) out.mods |= ctrl;
        else if (sameName(piece, "shift")) out.mods |= shift;
        else if (sameName(piece, "alt")) out.mods |= alt;
        else key = piece;
    }
    if (!key.empty()) out.key = SDL_GetKeyFromName(replaced(replaced(key, "Plus", "+"), "Hash", "#").c_str());
    return out.key != 0;
}

bool chordCanBeStored(const KeyChord& chord) {
    KeyChord loaded;
    const std::string text = storedText(chord);
    return !text.empty() && parseChord(withoutBlanks(text), loaded) && loaded == chord;
}

KeyChord effectiveChord(const ChordOverrides& overrides, Act act) {
    const HotkeyDef& def = defOf(act);
    const auto entry = overrides.find(def.settingsKey);
    KeyChord chord;
    return entry != overrides.end() && parseChord(entry->second, chord) ? chord : def.defaultChord;
}

void setChordOverride(ChordOverrides& overrides, Act act, KeyChord chord) {
    const HotkeyDef& def = defOf(act);
    if (chord == def.defaultChord) overrides.erase(def.settingsKey);
    else overrides[def.settingsKey] = storedText(chord);
}

void Hotkeys::load(const ChordOverrides& overrides) {
    for (const HotkeyDef& def : defs)
        chords[static_cast<std::size_t>(def.act)] = effectiveChord(overrides, def.act);
}

Act Hotkeys::match(int key, std::uint16_t sdlMods) const {
    const KeyChord pressed{key, normMod(sdlMods)};
    for (const HotkeyDef& def : defs)
        if (key != 0 && chord(def.act) == pressed) return def.act;
    return Act::None;
}

bool Hotkeys::pushToTalkPress(int key, std::uint16_t sdlMods) const {
    const KeyChord& talk = chord(Act::PushToTalk);
    if (talk.key == 0 || talk.key != key || (talk.mods & ~normMod(sdlMods)) != 0) return false;
    const Act exact = match(key, sdlMods);
    return exact == Act::None || exact == Act::PushToTalk;
}

bool pushToTalkReserved(int key) {
    return key == SDLK_RETURN || key == SDLK_KP_ENTER || (key >= SDLK_0 && key <= SDLK_9) ||
           key == SDLK_RIGHT || key == SDLK_LEFT || key == SDLK_DOWN || key == SDLK_UP;
}

bool takenByMatch(int key) {
    constexpr std::array keys{SDLK_RETURN, SDLK_KP_ENTER, SDLK_PLUS,     SDLK_EQUALS,
                              SDLK_MINUS,  SDLK_KP_PLUS,  SDLK_KP_MINUS, SDLK_PAUSE};
    return (key >= SDLK_0 && key <= SDLK_9) || std::ranges::find(keys, key) != keys.end();
}

bool streamingPanelPress(const ChordOverrides& overrides, int key, std::uint16_t sdlMods, bool typing) {
    return globalPress(effectiveChord(overrides, Act::Streaming), key, sdlMods, typing);
}

bool fullscreenPress(const ChordOverrides& overrides, int key, std::uint16_t sdlMods, bool typing) {
    return globalPress(effectiveChord(overrides, Act::Fullscreen), key, sdlMods, typing);
}

}  // namespace vh
