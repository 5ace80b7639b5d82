#pragma once

#include "ui/classic/gui_view.h"
#include "ui/screens/result_stats.h"
#include "ui/screens/score_table.h"
#include "ui/screens/screen_context.h"
#include "ui/widgets/menu_sounds.h"

namespace vh {

// The screen after a game: who won, everybody's figures counting up, and where to go next. It has the classic
// look, with only the way back, when the data has that screen, and else two plain buttons.
class ResultScreen {
  public:
    struct Content {
        bool victory = false;
        std::string note = {};
        bool nextMission = false;
        std::optional<ResultStats> stats = {};
        ResultChoice offer = ResultChoice::Title;     // the caller's own action, if it has one
        std::string backLabel = {}, offerLabel = {};  // empty for the usual words
    };

    // Shows the screen until the player chooses. A request to quit chooses the title screen.
    static ResultChoice run(const ScreenContext& context, Content content);

    ResultScreen(const ScreenContext& lent, Content shown);
    // Returns the choice that the event made, if any.
    std::optional<ResultChoice> input(const SDL_Event& event, PixelSize window);
    void draw(PixelSize window, WindowPoint pointer);

  private:
    void loadClassicLook();
    ResultChoice back();
    ResultChoice go(ResultChoice choice);
    void drawWords(const GuiLayout& layout);
    void drawButtons(const GuiLayout& layout, WindowPoint pointer);

    ScreenContext context;
    Content content;
    ResultChoice primary;
    bool offered;
    std::optional<VhGuiView> view;  // none in the plain look
    Sprite backdrop;
    std::optional<ScoreTable> table;
    MenuSfx sounds;
};

}  // namespace vh
