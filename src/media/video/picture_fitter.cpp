#include "media/video/picture_fitter.h"

#include <algorithm>

namespace vh::video {
namespace {

// Two by two pixels share their colour in a video.
int evenBelow(int length) { return length & ~1; }

void blacken(const RgbaTarget& area) {
    for (int y = 0; y < area.height; ++y) std::fill_n(area.at(0, y), 4 * area.width, 0);
}

}  // namespace

void PictureFitter::fit(CapturedPicture& captured, AVFrame& into) {
    if (into.format == AV_PIX_FMT_RGBA) {
        compose(captured, {into.data[0], into.width, into.height, into.linesize[0]});
    } else if (captured.width == into.width && captured.height == into.height) {
        stamper.stamp({captured.rgba.data(), captured.width, captured.height}, captured.cursor);
        convert(captured.rgba, into);
    } else {
        // The bars are converted too: FFmpeg writes whole vectors, which would spill from a part into them.
        composed.resize(std::size_t{4} * into.width * into.height);
        compose(captured, {composed.data(), into.width, into.height});
        convert(composed, into);
    }
}

void PictureFitter::compose(const CapturedPicture& captured, const RgbaTarget& whole) {
    int width = whole.width, height = evenBelow(captured.height * whole.width / captured.width);
    if (height > whole.height) {
        height = whole.height;
        width = evenBelow(captured.width * whole.height / captured.height);
    }
    width = std::max(width, 2), height = std::max(height, 2);
    if (width != whole.width || height != whole.height) blacken(whole);
    const RgbaTarget fitted = whole.part(evenBelow((whole.width - width) / 2),
                                         evenBelow((whole.height - height) / 2), width, height);
    scaler.scale({captured.rgba.data(), captured.width, captured.height}, fitted);
    stamper.stamp(fitted, captured.cursor);
}

void PictureFitter::convert(Bytes& rgba, AVFrame& into) {
    if (!fitConverter(converter, into.width, into.height, AV_PIX_FMT_RGBA, into.format))
        throw FfmpegError{AVERROR(ENOMEM)};
    setColours(converter.get(), sws_getCoefficients(SWS_CS_ITU709), AVCOL_RANGE_JPEG, AVCOL_RANGE_MPEG);
    rgba.reserve(rgba.size() + AV_INPUT_BUFFER_PADDING_SIZE);  // FFmpeg reads whole vectors too.
    const std::uint8_t* const planes[4] = {rgba.data()};
    const int strides[4] = {4 * into.width};
    check(sws_scale(converter.get(), planes, strides, 0, into.height, into.data, into.linesize));
}

}  // namespace vh::video
