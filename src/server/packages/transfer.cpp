#include "server/packages/transfer.h"

#include <algorithm>

namespace vh::srv {

void Transfer::abandon() {
    const bool wasOffered = offered;
    *this = Transfer();
    offered = wasOffered;
}

UploadDeadline deadlineOf(const Transfer& transfer) {
    if (!transfer.isUploading()) return {};
    constexpr Millis allowance = 15s, slowestPace = 600s;
    const auto received = static_cast<std::int64_t>(transfer.upload.data.size());
    const Millis earned = slowestPace * received / transfer.upload.size;
    const std::initializer_list<UploadDeadline> deadlines = {
        {past(transfer.uploadBegan, 300s), "not finished within the upload deadline"},
        {past(transfer.lastChunk, 30s), "no progress within the upload deadline"},
        {past(transfer.uploadBegan, allowance + earned), received == 0
                                                             ? "no data within the first-chunk deadline"
                                                             : "slower than the upload deadline allows"},
    };
    return std::ranges::min(deadlines, {}, &UploadDeadline::at);
}

}  // namespace vh::srv
