#pragma once

#include <cstdint>
#include <string>

namespace vh::client {

// Says when the page that follows a match may take its place: once the result has been seen, and not in the
// middle of a chat line, whose letters would press that page's buttons. But whoever has left his computer
// with a line begun must not keep the server playing.
class ResultPause {
  public:
    // `text` is the chat line as it now is, and `shownMs` how long the result stays when no line is open.
    bool isOver(bool lineOpen, const std::string& text, std::uint64_t shownMs, std::uint64_t nowMs) {
        constexpr std::uint64_t abandonedMs = 60000;
        if (sinceMs == 0 || lineOpen != wasOpen || text != lastText) {
            sinceMs = nowMs;
            wasOpen = lineOpen;
            lastText = text;
        }
        return nowMs - sinceMs >= (lineOpen ? abandonedMs : shownMs);
    }

  private:
    std::uint64_t sinceMs = 0;
    bool wasOpen = false;
    std::string lastText;
};

}  // namespace vh::client
