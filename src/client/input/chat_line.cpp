#include "client/input/chat_line.h"

#include "base/ascii.h"
#include "base/strings.h"
#include "client/orders/order_issuer.h"
#include "client/view/messages.h"
#include "client/view/requests.h"
#include "net/session/mp_client.h"

#include <charconv>
#include <limits>

namespace vh::client {
namespace {

using net::PowerCode;

constexpr std::size_t longestLine = 200;  // bytes

std::string_view takeWord(std::string_view& text) {
    text = withoutBlanks(text);
    const std::string_view word = text.substr(0, text.find_first_of(" \t\r\n"));
    text.remove_prefix(word.size());
    return word;
}

std::int32_t numberIn(std::string_view word) {
    if (word.starts_with('+')) word.remove_prefix(1);
    std::int32_t number = 0;
    const bool tooLarge =
        std::from_chars(word.data(), word.data() + word.size(), number).ec == std::errc::result_out_of_range;
    return tooLarge ? std::numeric_limits<std::int32_t>::max() : number;
}

bool playsCodes(const Controller& c) {
    return c.session && !c.viewer.watches() && !c.viewer.inLobby && c.session->room().mySeat >= 0;
}

void showSightOf(const Controller& c, int seat) {
    if (!isSeat(seat)) return;
    const net::SeatKind kind = c.session->room().slots[static_cast<std::size_t>(seat)].kind;
    if (kind == net::SeatKind::Human || kind == net::SeatKind::Ai)
        c.viewer.viewPlayer = seat == c.viewer.localPlayer ? -1 : seat;
}

void powerCode(const Controller& c, const Moment& m, const PowerCodeInput& input) {
    net::Command command{.type = net::Cmd::ApplyPowerCode, .param = static_cast<std::int32_t>(input.code)};
    switch (input.code) {
        case PowerCode::Radar:
            c.viewer.revealRadar = !c.viewer.revealRadar;
            return;
        case PowerCode::Poster:
            c.requests.poster = true;
            return;
        case PowerCode::View:
            return showSightOf(c, input.number.value_or(0));
        case PowerCode::Resources:
            command.unit = c.viewer.viewPlayer + 1;
            break;
        case PowerCode::Meteors:
            command.flags = !input.number        ? net::StormNow
                            : *input.number != 0 ? net::StormsOn
                                                 : net::StormsOff;
            break;
        case PowerCode::DoubleDamage:
        case PowerCode::HalfDamage:
        case PowerCode::SeeExplored:
        case PowerCode::ExploreMap:
        case PowerCode::SeeAll:
        case PowerCode::TrueLineOfSight:
            break;
    }
    c.orders.issue(m, command);
}

void setOpen(Messages& messages, bool open) {
    messages.chatOpen = open;
    messages.chatText.clear();
    open ? SDL_StartTextInput() : SDL_StopTextInput();
}

void dropLastCharacter(std::string& text) {
    while (!text.empty() && (text.back() & 0xC0) == 0x80) text.pop_back();
    if (!text.empty()) text.pop_back();
}

}  // namespace

bool chatLineInput(const Controller& c, const Moment& m, const SDL_Event& event) {
    Messages& messages = c.messages;
    if (event.type == SDL_TEXTINPUT && messages.chatOpen) {
        if (messages.chatText.size() < longestLine) messages.chatText += event.text.text;
        return true;
    }
    if (event.type != SDL_KEYDOWN) return false;
    const SDL_Keycode key = event.key.keysym.sym;
    const bool enter = (key == SDLK_RETURN || key == SDLK_KP_ENTER) && !event.key.repeat;
    if (!messages.chatOpen) {
        if (enter && c.session && !m.viewer.watches()) setOpen(messages, true);
        return messages.chatOpen;
    }
    if (enter && !messages.chatText.empty()) submitChat(c, m, messages.chatText);
    if (enter || key == SDLK_ESCAPE) setOpen(messages, false);
    if (key == SDLK_BACKSPACE) dropLastCharacter(messages.chatText);
    return true;
}

void submitChat(const Controller& c, const Moment& m, const std::string& text) {
    const std::optional<PowerCodeInput> input = parsePowerCode(text);
    if (!input || !(net::isCheat(input->code) ? powerCodesOn(c) : playsCodes(c)))
        return c.session->lobby.chat(text, m.viewer.diplomacy.chatTargets,
                                     m.viewer.diplomacy.chatToSpectators);

    c.messages.flushSystemChat();
    if (input->code == PowerCode::Poster) {  // The only code to which the system has something to say.
        c.messages.pendingCodeText = text;
        c.messages.pendingCodeSince = m.nowMs;
    }
    powerCode(c, m, *input);
    c.session->lobby.chat(text);
}

std::optional<PowerCodeInput> parsePowerCode(std::string_view line) {
    line = withoutBlanks(line);
    if (!line.starts_with('+')) return std::nullopt;
    line.remove_prefix(1);
    const std::string_view word = takeWord(line), argument = takeWord(line);
    for (const net::PowerCodeRow& row : net::powerCodes)
        if (sameName(word, row.word))
            return PowerCodeInput{row.code,
                                  argument.empty() ? std::nullopt : std::optional(numberIn(argument))};
    return std::nullopt;
}

bool powerCodesOn(const Controller& c) {
    return playsCodes(c) && c.viewer.missionSpec.empty() && c.session->room().options.cheatCodes != 0 &&
           c.session->room().mission.empty();
}

}  // namespace vh::client
