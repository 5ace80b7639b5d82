#include "client/visuals/notices.h"

#include "client/frame/frame.h"
#include "client/frame/tick_events.h"
#include "client/view/control.h"
#include "client/view/messages.h"

#include <algorithm>
#include <cmath>

namespace vh::client {

namespace {

constexpr std::string_view countdown = "SELF-DESTRUCT IN ";
constexpr float leastShownSeconds = 0.5F;

// The longest countdown among them; negative when none counts.
float secondsLeft(const Frame& frame, const SelfDestructWatch& watch) {
    float left = -1;
    for (const std::int32_t id : watch.units)
        if (const UnitR* const unit = frame.unit(id); unit && unit->alive())
            left = std::max(left, unit->selfDestructSeconds);
    return left;
}

void updateSelfDestructNotice(const Frame& frame, SelfDestructWatch& watch, Messages& messages, float dt) {
    if (watch.units.empty()) return;
    const float left = secondsLeft(frame, watch);
    const bool counting = left >= 0, showing = messages.notice.starts_with(countdown);
    if (counting) watch.seen = true;
    else watch.grace -= dt;
    if (counting ? !showing : watch.seen || watch.grace <= 0) return watch.units.clear();

    if (counting) messages.notice = selfDestructNotice(left);
    if (showing) messages.noticeSeconds = std::max(messages.noticeSeconds, leastShownSeconds);
}

// A count that goes on is one message for its reader, and would fill the chat.
bool differInNumbersOnly(std::string a, std::string b) {
    const auto isDigit = [](char c) { return c >= '0' && c <= '9'; };
    std::erase_if(a, isDigit), std::erase_if(b, isDigit);
    return a == b;
}

}  // namespace

std::string selfDestructNotice(float seconds) {
    return std::string(countdown) + std::to_string(std::max(toInt32(std::ceil(seconds)), 1)) + "...";
}

// There is one notice at a time. A message that gives way to the next within a second goes on in the chat.
void showScenarioMessages(std::span<const ScenarioMessage> due, Messages& messages) {
    constexpr float shownSeconds = 8;
    for (const ScenarioMessage& message : due) {
        const float left = messages.noticeSeconds;
        const bool isUnread = left > shownSeconds - 1 && left <= shownSeconds;
        if (isUnread && !differInNumbersOnly(messages.notice, message.text)) messages.remark(messages.notice);
        messages.postNotice(message.text, shownSeconds);
    }
}

void ageNotices(const Frame& frame, Control& control, Messages& messages, float dt) {
    if (messages.noticeSeconds > 0) messages.noticeSeconds -= dt;
    if (control.lineSpacingShown > 0) control.lineSpacingShown -= dt;
    updateSelfDestructNotice(frame, control.selfDestruct, messages, dt);
}

}  // namespace vh::client
