#include "net/link/crl_fetch.h"
#include "net/link/revocation.h"
#include "tests/net/link/authority.h"
#include "tests/net/link/listener.h"
#include "tests/support/fault.h"

#include <gtest/gtest.h>

namespace vh::net {
namespace {

constexpr int patienceMs = 60000;

struct Tls : testing::Test {
    test::Authority authority;
    test::Listener listener, web;
    // The cache of lists is the process's, so each test has an address of its own.
    const std::string url = "http://127.0.0.1:" + std::to_string(web.port()) + "/" +
                            testing::UnitTest::GetInstance()->current_test_info()->name();
    Conn client, server;

    std::string connect(const std::string& host, const test::Authority::Certificate& certificate) {
        client = {};
        server = listener.meet(authority.contextFor(certificate),
                               [&] { client.connect("tls://" + host, listener.port(), patienceMs); });
        return client.error;
    }

    std::future<void> serveOnce(std::string response) {
        return std::async(std::launch::async, [this, response] {
            const platform::Socket stream = web.accept();
            std::array<std::uint8_t, 4096> request;
            platform::waitFor(stream, platform::Interest::Read, platform::Deadline::max());
            stream.receive(request);
            stream.send(viewOf(response));
        });
    }
};

TEST_F(Tls, TheCertificateMustBeTrustedAndNameTheHost) {
    EXPECT_EQ(connect("localhost", authority.serverCertificate("DNS:localhost")), "");
    EXPECT_EQ(connect("127.0.0.1", authority.serverCertificate("IP:127.0.0.1")), "");
    EXPECT_TRUE(connect("127.0.0.1", authority.serverCertificate("DNS:localhost"))
                    .starts_with("TLS certificate not trusted"));
    EXPECT_TRUE(connect("localhost", authority.serverCertificate("DNS:elsewhere"))
                    .starts_with("TLS certificate not trusted"));
    const auto certificate = authority.serverCertificate("DNS:localhost");
    const test::Authority another;
    EXPECT_TRUE(connect("localhost", certificate).starts_with("TLS certificate not trusted"));
    EXPECT_FALSE(client.connect("tls://127.0.0.1", web.port(), 50));
    EXPECT_EQ(client.error, "TLS handshake timed out");
}

TEST_F(Tls, RefusesBundlesThatDoNotFit) {
    const std::string chain = authority.pemOf(authority.root), key = authority.keyPem();
    const auto faultOf = [](const std::string& pem, const std::string& keyPem) {
        return test::faultOf([&] { TlsContext::serverPem(pem, keyPem); });
    };
    EXPECT_EQ(faultOf(chain + chain, key), "none");
    EXPECT_EQ(faultOf(chain + std::string(chain).erase(40, 8), key), "invalid TLS certificate chain");
    EXPECT_EQ(faultOf(chain, test::Authority().keyPem()), "invalid TLS certificate/private key bundle");
    EXPECT_EQ(faultOf(chain, std::string(1048577, 'x')), "TLS certificate bundle too large");
}

// Writes block half way and are repeated from a buffer that has grown and been cut meanwhile.
TEST_F(Tls, ASlowReaderGetsEveryByte) {
    ASSERT_EQ(connect("127.0.0.1", authority.serverCertificate("IP:127.0.0.1")), "");
    const auto payloadOf = [](std::size_t i) {
        return Bytes(1 + i * 7919 % 100000, static_cast<std::uint8_t>(i));
    };
    std::size_t sent = 0, received = 0;
    for (Frame frame; received < 400;) {
        if (sent < 400) server.send(Msg::TickBundle, payloadOf(sent++));
        ASSERT_TRUE(server.flushWrite() && client.recv(sent < 400 ? 3000 : Conn::mostPerCall));
        while (client.poll(frame)) ASSERT_TRUE(frame.payload == payloadOf(received++));
    }
    server.error = "dropped without a goodbye";
    server.closeNow();
    while (!client.peerClosed) ASSERT_TRUE(client.recv());
}

TEST_F(Tls, ARevokedCertificateFailsAndTheListIsFetchedOnce) {
    const auto revoked = authority.serverCertificate("IP:127.0.0.1", url);
    const auto served =
        serveOnce("HTTP/1.0 200 OK\r\n\r\n" + authority.crl(std::time(nullptr) + 1800, revoked.get()));
    EXPECT_EQ(connect("127.0.0.1", revoked), "TLS certificate revoked");
    const auto good = authority.serverCertificate("IP:127.0.0.1", url);
    EXPECT_EQ(checkRevocation(good.get(), authority.root.get(), 1).status, RevocationStatus::Good);
}

TEST_F(Tls, AnUnknownStatusIsAcceptedAndRemembered) {
    const auto certificate = authority.serverCertificate("IP:127.0.0.1", url);
    const auto served = serveOnce("HTTP/1.0 404 No\r\n\r\n");
    EXPECT_EQ(connect("127.0.0.1", certificate), "");
    EXPECT_EQ(checkRevocation(certificate.get(), authority.root.get(), 1).text,
              url + ": CRL server did not return HTTP 200");
}

TEST_F(Tls, OnlyACurrentListOfTheIssuerThatCoversTheCertificateCounts) {
    const auto certificate = authority.serverCertificate("IP:127.0.0.1", url);
    const std::time_t now = std::time(nullptr);
    const std::pair<std::string, std::string> cases[] = {
        {authority.crl(now - 299), ""},
        {authority.crl(now - 301), "CRL is not current"},
        {authority.crl(now + 3600 + 301), "CRL is not current"},
        {authority.crl(now) + "x", "malformed CRL"},
        {test::Authority().crl(now), "CRL signature invalid"},
        {authority.crl(now, nullptr, "fullname:URI:" + url), ""},
        {authority.crl(now, nullptr, "fullname:URI:http://other/"), "CRL distribution point mismatch"},
        {authority.crl(now, nullptr, "onlyCA:TRUE"), "CRL scope excludes this certificate"},
        {authority.crl(now, nullptr, "DER:01"), "malformed CRL scope"},
    };
    for (const auto& [list, text] : cases)
        EXPECT_EQ(crlStatus(list, certificate.get(), authority.root.get(), url, now).text, text);
}

TEST_F(Tls, TheFetchRefusesWhatItCannotBeSureOf) {
    const std::pair<std::string, std::string> cases[] = {
        {"HTTP/1.1 200 OK\r\nContent-Length: 3\r\n\r\nabc", ""},
        {"HTTP/1.1 200 OK\r\nContent-Length: 4\r\n\r\nabc", "truncated CRL"},
        {"HTTP/1.1 200 OK\r\nTransfer-ENCODING: x\r\n\r\nabc", "unsupported CRL HTTP framing"},
        {"HTTP/1.1 200 OK\r\n\r\n", "invalid CRL size"},
    };
    for (const auto& [response, fault] : cases) {
        const auto served = serveOnce(response);
        std::string list, error;
        EXPECT_EQ(fetchCrl(url, patienceMs, list, error), fault.empty());
        EXPECT_EQ(error, fault);
    }
    for (const char* address :
         {"https://a/", "http://a", "http://a:0/", "http://a:65536/", "http://u@a/", "http://a/\r\nX"}) {
        std::string list, error;
        fetchCrl(address, patienceMs, list, error);
        EXPECT_EQ(error, "unsupported CRL URL") << address;
    }
}

}  // namespace
}  // namespace vh::net
