#pragma once

#include "app/launch.h"
#include "app/local_server.h"
#include "net/session/mp_client.h"
#include "ui/screens/load_screen.h"

#include <optional>

namespace vh::app {

struct Shell;

// Thrown when the player no longer wants to wait for a server.
struct VisitCancelled {};

// A session that stands in a server's lobby, and that server if it is our own.
class ServerVisit {
  public:
    // Starts the server if the launch needs one, connects and signs in. Throws a text for the player, or
    // VisitCancelled.
    ServerVisit(Shell& shell, const Launch& launch, const std::optional<CcdPlan>& plan);
    // Leaves the game, whether it was played or could not even be set up here. A program that is told to end
    // keeps its seat for a return.
    ~ServerVisit();

    std::optional<LocalServer> server;
    net::MpClient session;
    std::optional<LoadScreen> progress;  // On the way to a lobby or a room that the player will see.

    // Shows what is being done, if there is a screen for it, and keeps the window answering. Escape and the
    // window's close button end the visit.
    void step(const std::string& text);

  private:
    void startServer(const Launch& launch, const std::optional<CcdPlan>& plan);
    void prepareSession(const Launch& launch);
    void connect(const Launch& launch);
    void remember(const Launch& launch);
    void done(LoadPart part);

    Shell& shell;
    std::uint64_t shownAtMs = 0;
};

}  // namespace vh::app
