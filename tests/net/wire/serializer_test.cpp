/*
 * Checks the Writer and Reader underneath the messages: order and layout of values, behaviour
 * after a failure, and the limit on the length of blocks.
 */
#include "net/wire/serializer.h"

#include <gtest/gtest.h>

namespace vh::net {
namespace {

TEST(Serializer, ValuesComeBackInOrder) {
    Writer writer;
    writer.u8(0xFE);
    writer.u16(0x1234);
    writer.u32(0xDEADBEEF);
    writer.u64(0x0123456789ABCDEF);
    writer.f32(-1.5F);
    writer.str("");
    writer.str("Ann");
    writer.bytes(Bytes{1, 2});
    EXPECT_EQ(u16At(writer.payload, 1), 0x1234);  // low byte first, no gap

    Reader reader(writer.payload);
    EXPECT_EQ(reader.u8(), 0xFE);
    EXPECT_EQ(reader.u16(), 0x1234);
    EXPECT_EQ(reader.u32(), 0xDEADBEEF);
    EXPECT_EQ(reader.u64(), 0x0123456789ABCDEF);
    EXPECT_EQ(reader.f32(), -1.5F);
    EXPECT_EQ(reader.str(), "");
    EXPECT_EQ(reader.str(), "Ann");
    EXPECT_EQ(reader.bytes(2), (Bytes{1, 2}));
    EXPECT_TRUE(reader.ok);
    EXPECT_EQ(reader.left(), 0U);
}

TEST(Serializer, AFailureIsRememberedAndReadsNothing) {
    const Bytes three = {7, 8, 9};
    Reader reader(three);
    // The failed read gives 0 and takes none of the three bytes, so the next one still finds the
    // 7. A later success does not set ok again.
    EXPECT_EQ(reader.u32(), 0U);
    EXPECT_FALSE(reader.ok);
    EXPECT_EQ(reader.u8(), 7);  // what still fits is read
    EXPECT_FALSE(reader.ok);
}

TEST(Serializer, BlocksEndAt4096Bytes) {
    Writer writer;
    // The writer cuts a text that is too long instead of failing, so its output stays readable.
    writer.str(std::string(5000, 'a'));
    EXPECT_EQ(Reader(writer.payload).str(), std::string(4096, 'a'));

    // The bytes promised are really there; the length of 4097 alone is refused.
    Bytes tooLong(2 + 4097);
    setU16(tooLong, 0, 4097);
    Reader refused(tooLong);
    EXPECT_EQ(refused.str(), "");
    EXPECT_FALSE(refused.ok);

    const Bytes cut = {5, 0, 1, 2};  // claims five bytes
    Reader shortened(cut);
    EXPECT_TRUE(shortened.bytes().empty());
    EXPECT_FALSE(shortened.ok);
    // The length has been consumed, but the two bytes behind it have not.
    EXPECT_EQ(shortened.left(), 2U);

    Reader otherSize(cut);
    // Asking for a size demands that the stored length agree: 5 is not 2.
    otherSize.bytes(2);
    EXPECT_FALSE(otherSize.ok);
}

}  // namespace
}  // namespace vh::net
