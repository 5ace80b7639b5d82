#pragma once

#include "client/input/controller.h"
#include "net/wire/power_code.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

// The line on which a player of a networked match writes to the others, and the power codes typed into it.
namespace vh::client {

// Enter opens the line, and while it is open it takes all keys. Returns whether it took the event.
bool chatLineInput(const Controller& c, const Moment& m, const SDL_Event& event);

// A line that names an available power code is carried out, and goes to everybody so that all see it.
void submitChat(const Controller& c, const Moment& m, const std::string& text);

struct PowerCodeInput {
    net::PowerCode code{};
    std::optional<std::int32_t> number;  // What follows the word; a word that is no number counts as 0.

    bool operator==(const PowerCodeInput&) const = default;
};

// Reads a line such as "+view 2".
std::optional<PowerCodeInput> parsePowerCode(std::string_view line);

// Whether the player takes part in a match whose room allows power codes.
bool powerCodesOn(const Controller& c);

}  // namespace vh::client
