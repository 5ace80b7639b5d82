#pragma once

#include "ui/screens/load_screen.h"

#include <memory>
#include <string>

namespace vh::net {
class MpClient;
}

namespace vh::client {

// The loading screen of the match that the session's room has begun. Where other humans wait with us, it
// lists the players and tells them how far we are. `mapTitle` is what players call the room's map.
std::unique_ptr<LoadScreen> loadScreenFor(net::MpClient& session, Gpu& gpu, const hpi::Vfs& data,
                                          const WallClock& clock, const std::string& mapTitle);

// Takes over how far the server says that the others are, and lets the host remove who still loads.
void showOthersProgress(LoadScreen& screen, net::MpClient& session);

}  // namespace vh::client
