#pragma once

namespace vh::client {
struct GameView;
}

namespace vh::app {

struct Shell;

// Shows the view frame after frame, until it asks to be left or the program is to end.
void runFrames(Shell& shell, client::GameView& view);

}  // namespace vh::app
