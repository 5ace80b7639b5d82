/*
 * Decides whether a stream's address falls under the bitrate limit of its service, and looks up
 * the recommended rate for a picture size, frame rate and codec.
 */
#include "media/video/stream_records.h"

#include "base/ascii.h"
#include "base/stream_rates.h"

#include <algorithm>

namespace vh::video {

StreamService StreamService::builtIn() { return {"rtmps://" VH_STREAM_HOST ":443/live2/", VH_STREAM_DOMAIN}; }

bool StreamService::limitsBitrate() const {
    const std::string lower = lowered(address);
    if (!lower.starts_with("rtmp://") && !lower.starts_with("rtmps://")) return false;
    std::string_view host = std::string_view(lower).substr(lower.find("//") + 2);
    host = host.substr(0, host.find_first_of("#/:?"));
    // A host may end in the dot of the DNS root: "Live.Example.:443" is compared as
    // "live.example".
    if (host.ends_with('.')) host.remove_suffix(1);
    return !host.empty() && (sameName(host, domain) || host.ends_with('.' + lowered(domain)));
}

int youtubeRecommendedKbps(int width, int height, int fps, StreamCodec codec) {
    // The search stops before the last row, so larger pictures get that one. The shorter side
    // counts: 1080 by 1920 is looked up as 1080 lines.
    const RecommendedRates& row =
        *std::find_if(recommendedRates.begin(), recommendedRates.end() - 1,
                      [&](const RecommendedRates& rates) { return rates.lines >= std::min(width, height); });
    if (codec == StreamCodec::Hevc) return fps > 30 ? row.hevc60 : row.hevc30;
    return fps > 30 ? row.h264At60 : row.h264At30;
}

}  // namespace vh::video
