#include "ui/options/hotkeys_screen.h"

#include "ui/settings/settings_store.h"
#include "ui/text/text.h"

#include <algorithm>

namespace vh {
namespace {

using namespace look;

constexpr float actionHeight = 34, hintHeight = 22;
constexpr BoxColours waitingColours{{90, 80, 40, 255}, {220, 200, 90, 255}, {245, 225, 150, 255}};
constexpr BoxColours bound{{44, 52, 66, 255}, panelEdgeColour, {175, 205, 235, 255}};
constexpr BoxColours unbound{{60, 40, 44, 255}, panelEdgeColour, {225, 150, 155, 255}};

const HotkeyDef& defOf(Act act) { return *std::ranges::find(hotkeyDefs(), act, &HotkeyDef::act); }
float heightOf(const HotkeysScreen::Row& row) {
    return row.act == Act::None ? options::headingHeight : actionHeight;
}
Rect defaultButtonOf(const Rect& row) { return {row.right() - 96, row.y + 4, 96, 24}; }
// Whether the action would never hear this key in a match. Three get theirs before the match does.
bool isDeafTo(Act act, SDL_Keycode key) {
    return act != Act::PushToTalk && act != Act::Streaming && act != Act::Fullscreen && takenByMatch(key);
}
bool isModifier(SDL_Keycode key) { return key >= SDLK_LCTRL && key <= SDLK_RGUI; }

}  // namespace

HotkeysScreen::HotkeysScreen(Gpu& device, SettingsStore& settings, std::function<void()> onChange)
    : gpu(device), store(settings), overrides(settings.value.hotkeys), changed(std::move(onChange)) {
    std::string_view group;
    for (const HotkeyDef& def : hotkeyDefs()) {
        if (std::exchange(group, def.group) != def.group) list.push_back({def.group, Act::None});
        list.push_back({def.label, def.act});
    }
}

void HotkeysScreen::place(PixelSize window) {
    const Space space = Space::of(window);
    float total = 0, offset = 0;
    for (const Row& row : list) total += heightOf(row);
    panel.place(space, std::min(0.8F * space.w, 760.0F), total, hintHeight);
    for (Row& row : list) {
        row.rect = panel.rowAt(offset, heightOf(row));
        offset += row.rect.h;
    }
}

const HotkeysScreen::Row* HotkeysScreen::actionAt(SDL_FPoint point) const {
    for (const Row& row : list)
        if (row.act != Act::None && row.rect.holds(point) && panel.list.holds(point)) return &row;
    return nullptr;
}

bool HotkeysScreen::rowAtDefault(Act act) const { return !overrides.contains(defOf(act).settingsKey); }

void HotkeysScreen::render(PixelSize window) {
    place(window);
    const InSpace scaled(gpu, panel.space);
    panel.drawFrame(gpu, "HOTKEYS");
    for (const Clipped clip(gpu, panel.list); const Row& row : list) {
        if (!panel.shows(row.rect)) continue;
        if (row.act == Act::None) options::drawHeading(gpu, row.rect, row.text);
        else drawAction(row);
    }
    drawHint();
    panel.drawScrollBarAndButtons(gpu, !overrides.empty());
    if (prompt.open) prompt.render(gpu, panel, {{"EVERY KEY GOES BACK TO ITS DEFAULT."}});
}

void HotkeysScreen::drawAction(const Row& row) {
    const KeyChord chord = effectiveChord(overrides, row.act);
    const bool waiting = row.act == captured;
    const std::string text = waiting ? "PRESS A KEY" : chordName(chord);
    const Rect reset = defaultButtonOf(row.rect);
    const float width = std::max(uiTextWidth(text, labelSize) + 20, 120.0F);
    const Rect box(reset.x - 10 - width, reset.y, width, reset.h);
    const FittedText label = uiTextFitted(row.text, labelSize, box.x - row.rect.x - 8);
    textInLine(gpu, label.text, row.rect.x, row.rect, label.size, rowLabel);
    // Settings that are older than the refusal can name a key to which the action is deaf.
    const bool works = chord.key != 0 && !isDeafTo(row.act, chord.key);
    drawButton(gpu, box, text, labelSize, waiting ? waitingColours : works ? bound : unbound);
    drawButton(gpu, reset, "DEFAULT", valueSize, rowAtDefault(row.act) ? disabled : buttonColours);
}

void HotkeysScreen::drawHint() {
    const std::string text =
        refusal.empty() ? "CLICK TO REBIND   RIGHT-CLICK TO CLEAR   DEFAULT PUTS ONE KEY BACK" : refusal;
    const Rect line(panel.list.x, panel.list.bottom(), panel.list.w, hintHeight);
    uiTextCentred(gpu, text, line, uiTextFitPx(text, 1.5F, line.w - 20, 0.5F),
                  refusal.empty() ? quiet : SDL_Color{235, 190, 110, 255});
}

bool HotkeysScreen::input(const SDL_Event& event, PixelSize window) {
    place(window);
    if (prompt.open) {
        if (!prompt.confirms(event, panel.space)) return false;
        overrides.clear();
        commit();
    } else if (event.type == SDL_KEYDOWN) {
        if (captured == Act::None) return isKey(event, SDLK_ESCAPE);
        captureKey(event.key.keysym);
    } else if (event.type == SDL_MOUSEWHEEL) {
        panel.scroll -= event.wheel.y * options::wheelStep;
    } else if (const auto left = panel.space.pressOf(event)) {
        return click(*left);
    } else if (const auto right = panel.space.pressOf(event, SDL_BUTTON_RIGHT)) {
        if (const Row* row = actionAt(*right)) bind(row->act, {});
    }
    return false;
}

bool HotkeysScreen::click(SDL_FPoint point) {
    if (panel.defaultsButton.holds(point) && !overrides.empty()) {
        capture(Act::None);
        prompt.open = true;
    } else if (const Row* row = actionAt(point)) {
        const bool resets = defaultButtonOf(row->rect).holds(point);
        capture(resets ? Act::None : row->act);
        if (resets && !rowAtDefault(row->act)) restoreDefault(row->act);
    }
    return panel.backButton.holds(point);
}

void HotkeysScreen::capture(Act act) {
    captured = act;
    hotkeyCaptureActive = act != Act::None;
    refusal.clear();
}

void HotkeysScreen::captureKey(const SDL_Keysym& key) {
    const KeyChord chord{key.sym, normMod(key.mod)};
    if (key.sym == SDLK_ESCAPE) return capture(Act::None);
    if (key.sym == SDLK_UNKNOWN || isModifier(key.sym) || !chordCanBeStored(chord)) return;
    if (captured == Act::PushToTalk && pushToTalkReserved(key.sym)) {
        refusal = "ENTER, 0-9 AND THE ARROWS ARE GAME KEYS - CHOOSE ANOTHER FOR PUSH TO TALK";
        return;
    }
    if (isDeafTo(captured, key.sym)) {
        refusal = "ENTER, 0-9, +, - AND PAUSE ARE GAME KEYS - CHOOSE ANOTHER";
        return;
    }
    bind(captured, chord);
    capture(Act::None);
}

void HotkeysScreen::bind(Act act, KeyChord chord) {
    takeFromOthers(act, chord);
    setChordOverride(overrides, act, chord);
    commit();
}

void HotkeysScreen::restoreDefault(Act act) {
    takeFromOthers(act, defOf(act).defaultChord);
    overrides.erase(defOf(act).settingsKey);
    commit();
}

void HotkeysScreen::takeFromOthers(Act act, KeyChord chord) {
    if (chord.key == 0) return;
    for (const HotkeyDef& other : hotkeyDefs())
        if (other.act != act && effectiveChord(overrides, other.act) == chord)
            setChordOverride(overrides, other.act, {});
}

void HotkeysScreen::commit() {
    if (changed) changed();
    store.save();
}

}  // namespace vh
