#include "server/certificates/challenge.h"

#include "net/link/channel.h"
#include "platform/poll_set.h"
#include "tests/server/certificates/aids.h"

namespace vh::srv::acme {
namespace {

using namespace test;
using testing::EndsWith;
using testing::StartsWith;

const Proof proof = {"abcdefghijklmnopqrstuv", "the.proof"};
const std::string path = "/.well-known/acme-challenge/" + proof.token;

std::string readToEnd(const platform::Socket& caller) {
    std::string text;
    await([&] {
        std::array<std::uint8_t, 512> block;
        const platform::Transfer got = caller.receive(block);
        text.append(block.begin(), block.begin() + got.bytes);
        return got.status == platform::Transfer::Ended || got.status == platform::Transfer::Failed;
    });
    return text;
}

TEST(Challenge, GivesTheProofForOneRequestAlone) {
    const std::pair<std::string, const char*> cases[] = {
        {"GET " + path + " HTTP/1.1", "Content-Length: 9\r\n\r\nthe.proof"},
        {"GET " + path + " HTTP/1.0", "the.proof"},
        {"GET " + path + "?x HTTP/1.1", "Not found\n"},
        {"GET " + path + " HTTP/1.11", "Not found\n"},
        {"HEAD " + path + " HTTP/1.1", "Not found\n"},
        {"GET / HTTP/1.1\r\nGET " + path + " HTTP/1.1", "Not found\n"},
    };
    for (const auto& [line, ending] : cases) {
        Exchange exchange;
        EXPECT_TRUE(exchange.hear(line + "\r\nHost: x\r\n\r", proof));
        EXPECT_EQ(exchange.answer(), "");
        EXPECT_TRUE(exchange.hear("\n", proof));
        EXPECT_THAT(exchange.answer(), EndsWith(ending)) << line;
    }
    EXPECT_FALSE(Exchange().hear(std::string(Exchange::largestRequest + 1, 'x'), proof));
}

TEST(Challenge, SilentCallersHoldTheirPlacesOnlyForAWhile) {
    const std::uint16_t port = platform::portForProgram();
    const auto open = [&](Proof served) {
        return Challenge(port, platform::Reach::ThisMachine, std::move(served));
    };
    const auto ask = [&] {
        const platform::Socket caller = net::Channel::dial("127.0.0.1", port, 1min);
        caller.send(viewOf("GET " + path + " HTTP/1.1\r\n\r\n"));
        return readToEnd(caller);
    };
    EXPECT_EQ(faultOf([&] { open({proof.token + "/..", ""}); }), "ACME: invalid challenge token");
    const Challenge responder = open(proof);
    EXPECT_THAT(faultOf([&] { open(proof); }), StartsWith("ACME: cannot listen for HTTP-01 on port"));

    std::vector<platform::Socket> silent;
    while (silent.size() < 4) silent.push_back(net::Channel::dial("127.0.0.1", port, 1min));
    EXPECT_EQ(ask(), "");
    for (const platform::Socket& caller : silent) EXPECT_EQ(readToEnd(caller), "");
    EXPECT_THAT(ask(), StartsWith("HTTP/1.1 200 OK\r\n"));
}

}  // namespace
}  // namespace vh::srv::acme
