#pragma once

#include "client/hud/hud_links.h"

#include <deque>
#include <string>
#include <vector>

namespace vh::client {

struct GameChat;

// The latest lines of chat, and under them the line that the player types.
class ChatBox {
  public:
    explicit ChatBox(const HudLinks& hudLinks) : links(hudLinks) {}

    void draw(const Moment& m);

  private:
    // Breaking a line into rows is dear, and a line stays for hundreds of frames.
    struct Wrapped {
        std::string sender, text;
        std::vector<std::string> rows;
    };

    const std::vector<std::string>& rowsOf(const GameChat& line, float width);
    void drawRow(const Moment& m, const PanelPlace& place, const GameChat& line, const std::string& row,
                 bool isFirst) const;
    void drawInput(const Moment& m, const PanelPlace& place) const;

    const HudLinks& links;
    std::deque<Wrapped> wrapped;
    std::pair<float, float>
        wrappedFor;  // The width of the box, and that of a sample in the font of the time.
};

// The place of the line that the player types.
PanelPlace typedLinePlace(const Moment& m);

// Says who will read what is typed, as in "TO ALLIES: ".
std::string chatPrompt(const Moment& m);

}  // namespace vh::client
