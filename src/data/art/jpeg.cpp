#include "data/art/jpeg.h"

#include <algorithm>
#include <memory>
#include <turbojpeg.h>

namespace vh::jpeg {
namespace {

struct Destroy {
    void operator()(void* codec) const { tjDestroy(codec); }
};
using Codec = std::unique_ptr<void, Destroy>;

struct Free {
    void operator()(unsigned char* bytes) const { tjFree(bytes); }
};

// A few bytes can claim a picture of 17 GB.
constexpr int maxSide = 8192;

}  // namespace

Image load(ByteView bytes) {
    const Codec codec(tjInitDecompress());
    const auto decoded = [&codec](int result) {
        // A warning comes with a picture, as of a file whose end is missing.
        return codec && (result == 0 || tjGetErrorCode(codec.get()) != TJERR_FATAL);
    };
    // `long` has 32 bits on Windows. A longer file is read as one that was cut off.
    const auto size = static_cast<unsigned long>(bytes.size());
    Image image;
    int subsampling = 0, colors = 0;
    // This call also fails for a valid file whose sampling it has no name for, but gives the size all the
    // same.
    if (codec)
        tjDecompressHeader3(codec.get(), bytes.data(), size, &image.width, &image.height, &subsampling,
                            &colors);
    if (image.width < 1 || image.width > maxSide || image.height < 1 || image.height > maxSide)
        throw std::runtime_error("JPEG decode failed");
    image.rgba.resize(std::size_t{4} * static_cast<std::size_t>(image.width) *
                      static_cast<std::size_t>(image.height));
    if (!decoded(tjDecompress2(codec.get(), bytes.data(), size, image.rgba.data(), image.width, 0,
                               image.height, TJPF_RGBA, TJFLAG_ACCURATEDCT)) ||
        image.rgba.back() !=
            255)  // a fault that follows a warning is called a warning, but leaves rows blank
        throw std::runtime_error("JPEG decode failed");
    return image;
}

Bytes encode(std::int32_t width, std::int32_t height, ByteView rgba, int quality) {
    if (width < 1 || height < 1 ||
        rgba.size() !=
            std::uint64_t{4} * static_cast<std::uint32_t>(width) * static_cast<std::uint32_t>(height))
        throw std::runtime_error("jpeg::encode: buffer size mismatch");
    const Codec codec(tjInitCompress());
    unsigned char* stream = nullptr;
    unsigned long size = 0;
    // Full colour resolution: saved pictures show thin lines of pure colour.
    const bool done =
        codec && tjCompress2(codec.get(), rgba.data(), width, 0, height, TJPF_RGBX, &stream, &size,
                             TJSAMP_444, std::clamp(quality, 1, 100), TJFLAG_ACCURATEDCT) == 0;
    const std::unique_ptr<unsigned char, Free> owned(stream);
    if (!done) throw std::runtime_error("JPEG encode failed");
    return {stream, stream + size};
}

}  // namespace vh::jpeg
