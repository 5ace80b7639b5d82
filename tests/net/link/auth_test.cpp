#include "net/link/auth.h"

#include <gtest/gtest.h>
#include <numeric>

namespace vh::auth {
namespace {

using crypto::toHex;

Bytes counting(std::uint8_t first, std::size_t size) {
    Bytes bytes(size);
    std::iota(bytes.begin(), bytes.end(), first);
    return bytes;
}

// Accounts files and other builds depend on these very bytes.
TEST(Auth, GivesTheKnownKeysAndProofs) {
    const Bytes salt = counting(0, 16), clientNonce = counting(0, 32);
    Bytes serverNonce = counting(32, 32);
    const Keys keys = deriveKeys("correct horse", salt, 600000);
    const Credential account = makeCredential(keys, salt, 600000);
    const Bytes message = authMessage("Ann", clientNonce, serverNonce, salt, 600000);
    const crypto::Hash proof = clientProof(keys, message);
    EXPECT_EQ(toHex(account.storedKey), "76af1b8ed29f3ec568533852c4a1a3b8409469f88ff4dac6dc1a99c8c072c29c");
    EXPECT_EQ(toHex(proof), "9faaaf3f795f06ecb76d6e3b04873b346aa4b5dc7fe708000955b5ed932d9ede");
    EXPECT_EQ(toHex(serverSignature(account.serverKey, message)),
              "3bcf0ddd088edcf70117b94b383bd5f24f9b3d3d3c87101ab97bb6dbfcfa547a");
    EXPECT_EQ(toHex(tokenHash(account, "Ann", counting(0, 32))),
              "30b31e28bdb832575012f30f7d38420ba96828f3f42c758d513da884c78c8612");

    EXPECT_TRUE(verifyClientProof(account, message, proof));
    EXPECT_FALSE(verifyClientProof(account, message, ByteView(proof).first(31)));
    serverNonce[7] ^= 1;
    EXPECT_FALSE(
        verifyClientProof(account, authMessage("Ann", clientNonce, serverNonce, salt, 600000), proof));
}

TEST(Auth, JudgesNamesAndPasswords) {
    for (const char* name : {"ab", "_ann", "a nn", "an\xC3\xA9", "aaaaaaaaaaaaaaaaaaaaa"})
        EXPECT_FALSE(validUsername(name)) << name;
    EXPECT_TRUE(validUsername("Ann_1.x-y"));
    EXPECT_FALSE(validPassword("1234567"));
    EXPECT_FALSE(validPassword("1234\t5678"));
    EXPECT_FALSE(validPassword(std::string(129, 'x')));
    EXPECT_TRUE(validPassword("caf\xC3\xA9 au"));
}

TEST(Crypto, BadHexLeavesTheOutputAlone) {
    std::array<std::uint8_t, 3> out = {};
    EXPECT_TRUE(crypto::fromHex("00AB10", out));
    for (const char* text : {"ffffg0", "fffff", "fffffff"}) EXPECT_FALSE(crypto::fromHex(text, out));
    EXPECT_EQ(toHex(out), "00ab10");
}

}  // namespace
}  // namespace vh::auth
