/*
 * Writes models byte by byte and checks what tdo::load makes of them. A piece is 13 words, and the
 * tests patch its fields by offset: counts at 4 and 8, the name at 28, vertices at 36, polygons at
 * 40, then the links to sibling and child. The last two tests turn to damaged and hostile links,
 * where loading has to end with a named fault instead of running on.
 */
#include "data/models/tdo.h"

#include "demo/writers/writers.h"
#include "tests/support/fault.h"

#include <functional>
#include <gtest/gtest.h>

namespace vh {
namespace {

using demo::Writer;

constexpr std::size_t firstChild = 48, nextSibling = 44;

// Appends a bare piece and gives its place. Every other field is patched by the test that needs it.
std::uint32_t addPiece(Writer& file, std::string_view name = {}) {
    const std::uint32_t at = file.at();
    // The first word is the version, which must be 1. The other twelve stay 0, and a name offset
    // of 0 reads as an empty name.
    file.u32(1);
    for (int i = 1; i < 13; ++i) file.u32(0);
    if (!name.empty()) {
        file.patch32(at + 28, file.at());
        file.text(name);
        file.u8(0);
    }
    return at;
}

// A polygon over `indices` whose texture name, when given, is the last thing in the file.
void addPolygon(Writer& file, std::uint32_t piece, std::vector<int> indices, std::string_view texture) {
    // The count is set to 1 and the place overwritten, so a piece holds one polygon; a second call
    // for it would replace the first.
    file.patch32(piece + 8, 1);
    file.patch32(piece + 40, file.at());
    const std::uint32_t at = file.at();
    for (int i = 0; i < 8; ++i) file.u32(0);
    file.patch32(at, 77);
    file.patch32(at + 4, static_cast<std::uint32_t>(indices.size()));
    file.patch32(at + 12, file.at());
    for (const int index : indices) file.u16(index);
    if (!texture.empty()) file.patch32(at + 16, file.at());
    // No closing zero is written here. A caller that appends more data has to add it, or the name
    // would run on into that data.
    file.text(texture);
}

std::string faultOf(const Bytes& bytes) {
    return test::faultOf([&] { tdo::load(bytes); });
}

TEST(Tdo, ReadsTheTreeWithBothFormsOfItsGeometry) {
    Writer file;
    addPiece(file, "base");
    file.patch32(12, 3);
    file.patch32(16, 65536);
    file.patch32(24, static_cast<std::uint32_t>(-32768));
    // The text of the name begins at 52, not a piece, so following this link would end in a fault.
    file.patch32(nextSibling, 52);  // a sibling of the root is not part of the model
    file.patch32(4, 1);
    file.patch32(36, file.at());
    // Coordinates are fixed point with 65536 as 1.0: -98304 / 65536 = -1.5. The raw numbers are
    // kept beside the floats.
    for (const int value : {65536, -98304, 1}) file.u32(value);

    const std::uint32_t left = addPiece(file, "Left"), middle = addPiece(file),
                        right = addPiece(file, "right");
    file.patch32(firstChild, left);
    file.patch32(left + nextSibling, middle);
    file.patch32(middle + nextSibling, right);
    // The piece has no vertices, yet corner 900 is expected back unchanged: loading does not
    // compare corners with the vertex count.
    addPolygon(file, left, {0, 1, 900}, "Metal");
    file.u8(0);
    addPolygon(file, middle, {5}, "");
    addPolygon(file, right, {}, "metal");  // runs to the end of the file without a zero

    const tdo::Model model = tdo::load(file.bytes);
    EXPECT_EQ(model.root.name, "base");
    EXPECT_EQ(model.root.selectionPrimitive, 3);
    EXPECT_EQ(model.root.rawOffset, (std::array{65536, 0, -32768}));
    EXPECT_EQ(model.root.offset, (std::array{1.0f, 0.0f, -0.5f}));
    EXPECT_EQ(model.root.rawVertices, (std::vector<std::array<std::int32_t, 3>>{{65536, -98304, 1}}));
    EXPECT_EQ(model.root.vertices, (std::vector{1.0f, -1.5f, 1.0f / 65536}));
    ASSERT_EQ(model.root.children.size(), 3u);
    EXPECT_EQ(model.root.children[0].name, "Left");
    EXPECT_EQ(model.root.children[0].primitives.at(0).color, 77);
    EXPECT_EQ(model.root.children[0].primitives[0].indices, (std::vector<std::uint16_t>{0, 1, 900}));
    EXPECT_EQ(model.root.children[1].name, "");
    EXPECT_EQ(model.root.children[2].name, "right");
    // Names that differ only in case count as two, and the polygon without a texture adds none.
    EXPECT_EQ(model.textures(), (std::vector<std::string>{"Metal", "metal"}));
}

TEST(Tdo, NamesTheFaultOfADamagedFile) {
    const auto damaged = [](const std::function<void(Writer&)>& damage) {
        Writer file;
        addPiece(file);
        // The whole file is 52 + 32 + 3 * 2 = 90 bytes. Cut to 51 it breaks inside the piece, cut
        // to 60 inside the polygon, and without its last byte inside the third corner.
        addPolygon(file, 0, {0, 1, 2}, "");
        damage(file);
        return faultOf(file.bytes);
    };
    EXPECT_EQ(damaged([](Writer&) {}), "none");
    EXPECT_EQ(damaged([](Writer& file) { file.bytes.resize(3); }), "3DO read out of range");
    EXPECT_EQ(damaged([](Writer& file) { file.bytes.resize(51); }), "3DO read out of range");
    EXPECT_EQ(damaged([](Writer& file) { file.bytes.resize(60); }), "3DO read out of range");
    EXPECT_EQ(damaged([](Writer& file) { file.bytes.pop_back(); }), "3DO index out of range");
    EXPECT_EQ(damaged([](Writer& file) { file.patch32(0, 2); }), "3DO object version != 1");
    EXPECT_EQ(damaged([](Writer& file) { file.patch32(28, file.at()); }), "3DO string out of range");
    EXPECT_EQ(damaged([](Writer& file) { file.patch32(4, 0xffffffff); }), "3DO read out of range");
}

TEST(Tdo, EndsWhateverTheLinksSay) {
    Writer chain;
    // Pieces without names lie 52 bytes apart, so piece n starts at 52 * n. The root counts as
    // depth 0; depth 64 still loads, and depth 65 is refused.
    for (std::uint32_t depth = 0; depth < 65; ++depth) {
        if (depth > 0) chain.patch32(52 * (depth - 1) + firstChild, chain.at());
        addPiece(chain);
    }
    EXPECT_EQ(faultOf(chain.bytes), "none");
    chain.patch32(52 * 64 + firstChild, chain.at());
    addPiece(chain);
    EXPECT_EQ(faultOf(chain.bytes), "3DO tree too deep");

    Writer ring;
    addPiece(ring);
    const std::uint32_t child = addPiece(ring);
    ring.patch32(firstChild, child);
    // The child is its own next sibling. The depth never grows on this path, so it is the limit on
    // bytes read that ends it.
    ring.patch32(child + nextSibling, child);
    EXPECT_EQ(faultOf(ring.bytes), "3DO reads the same bytes too often");

    // A megabyte whose polygons all use the same quarter of a million corners: gigabytes when unfolded.
    Writer shared;
    addPiece(shared);
    // Unfolded, 16384 * 262144 corners of 2 bytes make 8 GiB. Each polygon by itself lies within
    // the file, so only the sum gives it away.
    constexpr std::uint32_t polygons = 16384, corners = 262144;
    shared.patch32(8, polygons);
    shared.patch32(40, 52);
    for (std::uint32_t i = 0; i < polygons; ++i)
        for (const std::uint32_t word : {0u, corners, 0u, 52 + 32 * polygons, 0u, 0u, 0u, 0u})
            shared.u32(word);
    shared.bytes.resize(shared.bytes.size() + 2 * corners);
    EXPECT_EQ(faultOf(shared.bytes), "3DO reads the same bytes too often");
}

}  // namespace
}  // namespace vh
