#pragma once

#include "ui/classic/gui_layout.h"
#include "ui/classic/sprite.h"
#include "ui/screens/result_stats.h"
#include "ui/screens/screen_context.h"

#include <SDL.h>
#include <cstdint>
#include <string_view>
#include <vector>

namespace vh {

// Draws in the space of the screen. Texts that do not fit their band shrink a little and end in dots.
struct ResultPen {
    static constexpr float textSize = 1.6F;
    static constexpr SDL_Color bright{236, 214, 160, 255}, dim{196, 178, 138, 255};

    Gpu& gpu;
    const GuiLayout& layout;

    void box(const Rect& area, SDL_Color colour) const;
    void centred(std::string_view text, const Rect& band, SDL_Color colour, float size = textSize) const;
    void fromLeft(std::string_view text, Rect band, SDL_Color colour) const;
    // How the game ended, such as "Victory", under the table. The smaller line may be empty.
    void verdict(std::string_view headline, std::string_view line) const;
};

// Everybody's figures at the end of a game, under the headings that bitmaps/outcome0.pcx has for them. They
// count up from the moment at which the table is made.
class ScoreTable {
  public:
    ScoreTable(const ScreenContext& lent, std::vector<ResultStats::Player> shown);
    void draw(const GuiLayout& layout) const;

  private:
    ScreenContext context;
    std::vector<ResultStats::Player> players;
    struct Plate {
        Sprite logo;
        bool isPale;  // Dark letters stand on it.
    };
    std::vector<Plate> plates;  // by colour
    std::uint64_t startMs;
};

}  // namespace vh
