#include "ui/gfx/texture_budget.h"

#include "base/report.h"
#include "platform/wall_clock.h"

#include <algorithm>
#include <cinttypes>
#include <cstdio>

namespace vh {
namespace {

constexpr std::uint64_t lowestCap = 384 * TextureBudget::mib;
constexpr std::uint64_t holdOffMs = 3000;
constexpr std::uint64_t longestQuietMs = 480'000;

}  // namespace

bool TextureBudget::configure(std::uint64_t limit) {
    if (limit == configured) return false;
    configured = current = limit;
    recoverAt = 0;
    return true;
}

bool TextureBudget::heldOff() const { return holdUntil != 0 && clock.ms() < holdUntil; }

bool TextureBudget::hasRoom(std::uint64_t need) {
    relax();
    return current >= need && used <= current - need;
}

bool TextureBudget::underStress() {
    relax();
    return heldOff() || recoverAt != 0;
}

void TextureBudget::noteFail() {
    const std::uint64_t now = clock.ms();
    holdUntil = now + holdOffMs;
    const std::uint64_t lower = std::max(lowestCap, used - used / 8);
    if (used <= lowestCap || lower >= current) {
        if (recoverAt != 0) recoverAt = now + quietMs;
        return;
    }
    if (failures++ != 0) quietMs = std::min(2 * quietMs, longestQuietMs);
    current = lower;
    recoverAt = now + quietMs;
    logLine("gpu: VRAM alloc failed -- tightening texture cap to %" PRIu64 " MiB for now", lower / mib);
}

void TextureBudget::relax() {
    if (recoverAt == 0 || clock.ms() < recoverAt) return;
    recoverAt = 0;
    current = configured;
    const std::string cap =
        configured == noLimit ? "lifted (unlimited)" : "back to " + std::to_string(configured / mib) + " MiB";
    logLine("gpu: no VRAM failure for %" PRIu64 "s -- texture cap %s", quietMs / 1000, cap.c_str());
}

}  // namespace vh
