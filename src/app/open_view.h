#pragma once

#include <memory>
#include <string>

namespace vh::client {
struct GameView;
struct SimThreads;
}  // namespace vh::client

// Both throw a text for the player.
namespace vh::app {

struct Launch;
class ServerVisit;
struct Shell;

// A view on the session, which will open or find the room that the launch is about.
std::unique_ptr<client::GameView> openGameView(Shell& shell, const Launch& launch, ServerVisit& visit,
                                               const client::SimThreads& threads);

// A view that plays the file from its first tick, on the very data on which it was recorded.
std::unique_ptr<client::GameView> makeReplayView(Shell& shell, const std::string& path,
                                                 const client::SimThreads& threads);

}  // namespace vh::app
