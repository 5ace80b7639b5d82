#pragma once

#include "ui/options/choice_list.h"
#include "ui/options/folder_choice.h"
#include "ui/options/music_choice.h"
#include "ui/options/name_entry.h"
#include "ui/options/pages.h"
#include "ui/options/prompt_box.h"

namespace vh {

// One page of settings as a modal panel, in the menu or in a match. Its owner draws it over everything else,
// gives it every event, and destroys it when `input` returns true. A change goes into the settings at once
// and is saved when it is final. Destroy an old screen before making a new one: its end stops the test of the
// microphone.
class OptionsScreen {
  public:
    OptionsScreen(Gpu& device, SettingsStore& settings, OptionsSetup given);
    OptionsScreen(const OptionsScreen&) = delete;
    OptionsScreen& operator=(const OptionsScreen&) = delete;
    // Saves an edit that is under way and closes an open dialog.
    ~OptionsScreen();

    void render(PixelSize window);
    bool input(const SDL_Event& event, PixelSize window);

    // True when the screen has closed because the player wants to restart with a new data folder.
    bool restartRequested() const { return restart; }
    bool atDefaults() const;

    // Both are as the last `render` or `input` laid them out.
    const std::vector<options::Control>& rows() const { return controls; }
    const options::ListPanel& layout() const { return panel; }

  private:
    using Control = options::Control;

    void build(int channels);
    void catchUp(PixelSize window);
    const Control* rowAt(SDL_FPoint point) const;
    void drawRows();
    void drawPrompts();

    bool handle(const SDL_Event& event);
    void movePointer(const SDL_MouseMotionEvent& motion);
    void turnWheel(int steps);
    bool clickLeft(SDL_FPoint point);
    void clickRight(SDL_FPoint point);
    bool clickOpenList(SDL_FPoint point);
    void clickRow(const Control& row, SDL_FPoint point);
    void dragTo(float x);
    void endDrag();
    void resetPage();
    void switchDevice();
    void commit();

    Gpu& gpu;
    SettingsStore& store;
    const OptionsSetup setup;
    options::DeviceLists devices;
    std::vector<Control> controls;
    bool rebuildPending = false;  // another device may have other speakers
    options::ListPanel panel;
    SDL_FPoint pointer{-1, -1};

    const Control* dragged = nullptr;
    float dragStartValue = 0;
    std::optional<options::ChoiceList> openList;
    options::NameEntry name;
    options::FolderChoice folder;
    options::MusicChoice music;
    options::PromptBox restartPrompt, defaultsPrompt;
    bool restart = false;
};

}  // namespace vh
