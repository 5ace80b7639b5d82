#pragma once

#include "client/hud/hud_links.h"
#include "ui/classic/gui_view.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace vh::client {

// The order page of the game data, as a picture of buttons. Names are given without the side's prefix. What a
// button does, and whether it is lit, is not decided here.
class ClassicPage {
  public:
    // Null when the data has no such page, or no art for it.
    static std::unique_ptr<ClassicPage> find(Gpu& gpu, const hpi::Vfs& vfs, const std::string& prefix);

    ClassicPage(Gpu& gpu, const hpi::Vfs& vfs, vhgui::Screen screen, std::string prefix);

    const std::string& name() const { return view.screen.name; }

    // Returns the rectangle that the page takes at the top of the panel.
    Rect place(const PanelPlace& panel);
    // In window pixels; empty when the page lacks the button.
    Rect rectOf(std::string_view button) const;

    struct Look {
        bool visible = true, lit = false, pressed = false;
        int stage = 0;
        std::string_view otherLabel = {};  // Replaces the words in the button's art.
    };
    void show(std::string_view button, const Look& look);
    void draw();

  private:
    Gpu& gpu;
    VhGuiView view;
    std::string prefix;
    std::vector<const vhgui::Gadget*> buttons;
    Rect bounds;  // Of the buttons, in the page's own space.
    GuiLayout layout;
};

// Tiles that cover the column and the two bars in place of flat colour.
class FrameArt {
  public:
    enum class Part { TopBar, SideBar, BottomBar };
    // With a classic page, a side without frame art of its own borrows the common background.
    void load(const HudLinks& links, const std::string& prefix, const ClassicPage* page);

    // Draws nothing and returns false without art.
    bool draw(Gpu& gpu, Part part, const Rect& area, float scale) const;

  private:
    struct Tile {
        Texture texture;
        PixelSize size;
    };
    std::array<Tile, 3> tiles;
};

}  // namespace vh::client
