/*
 * Pins the datagram that announces a game on the local network, byte for byte, and checks which
 * datagrams the decoder turns down.
 */
#include "net/wire/lan_announce.h"

#include <gtest/gtest.h>

namespace vh::net {
namespace {

const LanAnnounce sample{422, 0x1122334455667788, 7677, "Room", "Ann", "Map", 2, 4, false, true, true};

TEST(LanAnnounce, IsTheDatagramThatOthersListenFor) {
    const Bytes datagram = encodeAnnounce(sample);
    // Numbers go low byte first, so port 7677, 0x1DFD, is fd 1d. Each text follows its length in
    // two bytes.
    EXPECT_EQ(datagram,
              (Bytes{0x56, 0x48, 0x4b, 0x4c, 0x41, 0x4e, 0x31, 0x00, 0xa6, 0x01, 0x00, 0x00, 0x88, 0x77, 0x66,
                     0x55, 0x44, 0x33, 0x22, 0x11, 0xfd, 0x1d, 0x04, 0x00, 0x52, 0x6f, 0x6f, 0x6d, 0x03, 0x00,
                     0x41, 0x6e, 0x6e, 0x03, 0x00, 0x4d, 0x61, 0x70, 0x02, 0x04, 0x00, 0x01, 0x01}));
    EXPECT_EQ(decodeAnnounce(datagram), sample);
    // Each shorter beginning is refused, from the empty one up to 42 of the 43 bytes.
    for (std::size_t size = 0; size < datagram.size(); ++size)
        EXPECT_FALSE(decodeAnnounce(ByteView(datagram).first(size))) << size;
}

TEST(LanAnnounce, OtherDatagramsAreNone) {
    Bytes otherMagic = encodeAnnounce(sample);
    otherMagic[7] = 1;
    EXPECT_FALSE(decodeAnnounce(otherMagic));
    LanAnnounce portless = sample;
    // Port 0 encodes without trouble; the decoder is what refuses it.
    portless.port = 0;
    EXPECT_FALSE(decodeAnnounce(encodeAnnounce(portless)));
}

TEST(LanAnnounce, LongNamesAreCut) {
    LanAnnounce announce = sample;
    // 100 letters exceed both limits, which differ: 64 for the name and 96 for the map.
    announce.name.assign(100, 'n');
    announce.map.assign(100, 'm');
    const auto read = decodeAnnounce(encodeAnnounce(announce));
    ASSERT_TRUE(read);
    EXPECT_EQ(read->name.size(), 64U);
    EXPECT_EQ(read->map.size(), 96U);
}

}  // namespace
}  // namespace vh::net
