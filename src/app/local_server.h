#pragma once

#include "app/cpu_plan.h"
#include "platform/process.h"
#include "platform/socket.h"

#include <filesystem>
#include <string>

namespace vh::app {

// The server of a game on this machine. It ends with this object, and with this process.
class LocalServer {
  public:
    enum class Guests { None, Lan };
    struct Wish {
        std::filesystem::path
            clientProgram;  // The server is looked for beside it, then in the system's folders.
        std::string dataDir;
        Guests guests = Guests::None;
    };

    // Throws a text for the player when the program cannot be started.
    LocalServer(const Wish& wish, const Settings& settings, const std::optional<CcdPlan>& plan);

    std::uint16_t port() const { return gamePort; }
    std::uint32_t processId() const { return process.id(); }
    // Empty while it runs; else why it has stopped before anybody could connect.
    std::string exitMessage();

  private:
    std::filesystem::path program;
    platform::Socket hostMark;  // See `claimGamePort`.
    std::uint16_t gamePort;
    platform::Process process;
};

}  // namespace vh::app
