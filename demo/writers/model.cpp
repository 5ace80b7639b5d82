/*
 * Writes a tree of pieces as one block of bytes, depth first: a fixed header, then name, points,
 * face records with their corners and textures, then the children. Offsets count from the start of
 * the output, and each is patched into space reserved earlier, when the place of its target is
 * known.
 */
#include "demo/writers/model.h"

#include "demo/writers/writers.h"

namespace vh::demo {
namespace {

constexpr std::size_t headerSize = 52, faceSize = 32;
constexpr std::size_t nameAt = 28, pointsAt = 36, facesAt = 40, siblingAt = 44, childAt = 48;

// 16.16 fixed point. The half is added away from zero because the cast cuts towards zero.
std::int32_t fixed(double units) {
    return static_cast<std::int32_t>(units < 0 ? units * 65536 - 0.5 : units * 65536 + 0.5);
}

void addPoint(Writer& out, const Point& point) {
    out.u32(fixed(point.x)), out.u32(fixed(point.y)), out.u32(fixed(point.z));
}

std::uint32_t addText(Writer& out, const std::string& text) {
    const std::uint32_t at = out.at();
    out.field(text, text.size() + 1);
    return at;
}

void addPiece(Writer& out, const Piece& piece) {
    const std::uint32_t start = out.at();
    out.u32(1);
    out.u32(piece.points.size());
    out.u32(piece.faces.size());
    out.u32(piece.selection);
    addPoint(out, piece.offset);
    out.field({}, headerSize - nameAt);

    out.patch32(start + nameAt, addText(out, piece.name));
    out.patch32(start + pointsAt, out.at());
    for (const Point& point : piece.points) addPoint(out, point);

    const std::uint32_t faces = out.at();
    out.patch32(start + facesAt, faces);
    // The records are reserved in one run, because corners and texture names of varying length
    // follow behind them.
    out.field({}, faceSize * piece.faces.size());
    std::uint32_t record = faces;
    for (const Face& face : piece.faces) {
        out.patch32(record, face.paint.color);
        out.patch32(record + 4, static_cast<std::uint32_t>(face.corners.size()));
        out.patch32(record + 12, out.at());
        for (const std::uint16_t corner : face.corners) out.u16(corner);
        if (!face.paint.texture.empty()) out.patch32(record + 16, addText(out, face.paint.texture));
        record += faceSize;
    }

    // The parent links to its first child only; each later child is linked from the one before it.
    std::size_t link = start + childAt;
    for (const Piece& child : piece.children) {
        const std::uint32_t at = out.at();
        out.patch32(link, at);
        link = at + siblingAt;
        addPiece(out, child);
    }
}

}  // namespace

Bytes writeModel(const Piece& root) {
    Writer out;
    addPiece(out, root);
    return std::move(out.bytes);
}

}  // namespace vh::demo
