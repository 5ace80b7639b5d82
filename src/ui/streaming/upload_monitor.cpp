/*
 * Compares a stream's running totals about once a second, derives the bitrate and a slow or not
 * slow verdict from the differences, and words the banner. An inactive stream, or totals that run
 * backwards, starts the measuring afresh. Verdicts are formed only while the state begins with
 * "LIVE" and the warm-up is over.
 */
#include "ui/streaming/upload_monitor.h"

namespace vh {

void UploadMonitor::observe(const video::StreamStatus& status, std::uint64_t nowMs) {
    const Sample now{nowMs, status.bytes, status.sendMicros, status.late};
    if (!status.active || now.bytes < last.bytes || now.sendMicros < last.sendMicros) {
        *this = {};
        last = now;
        return;
    }
    const auto elapsedMs = static_cast<std::int64_t>(nowMs - last.atMs);
    // `last` stays as it is on an early return, so frequent calls add up to one interval of at
    // least a second.
    if (elapsedMs < 1000) return;
    // Bytes times 8 over milliseconds gives kilobits a second: 125000 bytes in 1000 ms are 1000.
    kbps = (now.bytes - last.bytes) * 8 / elapsedMs;
    if (!status.state.starts_with("LIVE")) verdict = {};
    else if (verdict.warmup > 0) --verdict.warmup;
    else judge(now);
    last = now;
}

void UploadMonitor::judge(const Sample& now) {
    const auto span = static_cast<std::int64_t>(now.atMs - last.atMs) * 1000;
    const std::int64_t sending = now.sendMicros - last.sendMicros;
    // Frames that are late while hardly any time goes into sending are the encoder's fault.
    const bool slow = 2 * sending >= span || (now.late > last.late && 10 * sending >= span);
    (verdict.slowSeconds <<= 1)[0] = slow;
    // With one or two slow marks neither line applies, and the earlier verdict stands.
    if (verdict.slowSeconds.count() >= 3) verdict.slow = true;
    if (verdict.slowSeconds.none()) verdict.slow = false;
}

std::string bannerText(const video::StreamStatus& status, bool uploadSlow, std::string_view keyName) {
    if (!status.active && !status.state.starts_with("FAILED")) return {};
    std::string text = "STREAM " + status.state;
    const auto add = [&](std::string_view part) {
        if (!part.empty()) text.append(" - ").append(part);
    };
    if (status.active) {
        if (uploadSlow) add(slowUploadWarning);
        if (status.copyState != "LOCAL COPY SAVED" &&
            !(uploadSlow && status.copyState == "SAVING LOCAL COPY"))
            add(status.copyState);
    }
    add(keyName);
    return text;
}

}  // namespace vh
