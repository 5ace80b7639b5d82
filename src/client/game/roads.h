#pragma once

#include "ui/gfx/events.h"

namespace vh::net {
struct ReplayFile;
}
namespace vh::sim {
struct MatchConfig;
}

// The ways through a view. Each is one function in a file of its own, which calls and never computes. A frame
// takes them in the order in which they stand here.
namespace vh::client {

class LobbyState;
struct GameView;

// ---- Every frame

// Chooses the tick that this frame shows, and drops from the selection the units that are gone in it.
void present(GameView& v);

// Passes one event of the window down to the first that takes it. All that it orders leaves as one click.
void handleEvent(GameView& v, const SDL_Event& event, const Held& held);

// Something of the shell's covers the world and takes the mouse.
void coverWorld(GameView& v);

// Takes the window's size and any changed settings, and readies the camera for them.
void prepare(GameView& v, PixelSize window);

// Lets `dt` seconds pass: the camera moves, the match steps, the picture catches up with it.
void advance(GameView& v, float dt);

// Sends what the player has said, and plays what the others have.
void pumpVoice(GameView& v);

// Draws the next tile of a poster that is being made, and leaves the window black.
void posterStep(GameView& v);

// Draws the loading screen, the lobby or the match, and keeps the music going under any of them.
void draw(GameView& v);
// Comes last, over all that the shell has drawn too.
void drawCursor(GameView& v);
// Where the stream's banner hides nothing: beside the HUD's column and under its bars.
WindowPoint bannerCorner(const GameView& v);

// ---- When it is asked for

void applySettings(GameView& v);

// Has a view with a session show the lobby until its match starts. It begins at the list of games, unless the
// caller tells it another way.
LobbyState& openLobby(GameView& v);

// The renderer has lost what its targets held. The next frame draws all of it again.
void dropRenderTargets(GameView& v);

// Sets up a match on the view's own map that runs without a server, on the main thread. Tests and benchmarks
// play so.
void startLocalMatch(GameView& v, sim::MatchConfig config);

// Sets up the recorded match on the view's own data, and plays it from its first tick.
void startReplay(GameView& v, net::ReplayFile replay);

// ---- Parts of the roads above

// Sets up the match that the session's room has begun. Throws when its map or its mods cannot be played; the
// view is then good for nothing.
void startMatch(GameView& v);

// Holds a mission that has been set up, over its first picture, until the player is ready.
void showBriefing(GameView& v);

// Draws the loading screen while the match waits for its players. Returns whether it did.
bool drawLoading(GameView& v);

// The World has been set up: shows it, from where the local player begins.
void showMatch(GameView& v);

// Turns what the ticks up to the presented one have left into sounds, effects and the moves of units' pieces.
// `dt` is the game time in seconds that has been shown since the last step.
void cosmeticStep(GameView& v, float dt);
// A replay has jumped, and a frame from after the jump is presented: forgets all that was being shown.
void resetDisplay(GameView& v);

// Draws the world, and over it the HUD and the panels.
void drawMatch(GameView& v);
void drawWorld(GameView& v);

// Returns whether the event belongs to push to talk.
bool voiceKey(GameView& v, const SDL_Event& event);
// Shows who is talking.
void drawVoices(GameView& v);

}  // namespace vh::client
