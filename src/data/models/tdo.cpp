/*
 * Turns the bytes of a 3DO model into a tree of objects that owns copies of all it keeps. A Reader
 * starts with the root at offset 0 and goes depth first, following the file's offsets to vertices,
 * primitives, names and children. The whole walk draws on one budget of bytes, and the first fault
 * throws, so a caller gets the complete tree or nothing. Texture names are gathered later, from
 * the finished tree.
 */
#include "data/models/tdo.h"

#include "base/files.h"

#include <set>

namespace vh::tdo {
namespace {

constexpr std::uint64_t pieceSize = 52, vertexSize = 12, primitiveSize = 32, indexSize = 2;
constexpr int maxDepth = 64;

class Reader {
  public:
    // A file of 1000 bytes may have 4 * 1000 + 65536 = 69536 bytes read in all.
    explicit Reader(ByteView file) : bytes(file), visitsLeft(4 * std::uint64_t{file.size()} + 65536) {}

    Object piece(std::uint64_t at, int depth) {
        // The root has depth 0, so 65 levels pass. The limit bounds the recursion and with it the
        // stack.
        if (depth > maxDepth) throw std::runtime_error("3DO tree too deep");
        if (word(at) != 1) throw std::runtime_error("3DO object version != 1");
        visit(at, pieceSize);

        Object object;
        const std::uint32_t vertexCount = u32At(bytes, at + 4);
        const std::uint32_t primitiveCount = u32At(bytes, at + 8);
        object.selectionPrimitive = i32At(bytes, at + 12);
        object.rawOffset = point(at + 16);
        object.offset = scaled(object.rawOffset);
        if (const std::uint32_t name = u32At(bytes, at + 28)) object.name = text(name);

        const std::uint64_t vertices = u32At(bytes, at + 36);
        // This must come before the reserves: it proves that the array lies in the file, so a wild
        // count throws here instead of asking for gigabytes, and `point` can read without checks.
        visit(vertices, vertexSize * vertexCount);
        object.rawVertices.reserve(vertexCount);
        object.vertices.reserve(std::size_t{3} * vertexCount);
        for (std::uint32_t i = 0; i < vertexCount; ++i) {
            const auto& raw = object.rawVertices.emplace_back(point(vertices + vertexSize * i));
            for (const float value : scaled(raw)) object.vertices.push_back(value);
        }

        const std::uint64_t primitives = u32At(bytes, at + 40);
        for (std::uint32_t i = 0; i < primitiveCount; ++i)
            object.primitives.push_back(primitive(primitives + primitiveSize * i));

        // The link to the next child is read here and not by the child, so nothing follows the root's own.
        for (std::uint64_t child = u32At(bytes, at + 48); child != 0;) {
            // A ring of siblings never gets deeper, so it is the budget, which loses at least 52
            // bytes with each piece, that ends it.
            const std::uint32_t next = word(child + 44);
            object.children.push_back(piece(child, depth + 1));
            child = next;
        }
        return object;
    }

  private:
    // Pieces may share arrays and names, and links may lead back: a small file could otherwise grow without
    // end. An honest one reads few bytes twice.
    void visit(std::uint64_t at, std::uint64_t length, const char* fault = "3DO read out of range") {
        // An empty array may have any offset, even one outside the file.
        if (length == 0) return;
        if (!fits(bytes, at, length)) throw std::runtime_error(fault);
        // Comparing before subtracting keeps the unsigned budget from wrapping.
        if (length > visitsLeft) throw std::runtime_error("3DO reads the same bytes too often");
        visitsLeft -= length;
    }

    std::uint32_t word(std::uint64_t at) const {
        if (!fits(bytes, at, 4)) throw std::runtime_error("3DO read out of range");
        return u32At(bytes, at);
    }

    std::string text(std::uint64_t at) {
        if (at >= bytes.size()) throw std::runtime_error("3DO string out of range");
        std::string result = textAt(bytes, at);
        // The length is known only after reading, so the budget is charged late.
        visit(at, result.size());
        return result;
    }

    std::array<std::int32_t, 3> point(std::uint64_t at) const {
        return {i32At(bytes, at), i32At(bytes, at + 4), i32At(bytes, at + 8)};
    }

    // A raw 98304 becomes 1.5.
    static std::array<float, 3> scaled(const std::array<std::int32_t, 3>& raw) {
        constexpr float unit = 1.0f / 65536.0f;
        return {static_cast<float>(raw[0]) * unit, static_cast<float>(raw[1]) * unit,
                static_cast<float>(raw[2]) * unit};
    }

    Primitive primitive(std::uint64_t at) {
        visit(at, primitiveSize);
        Primitive result;
        result.color = i32At(bytes, at);
        const std::uint32_t count = u32At(bytes, at + 4);
        const std::uint64_t indices = u32At(bytes, at + 12);
        visit(indices, indexSize * count, "3DO index out of range");
        result.indices.reserve(count);
        for (std::uint32_t i = 0; i < count; ++i)
            result.indices.push_back(u16At(bytes, indices + indexSize * i));
        if (const std::uint32_t name = u32At(bytes, at + 16)) result.texture = text(name);
        return result;
    }

    ByteView bytes;
    std::uint64_t visitsLeft;
};

void collectTextures(const Object& object, std::set<std::string>& names) {
    for (const Primitive& primitive : object.primitives)
        if (!primitive.texture.empty()) names.insert(primitive.texture);
    for (const Object& child : object.children) collectTextures(child, names);
}

}  // namespace

std::vector<std::string> Model::textures() const {
    std::set<std::string> names;
    collectTextures(root, names);
    return {names.begin(), names.end()};
}

Model load(ByteView bytes) { return {Reader(bytes).piece(0, 0)}; }

Model load(const std::filesystem::path& file) { return load(readFile(file)); }

}  // namespace vh::tdo
