/*
 * Brings a client session from an address to a server's lobby while the window stays alive.
 * `connectLocal` or `connectRemote` opens the line through `attempt`, and `awaitWelcome` then
 * polls until the handshake is over. Errors are exceptions whose text is meant for the player.
 * `fellBackTo` links the two stages: it lets `awaitWelcome` explain a refused sign-in after
 * encryption was given up.
 */
#include "app/connection.h"

#include "app/local_server.h"
#include "net/session/mp_client.h"
#include "platform/quit.h"
#include "platform/wall_clock.h"

namespace vh::app {

namespace {

constexpr std::uint64_t localServerPatienceMs = 60000, signInPatienceMs = 30000;
constexpr std::chrono::milliseconds breath(2);

bool refusedCertificate(const std::string& error) {
    return error.find("certificate") != std::string::npos || error == "invalid TLS hostname";
}

[[noreturn]] void fail(const std::string& text) { throw std::runtime_error(text); }

}  // namespace

Connector::Connector(net::MpClient& client, std::string playerName, WallClock& wallClock,
                     Waiting whileWaiting)
    : session(client), name(std::move(playerName)), clock(wallClock), waiting(std::move(whileWaiting)) {}

// Checks for the end of the program before each wait, so a loop built on this ends within one
// round.
void Connector::pause(const std::string& step) {
    if (platform::quitRequested()) fail("the program is ending");
    waiting(step);
    clock.sleep(breath);
}

// The call is answered through a future, so `waiting` keeps running in the meantime. `begin` gets
// the connection only once it is ready.
bool Connector::attempt(const net::ServerAddress& address, const std::string& step) {
    std::future<net::Conn> answer = net::MpClient::call(address.host(), address.port);
    while (answer.wait_for(breath) != std::future_status::ready) waiting(step);
    return session.begin(answer.get(), address.host(), address.port, name, clock.ms());
}

void Connector::connectLocal(LocalServer& server) {
    const net::ServerAddress address{.name = "127.0.0.1", .port = server.port(), .tls = false};
    const std::uint64_t deadline = clock.ms() + localServerPatienceMs;
    // At least one attempt is made, as the deadline is checked after it. A server that has ended
    // is reported first, because its own message says more than a failed connection. Five pauses
    // put at least 10 ms between attempts.
    while (!attempt(address, "Connecting to local server")) {
        if (const std::string stopped = server.exitMessage(); !stopped.empty()) fail(stopped);
        if (clock.ms() >= deadline) fail(session.error());
        for (int i = 0; i < 5; ++i) pause("Waiting for local server");
    }
}

void Connector::connectRemote(const net::ServerAddress& address) {
    if (attempt(address, "Connecting to " + address.host())) return;
    // Copied now, since the second attempt replaces the session's error and the last message
    // quotes both.
    const std::string error = session.error(), place = address.name + ":" + std::to_string(address.port);
    if (error.starts_with("cannot resolve")) fail("cannot find the server " + address.name);
    if (error.starts_with("connect failed")) fail("no server answered at " + place);
    // A scheme that the player typed is binding, and a refused certificate is final. Only an
    // implied scheme with another error gets past this line.
    if (!address.schemeImplied || refusedCertificate(error))
        fail("could not connect to " + std::string(address.tls ? "tls://" : "tcp://") + place + ": " + error);

    session.signIn.setLogin({}, {});
    session.signIn.setSessionToken(nullptr, false);
    // Set before the attempt, so that it is known in `awaitWelcome` if this one succeeds.
    fellBackTo = place;
    if (attempt({.name = address.name, .port = address.port, .tls = false},
                "Connecting to " + address.name + " unencrypted"))
        return;
    fail("could not connect to " + place + " with TLS (" + error + ") or unencrypted (" + session.error() +
         ")");
}

void Connector::awaitWelcome(const std::string& step) {
    const std::uint64_t deadline = clock.ms() + signInPatienceMs;
    while (session.poll(clock.ms()) && session.state() == net::SessionState::Handshake) {
        if (clock.ms() >= deadline) {
            // Read before `disconnect`, which is given a text of its own.
            const std::string said = session.error();
            session.disconnect("login timed out");
            fail(said.empty() ? "the server stopped responding while signing in" : said);
        }
        pause(step);
    }
    if (session.line.isOpen()) return;
    if (!fellBackTo.empty() && session.signIn.authState == net::AuthState::Failed)
        fail("the server asks for a sign-in without encryption; to allow that, type tcp://" + fellBackTo);
    fail(session.error().empty() ? "the server closed the connection" : session.error());
}

}  // namespace vh::app
