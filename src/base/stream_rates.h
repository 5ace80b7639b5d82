#pragma once

#include <algorithm>
#include <array>

namespace vh::video {

// The most that the streaming service recommends, in kbit/s, for pictures up to `lines` on their shorter
// side. It lies here because the settings accept these rates and the encoder keeps to them.
struct RecommendedRates {
    int lines;
    int hevc30, h264At30, hevc60, h264At60;
};

constexpr std::array<RecommendedRates, 6> recommendedRates{{{360, 3000, 4000, 3000, 4000},
                                                            {480, 3000, 4000, 3000, 4000},
                                                            {720, 6000, 8000, 6000, 8000},
                                                            {1080, 10000, 14000, 12000, 17000},
                                                            {1440, 15000, 21000, 24000, 34000},
                                                            {2160, 30000, 42000, 35000, 50000}}};

constexpr bool isYouTubeRecommendedKbps(int kbps) {
    return std::ranges::any_of(recommendedRates, [kbps](const RecommendedRates& row) {
        return kbps == row.hevc30 || kbps == row.h264At30 || kbps == row.hevc60 || kbps == row.h264At60;
    });
}

}  // namespace vh::video
