#include "client/view/messages.h"

#include <algorithm>
#include <utility>

namespace vh::client {

void Messages::postNotice(std::string text, float seconds) {
    notice = std::move(text);
    noticeSeconds = seconds;
}

void Messages::addChat(GameChat line) {
    chatLines.push_back(std::move(line));
    if (chatLines.size() > chatLinesKept) chatLines.pop_front();
}

void Messages::remark(std::string text) {
    const auto said = std::ranges::find_if(
        chatLines, [&](const GameChat& line) { return line.system && line.text == text; });
    if (said != chatLines.end()) {
        if (said->age < GameChat::secondsShown) return;
        chatLines.erase(said);
    }
    addChat({.sender = {}, .text = std::move(text), .system = true});
}

void Messages::hear(GameChat line) {
    const bool echo = !pendingCodeText.empty() && line.text == pendingCodeText;
    addChat(std::move(line));
    if (echo) flushSystemChat();
}

void Messages::ageChat(float seconds, std::uint64_t nowMs) {
    constexpr std::uint64_t echoPatienceMs = 2000;
    for (GameChat& line : chatLines) line.age += seconds;
    if (!pendingCodeText.empty() && nowMs - pendingCodeSince > echoPatienceMs) flushSystemChat();
}

void Messages::systemChat(std::string text) {
    if (!pendingCodeText.empty()) return heldSystemLines.push_back(std::move(text));
    addChat({.sender = {}, .text = std::move(text), .system = true});
}

void Messages::flushSystemChat() {
    pendingCodeText.clear();
    pendingCodeSince = 0;
    for (std::string& line : std::exchange(heldSystemLines, {})) systemChat(std::move(line));
}

std::string leavingCloses(int players) {
    return "LEAVE WILL CLOSE THE GAME FOR " + std::to_string(players) +
           (players == 1 ? " PLAYER." : " PLAYERS.");
}

}  // namespace vh::client
