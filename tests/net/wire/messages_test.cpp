/*
 * Holds the messages of sign-in, rooms, games, voice and map transfer to recorded bytes. Each
 * sample goes through expectBytes, which writes it, compares the hex text, reads it back and
 * writes it again. The recordings show the shared conventions: numbers go low byte first, and
 * texts and blocks follow a length of two bytes. One further test covers keys of the wrong size,
 * which are refused although their encoding is sound.
 */
#include "net/link/crypto.h"
#include "net/packages/transfer.h"
#include "net/wire/game_messages.h"
#include "net/wire/room_messages.h"
#include "net/wire/sign_in_messages.h"
#include "net/wire/voice_messages.h"

#include <gtest/gtest.h>

namespace vh::net {
namespace {

// Programs of this protocol version that are already out there say and expect these very bytes.
template <class Message>
void expectBytes(const Message& message, const std::string& recorded) {
    // The message read back is compared by its bytes, not its fields, because some fields are left
    // out on purpose: a VoiceFrame without the named flag loses its name. The last check drops one
    // byte, which must make the reading fail.
    const Bytes bytes = written(message);
    EXPECT_EQ(crypto::toHex(bytes), recorded);
    const std::optional<Message> heard = readWhole<Message>(bytes);
    ASSERT_TRUE(heard) << recorded;
    EXPECT_EQ(crypto::toHex(written(*heard)), recorded);
    EXPECT_FALSE(readWhole<Message>(ByteView(bytes).first(bytes.size() - 1))) << recorded;
}

const std::string digest(64, 'd');
// 4000 is the length 64 as two bytes, low byte first.
const std::string digestBytes = "4000" + crypto::toHex(viewOf(digest));

TEST(Messages, OfTheSignInKeepTheirBytes) {
    const Bytes block(32, 7);
    // 2000 is the length 32, the size that the login messages below demand of a key.
    const std::string blockBytes = "2000" + crypto::toHex(block);
    expectBytes(Hello{422, "", 0x8fac0c9c26281c5b, "watcher"},
                "a601000000005b1c28269c0cac8f070077617463686572");
    expectBytes(Welcome{6, "Watcher", 0}, "0600000007005761746368657200");
    expectBytes(Farewell{"closing down"}, "0c00636c6f73696e6720646f776e");
    expectBytes(LoginRequest{"System", block}, "060053797374656d" + blockBytes);
    expectBytes(LoginChallenge{true, Bytes(2, 1), 1000, block}, "0102000101e8030000" + blockBytes);
    expectBytes(LoginProof{block}, blockBytes);
    expectBytes(Registration{secretOf(block), secretOf(Bytes(32, 8))},
                blockBytes + "2000" + crypto::toHex(Bytes(32, 8)));
    expectBytes(TokenLogin{"Ann", secretOf(block)}, "0300416e6e" + blockBytes);
    // Without a secret the message ends after its text, with no zero length in place of the
    // secret. The signed-in result below does carry one, length first.
    expectBytes(LoginResult{LoginStatus::Created, {1}, "ok", {}}, "0101000102006f6b");
    expectBytes(LoginResult{LoginStatus::SignedIn, {}, "", secretOf(block)}, "0000000000" + blockBytes);
}

TEST(Messages, OfALoginWithAnotherSizeOfKeyAreNone) {
    // The length written agrees with the 31 bytes that follow, so only the rule on the key's size
    // can refuse it.
    EXPECT_FALSE(readWhole<LoginProof>(written(LoginProof{Bytes(31)})));
    EXPECT_FALSE(readWhole<TokenLogin>(written(TokenLogin{"Ann", Secret("short")})));
}

TEST(Messages, OfARoomKeepTheirBytes) {
    // After the map's name and an empty text come the 21 bytes of the default GameOptions, from
    // 00000a00 to 0a0a01. The 0a behind them is the ten seats.
    expectBytes(
        NewRoom{.name = "Room", .map = "sevenweirs", .seats = 10},
        "0400526f6f6d00000a00736576656e7765697273000000000a00d0070000000001000000000100000a0a010a0000");
    expectBytes(EntryRequest{4, "key"}, "0400000003006b6579");
    expectBytes(JoinResult{false, 0, "wrong password", 0}, "00000e0077726f6e672070617373776f726400000000");
    expectBytes(JoinResult{true, 1, "", 2}, "0101000002000000");
    // A list begins with its count in four bytes, here 01000000.
    expectBytes(std::vector<GameInfo>{{1, "Host's Game", "plainfield", 1, 10, false, false, 2, true}},
                "01000000010000000b00486f737427732047616d650a00706c61696e6669656c64010a00000200000001");
    expectBytes(SeatRequest{3, SeatKind::Ai, 1, 2, 3, 1, AiLevel::Absurd, 57}, "0302010203010439000000");
    expectBytes(MapChoice{2, "late", 4, true, startsBySeat}, "0200000004006c617465040102");
    // The spaces around the name travel as they are; the length 7 counts them.
    expectBytes(InfoRequest{3, "  Ours ", "key"}, "03070020204f7572732003006b6579");
    expectBytes(RoomRefusal{RoomRequest::MapChange, 2, "no"}, "010200000002006e6f");
    expectBytes(ChatRequest{"hello", 0xFFFE, true}, "050068656c6c6ffeff01");
    expectBytes(ChatMessage{"player4", "hello"}, "0700706c6179657234050068656c6c6f");
}

TEST(Messages, OfAGameKeepTheirBytes) {
    expectBytes(GameStart{1, 42, 777, 3}, "012a000000090300000000000003000000");
    expectBytes(LoadReport{0x8fac0c9c26281c5b, 0xf4792fc70134a024}, "5b1c28269c0cac8f24a03401c72f79f4");
    expectBytes(StateCheck{510, 0x82a11e9f608bfa23}, "fe01000023fa8b609f1ea182");
    expectBytes(ProgressReport{511, 100, 512}, "ff0100006400000000020000");
    expectBytes(OrderEnd{5000, 0x59b8b5f21a6361c0}, "88130000c061631af2b5b859");
    expectBytes(DroppedInput{3, 9}, "0300000009000000");
    expectBytes(ResumeRequest{3, 888, 2}, "03000000780300000000000002000000");
    expectBytes(ResumeGrant{1, 888, 2, 3}, "0178030000000000000200000003000000");
    expectBytes(SeatNews{2, SeatEvent::Loading, 250}, "0203fa000000");
    // Unlike the list of games, this list has a count of one byte. 22000 is 0x55F0 and is sent as
    // f0550000.
    expectBytes(WaitNews{{{1, 22000}}, true, 21000}, "0101f05500000108520000");
    expectBytes(DesyncNews{900, "state differs"}, "840300000d0073746174652064696666657273");
    expectBytes(GameOver{3, noWinner}, "03000000ff");
    expectBytes(VoicePacket{5, 6, voice_flag::toWatchers, {9}}, "0500060008010009");
    // The named flag, 04, puts the name behind the sound data. The next frame has another flag, so
    // its Bob is not written and the bytes end with the data.
    expectBytes(VoiceFrame{8, 1, 1000, voice_flag::named, "Bob", {9}}, "0800000001e803040100090300426f62");
    expectBytes(VoiceFrame{8, 1, 1000, voice_flag::first, "Bob", {9}}, "0800000001e80301010009");
}

TEST(Messages, OfATransferKeepTheirBytes) {
    using namespace maps;
    expectBytes(Offer{3, "Dune", digest, 2465}, "03000000040044756e65" + digestBytes + "a1090000");
    expectBytes(Request{3, digest, 1}, "03000000" + digestBytes + "01000000");
    // Only the head is covered here: three numbers of four bytes, with 65536 as 00000100.
    expectBytes(ChunkHead{3, 1, 65536}, "030000000100000000000100");
    expectBytes(Confirmation{3, digest}, "03000000" + digestBytes);
    expectBytes(Refusal{3, "retry later"}, "030000000b007265747279206c61746572");
}

}  // namespace
}  // namespace vh::net
