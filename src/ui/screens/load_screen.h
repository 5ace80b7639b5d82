#pragma once

#include "ui/classic/bitmap_font.h"
#include "ui/gfx/screen_overlay.h"
#include "ui/screens/lit_font.h"
#include "ui/widgets/widgets.h"

#include <functional>

namespace vh {

class WallClock;

// The six rows of the loading screen. They have one set of labels for a match and one for the way into a
// room.
enum class LoadPart {
    Textures,
    Terrain,
    Units,
    Animation,
    Models,
    Explosions,
    GameData = 0,
    Server,
    SignIn,
    GameRoom,
    MapList,
    Maps
};

// Shows the progress of something slow. It has no loop: the slow work calls `setPart` and `step`, and each
// call shows one frame. Art that the data lacks is left out, since no match should fail for this screen.
class LoadScreen {
  public:
    static constexpr int parts = 6, slotCount = 10;

    // Gets every new value of `localPercent`.
    std::function<void(int)> onProgress;
    // While it is set, each other player who still loads has a button that calls it with his slot.
    std::function<void(int)> onKick;
    Widgets::SoundHook playSound;
    // If it is set, it captures the frames that this screen presents.
    ScreenOverlay* overlay = nullptr;

    // `mapTitle` may be empty. The data is read only here.
    LoadScreen(Gpu& device, const hpi::Vfs& data, const WallClock& wallClock, std::string mapTitle = {});

    // True when there is no display; the screen then only counts.
    bool headless() const { return unseen; }

    // A slot without a name is not shown.
    void setPlayers(const std::array<std::string, slotCount>& names, int local, bool show);
    // He has left. The others stay where they are, since one of them may just be clicked.
    void removePlayer(int slot);
    // A slot's percentage never goes down.
    void setSlotPercent(int slot, int percent);
    // Takes the labels for the way into a room and starts all rows anew.
    void useLobbyParts(bool showStepLine);

    void setPartQuiet(LoadPart part, int percent);
    void setPart(LoadPart part, int percent);
    void step(std::string text);
    int localPercent() const;
    // The line at the bottom: the last step, else how many of the players are ready.
    std::string statusLine() const;

    // Draws into the current target.
    void draw();
    // Gives the press to the button under it that was drawn last.
    void press(const SDL_MouseButtonEvent& event);
    // Draws into the window and presents. It drops all waiting events: they were not meant for the next
    // screen.
    void present();

  private:
    struct Row {
        int percent = 0;
        bool drawnFull = false;
        int glow = 0;  // the label's row of the table of lights; it flares up when the row gets full
    };
    struct Slot {
        std::string name;
        int percent = 0;
        float x = 0;
    };

    void loadArt(const hpi::Vfs& data);
    int shownPercent(int slot) const;
    int namedSlots() const;
    int textWidth(std::string_view text) const;
    void drawText(const GuiLayout& layout, float x, float y, std::string_view text, SDL_Color colour,
                  int glow = 0);
    void drawRows(const GuiLayout& layout);
    void drawSlots(const GuiLayout& layout);
    void drawKicks(const GuiLayout& layout);

    Gpu& gpu;
    const WallClock& clock;
    bool unseen;
    Sprite backdrop, lightBar;
    std::optional<LitFont> litFont;
    VhFont smallFont;
    int lineHeight = 12;
    SDL_Color barColour{255, 85, 85, 255}, doneColour{85, 255, 85, 255}, slotColour{170, 0, 0, 255},
        textColour = pureWhite;

    std::string title, stepText;
    std::array<Row, parts> rows;
    std::array<Slot, slotCount> slots;
    int slotWidth = 0;
    // Drawn and pressed in units of this screen, measured from the corner of the window.
    Widgets ui{gpu, [this](const std::string& key, const std::string& label) {
                   if (playSound) playSound(key, label);
               }};
    std::uint64_t glowTick = 0;
    int reportedPercent = -1, localSlot = -1;
    bool lobbyLabels = false, stepLineShown = true, partsShown = false, showSlots = false;
};

}  // namespace vh
