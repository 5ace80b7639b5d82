#include "client/view/messages.h"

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
