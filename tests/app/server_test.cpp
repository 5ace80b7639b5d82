/*
 * Checks that local servers started together do not collide, and that a wait for a server can be
 * broken off. Both tests use real sockets on this machine.
 */
#include "app/connection.h"
#include "app/local_server.h"
#include "net/session/mp_client.h"
#include "platform/desktop.h"
#include "platform/wall_clock.h"
#include "tests/support/data_set.h"
#include "ui/settings/settings.h"

#include <chrono>
#include <gtest/gtest.h>

namespace vh::app {
namespace {

using namespace std::chrono_literals;

TEST(LocalServer, TwoClientsThatHostInTheSameSecondGetServersOfTheirOwn) {
    const LocalServer::Wish wish{.clientProgram = platform::selfExecutable(),
                                 .dataDir = test::demoInstallation().string(),
                                 .guests = LocalServer::Guests::Lan};
    // Both live until the end of the test, so the first still holds its port when the second looks
    // for one.
    const LocalServer first(wish, {}, {}), second(wish, {}, {});
    EXPECT_NE(first.port(), second.port());
}

TEST(Connector, ASilentServerIsGivenUpAsSoonAsThePlayerWantsIt) {
    struct GivenUp {};
    std::string error;
    // Port 0 lets the system choose a free one. The socket listens, but nothing here ever answers
    // on it.
    const platform::Socket silent = platform::listenOn(0, error, platform::Reach::ThisMachine);
    net::MpClient session;
    SteadyClock clock;
    // The exception stands for the player giving up, and must come out of the connecting call.
    Connector connector(session, "ann", clock, [](const std::string&) { throw GivenUp(); });
    const auto start = std::chrono::steady_clock::now();
    EXPECT_THROW(connector.connectRemote({.name = "127.0.0.1", .port = silent.localPort()}), GivenUp);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 4s) << "the handshake has five";
}

}  // namespace
}  // namespace vh::app
