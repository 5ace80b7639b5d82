#include "net/wire/bundle.h"

#include <gtest/gtest.h>
#include <limits>

namespace vh::net {
namespace {

Bytes encoded(const std::vector<Command>& commands, const std::vector<Event>& events) {
    Writer writer;
    putBundle(writer, 77, commands, events);
    return writer.payload;
}

bool decodes(ByteView bytes, bool strict) {
    Reader reader(bytes);
    std::uint32_t tick = 0;
    Bundle bundle;
    return getBundle(reader, tick, bundle, strict);
}

Command train(std::int32_t count) {
    Command command;
    command.type = Cmd::Train;
    command.param = count;
    return command;
}

TEST(Bundles, ComeBackInOrder) {
    const std::vector<Event> events = {{EventKind::Left, 2}, {EventKind::AiTookOver, 9}};
    const Bytes bytes = encoded({train(3), train(1)}, events);
    Reader reader(bytes);
    std::uint32_t tick = 0;
    Bundle bundle;
    ASSERT_TRUE(getBundle(reader, tick, bundle, true));
    EXPECT_EQ(tick, 77U);
    ASSERT_EQ(bundle.commands.size(), 2U);
    EXPECT_EQ(bundle.commands[0].param, 3);
    EXPECT_EQ(bundle.events, events);
    EXPECT_EQ(encoded({}, {}).size(), 12U);
}

TEST(Bundles, NoCutPassesForAWhole) {
    Bytes bytes = encoded({train(1)}, {{EventKind::Left, 2}});
    for (std::size_t size = 0; size < bytes.size(); ++size)
        EXPECT_FALSE(decodes(ByteView(bytes).first(size), false)) << size;
    bytes.push_back(0);
    EXPECT_TRUE(decodes(bytes, false));
    EXPECT_FALSE(decodes(bytes, true));
}

TEST(Bundles, ALyingCountAllocatesNothing) {
    Bytes bytes = encoded({}, {});
    setU32(bytes, 4, 0xFFFFFFFF);
    EXPECT_FALSE(decodes(bytes, false));
    bytes = encoded({}, {});
    setU32(bytes, 8, 0xFFFFFFFF);
    EXPECT_FALSE(decodes(bytes, false));
}

// The live game passes these on, and the World ignores them; a stored bundle that holds one is damaged.
TEST(Bundles, StoredOnesMustBeWhatAServerSends) {
    const auto with = [](auto change) {
        Command command;
        change(command);
        return encoded({command}, {});
    };
    const std::pair<const char*, Bytes> cases[] = {
        {"command type 40", with([](Command& c) { c.type = Cmd{40}; })},
        {"seat 10", with([](Command& c) { c.player = 10; })},
        {"infinite point", with([](Command& c) { c.z = std::numeric_limits<float>::infinity(); })},
        {"eleven units at once", encoded({train(11)}, {})},
        {"minus one unit", encoded({train(-1)}, {})},
        {"selection without members", with([](Command& c) { c.type = Cmd::Selection; })},
        {"event kind 3", encoded({}, {{EventKind{3}, 0}})},
        {"event of seat 10", encoded({}, {{EventKind::Left, 10}})},
    };
    for (const auto& [fault, bytes] : cases) {
        EXPECT_TRUE(decodes(bytes, false)) << fault;
        EXPECT_FALSE(decodes(bytes, true)) << fault;
    }
    EXPECT_TRUE(decodes(encoded({train(10), train(0)}, {}), true));
}

}  // namespace
}  // namespace vh::net
