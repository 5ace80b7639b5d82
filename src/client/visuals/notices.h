#pragma once

#include <span>
#include <string>

namespace vh::client {

struct Control;
struct Frame;
struct Messages;
struct ScenarioMessage;

// Lets `dt` seconds of game time pass for what is shown only for a while, and keeps the count of a
// self-destruction that the player has ordered up to date, until it is over or another notice takes its
// place.
void ageNotices(const Frame& frame, Control& control, Messages& messages, float dt);

void showScenarioMessages(std::span<const ScenarioMessage> due, Messages& messages);

std::string selfDestructNotice(float secondsLeft);

}  // namespace vh::client
