#include "net/link/server_address.h"

#include <gtest/gtest.h>

namespace vh::net {
namespace {

TEST(ServerAddress, ReadsWhatPlayersType) {
    const std::pair<const char*, ServerAddress> cases[] = {
        {" example.org\r\n", {"example.org", 7677, true, true}},
        {"tcp://10.0.0.2:7000", {"10.0.0.2", 7000, false, false}},
        {"tls://[::1]:65535", {"::1", 65535, true, false}},
        {"::1", {"::1", 7677, true, true}},
    };
    for (const auto& [text, address] : cases) EXPECT_EQ(parseServerAddress(text), address) << text;
    for (const char* text : {"", "  ", "tcp://", "a:", "a:0", "a:65536", "a:7x", "a:+7", "a b", "a/b", ":7",
                             "[::1", "[::1]7", "[]"})
        EXPECT_FALSE(parseServerAddress(text)) << text;
}

}  // namespace
}  // namespace vh::net
