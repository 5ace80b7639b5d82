/*
 * Checks the byte form of commands and of the selection orders that can travel inside them. The
 * encoded helpers turn a command or an order into bytes; the tests then read those bytes back
 * through a Reader, whole, shortened or altered. Damage shows in two places, as a missing order
 * and as the reader's ok turned false. The rules of validOrder are tried on orders in memory,
 * apart from the reading. The last test covers the member list alone, sent in pieces, and the
 * digest of a list.
 */
#include "net/wire/command.h"

#include <gtest/gtest.h>
#include <limits>

namespace vh::net {
namespace {

// Both floats have exact binary forms, so the fields can be compared with == after the round trip.
Command sample(Cmd type) {
    Command command;
    command.type = type;
    command.player = 3;
    command.unit = -7;
    command.param = 1 << 30;
    command.x = 12.5F;
    command.z = -0.25F;
    command.flags = 5;
    command.setTypeName("sixteenletters!!");
    return command;
}

// The number is 1 because validOrder refuses 0.
SelectionOrder sampleOrder(std::vector<std::int32_t> members) {
    SelectionOrder order;
    order.number = 1;
    order.members = std::move(members);
    return order;
}

Bytes encoded(const Command& command) {
    Writer writer;
    writer.cmd(command);
    return writer.payload;
}

// Wraps the order in a Selection command, since an order is written as part of such a command and
// has no record of its own.
Bytes encoded(const SelectionOrder& order) {
    Command command;
    command.type = Cmd::Selection;
    command.order = std::make_shared<SelectionOrder>(order);
    return encoded(command);
}

TEST(Commands, EveryTypeComesBack) {
    for (int type = 0; type < static_cast<int>(Cmd::End); ++type) {
        // A Selection carries an order instead of these plain fields; the SelectionOrders tests
        // cover it.
        if (static_cast<Cmd>(type) == Cmd::Selection) continue;
        Command command = sample(static_cast<Cmd>(type));
        // These two types also carry x2 and z2, two floats of four bytes, which makes 35 + 8 = 43
        // bytes. For the others both stay at their defaults, so the comparison below still holds.
        const bool hasArea = type == 23 || type == 26;
        if (hasArea) command.x2 = 3, command.z2 = 4;
        const Bytes bytes = encoded(command);
        EXPECT_EQ(bytes.size(), hasArea ? 43U : 35U);

        Reader reader(bytes);
        const Command read = reader.cmd();
        EXPECT_TRUE(reader.ok);
        const auto fields = [](const Command& c) {
            return std::tuple(c.type, c.player, c.unit, c.param, c.x, c.z, c.flags, c.typeText(), c.x2, c.z2);
        };
        EXPECT_EQ(fields(read), fields(command)) << type;
        EXPECT_FALSE(read.order);
    }
}

TEST(Commands, ACutRecordFails) {
    const Bytes bytes = encoded(sample(Cmd::Build));
    // One byte short of 35, so the name at the end is incomplete. It comes back empty rather than
    // partly filled, while flags, read before it, keeps its value.
    Reader reader(ByteView(bytes).first(34));
    const Command command = reader.cmd();
    EXPECT_FALSE(reader.ok);
    EXPECT_EQ(command.flags, 5);
    EXPECT_EQ(command.typeText(), "");
}

TEST(SelectionOrders, ComeBackWithTheSizeTheyHad) {
    SelectionOrder order = sampleOrder({0, 1, 200});
    order.templateCommand.x = 40;
    order.shape = OrderShape::Formation;
    const Bytes bytes = encoded(order);
    EXPECT_EQ(orderRecordBytes(order), bytes.size());
    // The tail is the count 3 in four bytes, low byte first, then the differences between
    // neighbours, counted from -1: 0 gives 1, 1 gives 1, and 200 gives 199. That last one needs
    // two bytes of seven bits each: 199 = 71 + 128, so 0x47 with the top bit set is 0xC7, followed
    // by 1.
    EXPECT_EQ(Bytes(bytes.end() - 8, bytes.end()), (Bytes{3, 0, 0, 0, 1, 1, 0xC7, 1}));

    Reader reader(bytes);
    const auto read = reader.cmd().order;
    ASSERT_TRUE(read);
    EXPECT_EQ(read->members, order.members);
    EXPECT_EQ(read->shape, OrderShape::Formation);
    EXPECT_EQ(read->templateCommand.x, 40);
    EXPECT_EQ(read->recordBytes, bytes.size());
    EXPECT_TRUE(validOrder(*read));
}

TEST(SelectionOrders, DamagedOnesAreDropped) {
    const Bytes good = encoded(sampleOrder({5}));
    // Both signs are required: no order is handed out and the reader has failed.
    const auto isDropped = [](const Bytes& bytes) {
        Reader reader(bytes);
        return !reader.cmd().order && !reader.ok;
    };
    EXPECT_FALSE(isDropped(good));
    // The template's 35 bytes run from 6 to 40, one byte follows, and the count fills 42 to 45.
    // The single member 5 is stored at 46 as its difference from -1, which is 6.
    constexpr std::size_t templateType = 6, memberCount = 42, firstMember = 46;

    Bytes nested = good;
    // An order inside an order is refused.
    nested[templateType] = static_cast<std::uint8_t>(Cmd::Selection);
    EXPECT_TRUE(isDropped(nested));
    Bytes repeated = good;
    // Members must rise, so a difference of 0 is refused, even for the first one.
    repeated[firstMember] = 0;
    EXPECT_TRUE(isDropped(repeated));
    for (const std::uint32_t count : {2U, 16385U, 0xFFFFFFFFU}) {
        Bytes lying = good;
        // For 16385 the added bytes of 1 would supply enough rising members, so the count itself
        // is what gets refused. The other two counts promise more members than there are bytes.
        lying.resize(lying.size() + (count == 16385U ? 20000 : 0), 1);
        setU32(lying, memberCount, count);
        EXPECT_TRUE(isDropped(lying)) << count;
    }

    // The fifth byte of a difference holds four bits; ids end at 2^31 - 1.
    const auto withMember = [&](std::initializer_list<std::uint8_t> varint) {
        Bytes bytes(good.begin(), good.begin() + firstMember);
        bytes.insert(bytes.end(), varint);
        return bytes;
    };
    // The first value is 8 << 28 = 2^31, which added to -1 gives the highest id. The second is one
    // more and passes the end. In the third, 0x10 is a fifth bit; dropping it would leave a
    // harmless-looking 1. The last one goes on to a sixth byte.
    EXPECT_FALSE(isDropped(withMember({0x80, 0x80, 0x80, 0x80, 0x08})));
    EXPECT_TRUE(isDropped(withMember({0x81, 0x80, 0x80, 0x80, 0x08})));
    EXPECT_TRUE(isDropped(withMember({0x81, 0x80, 0x80, 0x80, 0x10})));
    EXPECT_TRUE(isDropped(withMember({0x81, 0x80, 0x80, 0x80, 0x80, 0x00})));
}

TEST(SelectionOrders, OnlySoundOnesAreValid) {
    const SelectionOrder good = sampleOrder({0, 5});
    EXPECT_TRUE(validOrder(good));
    // Each entry spoils one thing in a fresh copy of the good order, so a refusal can be traced to
    // that rule.
    const std::pair<const char*, void (*)(SelectionOrder&)> faults[] = {
        {"number 0", [](SelectionOrder& o) { o.number = 0; }},
        {"number too high", [](SelectionOrder& o) { o.number = 0x7fffffff; }},
        {"no members", [](SelectionOrder& o) { o.members.clear(); }},
        {"repeated member",
         [](SelectionOrder& o) {
             o.members = {3, 3};
         }},
        {"negative member",
         [](SelectionOrder& o) {
             o.members = {-1, 3};
         }},
        {"too large", [](SelectionOrder& o) { o.recordBytes = 98305; }},
        {"template with a unit", [](SelectionOrder& o) { o.templateCommand.unit = 1; }},
        {"type that cannot be folded", [](SelectionOrder& o) { o.templateCommand.type = Cmd::Build; }},
        {"type that does not exist", [](SelectionOrder& o) { o.templateCommand.type = Cmd{200}; }},
        {"point off every map", [](SelectionOrder& o) { o.templateCommand.x = 32768; }},
        {"no point",
         [](SelectionOrder& o) { o.templateCommand.z2 = std::numeric_limits<float>::quiet_NaN(); }},
        {"shape 3", [](SelectionOrder& o) { o.shape = OrderShape{3}; }},
        {"formation of an attack move",
         [](SelectionOrder& o) {
             o.shape = OrderShape::Formation;
             o.templateCommand.type = Cmd::AttackMove;
         }},
    };
    for (const auto& [fault, breakIt] : faults) {
        SelectionOrder order = good;
        breakIt(order);
        EXPECT_FALSE(validOrder(order)) << fault;
    }
    // The counterpart of two faults above: an attack move may be spread though not put in
    // formation, and -32768 is still a valid coordinate though 32768 is not.
    SelectionOrder spread = good;
    spread.shape = OrderShape::Spread;
    spread.templateCommand.type = Cmd::AttackMove;
    spread.templateCommand.x = -32768;
    EXPECT_TRUE(validOrder(spread));
}

TEST(SelectionOrders, AListTravelsInPieces) {
    Writer writer;
    // prev carries the last id from one piece to the next, on both sides. The second piece
    // therefore starts with 1000 - 9 = 991, and the reader must not reset prev between pieces.
    std::int32_t prev = -1;
    const std::vector<std::int32_t> ids = {4, 9, 1000, 2147483647};
    putMembers(writer, ids.data(), 2, prev);
    putMembers(writer, ids.data() + 2, 2, prev);

    Reader reader(writer.payload);
    std::vector<std::int32_t> read;
    prev = -1;
    for (int piece = 0; piece < 2; ++piece) EXPECT_TRUE(getMembers(reader, reader.u32(), prev, read));
    EXPECT_EQ(read, ids);
    // The digests are pinned as numbers, so a change in how they are computed shows here even if
    // both ends change alike.
    EXPECT_EQ(orderDigest({}), 0x14650fb0739d0383U);
    EXPECT_EQ(orderDigest({1}), 0x91599a98306c74a2U);
}

}  // namespace
}  // namespace vh::net
