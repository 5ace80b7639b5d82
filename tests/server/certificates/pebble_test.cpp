#include "base/report.h"
#include "net/session/mp_client.h"
#include "platform/quit.h"
#include "server/certificates/https.h"
#include "server/certificates/keeper.h"
#include "server/peers/admission.h"
#include "server/serve.h"
#include "tests/server/certificates/aids.h"
#include "tests/support/data_set.h"
#include "tests/support/server/rig.h"

#include <future>
#include <netdb.h>

// The linker leads all look-ups of this program through here.
extern "C" decltype(getaddrinfo) __real_getaddrinfo;
extern "C" int __wrap_getaddrinfo(const char* host, const char* port, const addrinfo* hints,
                                  addrinfo** found) {
    return __real_getaddrinfo(std::string_view(host) == vh::test::gameHost ? "127.0.0.1" : host, port, hints,
                              found);
}

namespace vh::srv::acme {
namespace {

using namespace test;
using testing::HasSubstr;
using testing::Not;

bool takesConnections(std::uint16_t port) {
    return static_cast<bool>(
        platform::connectTo(platform::SocketAddress::loopback(port), std::chrono::steady_clock::now() + 1s));
}

std::string at(std::uint16_t port) { return formatted("127.0.0.1:%u", port); }

// A real authority, with a name server that leads every name to this machine. It refuses one good nonce in
// five. From its start this process trusts it, and the certificates that it issues.
struct Pebble : testing::Test {
    const TempFolder folder;
    const std::uint16_t port = platform::portForProgram(), managementPort = platform::portForProgram(),
                        namePort = platform::portForProgram();
    AcmeOptions options = acmeOptions(folder, "https://" + at(port) + "/dir");
    std::vector<platform::Process> programs;

    void launch(const std::string& command) {
        programs.emplace_back(
            "sh", std::vector<std::string>{"-c", "cd \"$0\" && exec env " + command + " >>log 2>&1",
                                           utf8(folder.path)});
    }

    void start(int lifetime) {
        makeCertificate(folder.path);
        folder.write("p.json", formatted(R"({"pebble":{"listenAddress":"%s","managementListenAddress":"%s",
            "certificate":"cert.pem","privateKey":"key.pem","httpPort":%u,"tlsPort":1,"certificateValidityPeriod":%d}})",
                                         at(port).c_str(), at(managementPort).c_str(), options.challengePort,
                                         lifetime));
        launch("pebble-challtestsrv -defaultIPv6 '' -http01 '' -https01 '' -tlsalpn01 '' -dns01 " +
               at(namePort) + " -management " + at(platform::portForProgram()));
        launch(
            "PEBBLE_VA_NOSLEEP=1 PEBBLE_WFE_NONCEREJECT=20 PEBBLE_AUTHZREUSE=100 pebble -config p.json "
            "-strict -dnsserver " +
            at(namePort));
        await([&] {
            for (platform::Process& program : programs)
                if (program.exitCode()) throw std::runtime_error(textIn(folder.path / "log"));
            return takesConnections(namePort) && takesConnections(port) && takesConnections(managementPort);
        });
        const std::string root =
            https("https://" + at(managementPort) + "/roots/0", Method::Get, {}, {}).body;
        setenv("SSL_CERT_FILE", folder.write("trusted.pem", textIn(folder.path / "cert.pem") + root).c_str(),
               1);
    }
};

const std::string secureHost = std::string("tls://") + gameHost;

net::AuthState signIn(std::uint16_t port) {
    net::MpClient session;
    session.line.dataHash = demoData()->hash;
    session.signIn.setLogin("ann", Secret("a long enough password"));
    await([&] { return session.connect(secureHost, port, "ann", 1); });
    await([&] { return !session.poll(1) || session.state() == net::SessionState::Lobby; });
    return session.signIn.authState;
}

// A process can be told to quit only once, so this is the one test that runs the server's own main road.
TEST_F(Pebble, AServerGetsItsCertificateAndAPlayerSignsIn) {
    start(90 * 86400);
    Options server;
    server.port = platform::portForProgram();
    server.dataDir = utf8(demoInstallation());
    server.mapCacheDir = utf8(folder.path / "cache");
    server.accountsFile = utf8(folder.path / "accounts.conf");
    server.acme = options;
    const std::string log = loggedBy([&] {
        std::future<int> exitCode = std::async(std::launch::async, serve, std::cref(server));
        EXPECT_EQ(faultOf([&] { EXPECT_EQ(signIn(server.port), net::AuthState::Registered); }), "none");
        platform::requestQuit();
        EXPECT_EQ(exitCode.get(), 0);
    });
    EXPECT_THAT(log, HasSubstr("HTTP-01 validation finished"));
    EXPECT_THAT(log, Not(HasSubstr("PRIVATE")));

    Keeper restarted(options);
    EXPECT_TRUE(restarted.context());
    EXPECT_THAT(loggedBy([&] { restarted.pass(unixNow()); }), Not(HasSubstr("obtaining")));
}

TEST_F(Pebble, RenewsUnderAnOpenConnection) {
    start(3600);
    Keeper keeper(options);
    std::string error;
    Listener listener;
    listener.socket = platform::listenOn(0, error, platform::Reach::ThisMachine);
    listener.currentTls = [&] { return keeper.context(); };
    Peers peers;
    const auto dial = [&] {
        auto caller =
            std::async(std::launch::async, net::dial, secureHost, listener.socket.localPort(), 60000);
        while (caller.wait_for(1ms) != std::future_status::ready) {
            admit(listener, peers, {});
            for (auto& [id, peer] : peers.all) peer.conn.recv();
        }
        return caller.get();
    };
    EXPECT_FALSE(dial().isOpen());
    EXPECT_TRUE(peers.all.empty());  // It was not let in as a plain connection either.

    keeper.pass(unixNow());
    net::Conn early = dial();
    ASSERT_EQ(early.error, "");
    const std::weak_ptr<net::TlsContext> first = keeper.context();
    const std::string log = loggedBy([&] { keeper.pass(unixNow() + 1800); });
    EXPECT_THAT(log, HasSubstr("certificate installed"));
    EXPECT_THAT(log, Not(HasSubstr("HTTP-01")));  // The authority remembers the first proof.
    EXPECT_TRUE(first.expired());
    EXPECT_EQ(dial().error, "");

    early.send(net::Msg::Ping);
    net::Conn& served = peers.all.begin()->second.conn;
    await([&] { return early.flushWrite() && served.recv() && served.hasFrame(); });
}

TEST_F(Pebble, AChallengeThatNobodyAnswersFails) {
    start(3600);
    options.challengePort = platform::portForProgram();
    Keeper keeper(options);
    EXPECT_THAT(loggedBy([&] { keeper.pass(unixNow()); }), HasSubstr("HTTP-01 validation failed; check DNS"));
    EXPECT_FALSE(keeper.context());
    EXPECT_FALSE(takesConnections(options.challengePort));
}

}  // namespace
}  // namespace vh::srv::acme
