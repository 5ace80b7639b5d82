#pragma once

#include "ui/options/prompt_box.h"
#include "ui/settings/hotkeys.h"

#include <functional>

namespace vh {

class SettingsStore;

// The modal screen on which keys are bound to actions. Its owner draws it over everything else, gives it
// every event, and destroys it when `input` returns true. It saves the settings after each change.
class HotkeysScreen {
  public:
    struct Row {
        const char* text;
        Act act;         // None for the heading of a group
        Rect rect = {};  // in the units of the panel
    };

    // `onChange`, which may be empty, is called when the bindings have changed.
    HotkeysScreen(Gpu& device, SettingsStore& settings, std::function<void()> onChange = {});
    HotkeysScreen(const HotkeysScreen&) = delete;
    HotkeysScreen& operator=(const HotkeysScreen&) = delete;
    ~HotkeysScreen() { hotkeyCaptureActive = false; }

    void render(PixelSize window);
    bool input(const SDL_Event& event, PixelSize window);

    // Both are as the last `render` or `input` laid them out.
    const std::vector<Row>& rows() const { return list; }
    const options::ListPanel& layout() const { return panel; }

  private:
    void place(PixelSize window);
    const Row* actionAt(SDL_FPoint point) const;
    bool rowAtDefault(Act act) const;
    void drawAction(const Row& row);
    void drawHint();

    bool click(SDL_FPoint point);
    void capture(Act act);
    void captureKey(const SDL_Keysym& key);
    void bind(Act act, KeyChord chord);
    void restoreDefault(Act act);
    void takeFromOthers(Act act, KeyChord chord);
    void commit();

    Gpu& gpu;
    SettingsStore& store;
    ChordOverrides& overrides;
    std::function<void()> changed;
    std::vector<Row> list;
    options::ListPanel panel;
    options::PromptBox prompt;
    Act captured = Act::None;  // the action that waits for its new chord
    std::string refusal;
};

}  // namespace vh
