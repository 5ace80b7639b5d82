#include "data/art/palette.h"

#include "base/files.h"

#include <cstring>

namespace vh::gaf {
namespace {

constexpr std::uint8_t pcxMark = 0x0A, vgaMark = 0x0C;
constexpr std::size_t headerSize = 128, vgaSize = 769;  // the VGA palette ends the file, behind its mark

[[noreturn]] void fail(std::string_view name, const char* fault) {
    throw std::runtime_error(std::string(name) + fault);
}

bool hasVgaPalette(ByteView bytes) {
    return bytes.size() >= vgaSize && bytes[bytes.size() - vgaSize] == vgaMark;
}

// `stride` bytes a colour, of which the first three count.
Palette opaque(ByteView bytes, std::size_t stride) {
    Palette palette;
    for (std::size_t i = 0; i < palette.colors.size(); ++i)
        palette.colors[i] = {bytes[i * stride], bytes[i * stride + 1], bytes[i * stride + 2], 255};
    return palette;
}

// Run-length codes of one picture. A row that the data does not fill keeps what the row above left there.
class Scanlines {
  public:
    Scanlines(ByteView data, std::size_t bytesPerLine) : codes(data), line(bytesPerLine) {}

    const std::vector<std::uint8_t>& next() {
        for (std::size_t x = 0; x < line.size() && at < codes.size();) {
            std::uint8_t value = codes[at++];
            std::size_t count = 1;
            if (value >= 0xC0) {
                if (at == codes.size()) break;
                count = value & 0x3F;
                value = codes[at++];
            }
            // A run ends with its row, whatever it counts.
            for (; count > 0 && x < line.size(); --count) line[x++] = value;
        }
        return line;
    }

  private:
    ByteView codes;
    std::size_t at = 0;
    std::vector<std::uint8_t> line;
};

}  // namespace

Palette Palette::fromBytes(ByteView bytes, std::string_view name) {
    const bool startsLikePcx = !bytes.empty() && bytes[0] == pcxMark;
    if (startsLikePcx && hasVgaPalette(bytes)) return opaque(bytes.last(vgaSize - 1), 3);
    // The first colour of a raw palette may well have the red of a PCX mark; then only its size tells it from
    // a true-colour picture.
    constexpr std::size_t rawSize = 1024;
    if (startsLikePcx ? bytes.size() == rawSize : bytes.size() >= rawSize) return opaque(bytes, 4);
    fail(name, startsLikePcx ? ": PCX without VGA palette" : ": short palette");
}

Palette Palette::load(const std::filesystem::path& file) { return fromBytes(readFile(file), utf8(file)); }

Image loadPcx(ByteView bytes, std::string_view name) {
    constexpr std::size_t encoding = 2, bits = 3, planes = 65;
    if (bytes.size() < headerSize + vgaSize || bytes[0] != pcxMark || bytes[encoding] != 1 ||
        bytes[bits] != 8)
        fail(name, ": not an 8-bit RLE PCX");

    const int width = u16At(bytes, 8) - u16At(bytes, 4) + 1;
    const int height = u16At(bytes, 10) - u16At(bytes, 6) + 1;
    const int bytesPerLine = u16At(bytes, 66);
    constexpr int maxSide = 8192;
    if (width < 1 || width > maxSide || height < 1 || height > maxSide || bytes[planes] != 1 ||
        bytesPerLine < width)
        fail(name, ": unsupported PCX layout");
    if (!hasVgaPalette(bytes)) fail(name, ": PCX without VGA palette");

    const Palette palette = opaque(bytes.last(vgaSize - 1), 3);
    Scanlines rows(bytes.subspan(headerSize, bytes.size() - headerSize - vgaSize),
                   static_cast<std::size_t>(bytesPerLine));
    const auto rowPixels = static_cast<std::size_t>(width);
    Image image{width, height, Bytes(rowPixels * static_cast<std::size_t>(height) * 4)};
    std::uint8_t* out = image.pixels.data();
    for (int y = 0; y < height; ++y) {
        const std::vector<std::uint8_t>& line = rows.next();
        for (std::size_t x = 0; x < rowPixels; ++x, out += 4) std::memcpy(out, &palette.colors[line[x]], 4);
    }
    return image;
}

}  // namespace vh::gaf
