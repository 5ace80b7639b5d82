#pragma once

#include <cstdint>
#include <deque>
#include <string>
#include <vector>

namespace vh::client {

struct GameChat {
    static constexpr float secondsShown = 12;  // While nobody writes.

    std::string sender;  // Empty for most lines of the system.
    std::string text;
    float age = 0;  // Seconds.
    bool system = false;
};

// How the match runs, for the statistics panel and the benchmark.
struct NetStatus {
    float measuredSpeed = 0;  // Smoothed, as a multiple of normal speed.
    float smoothedFps = 0;
    std::uint64_t statsClockStartMs = 0;  // When the first tick was shown; 0 before.
    std::int64_t benchServerPid = 0;      // Of the local server; 0 without one.
    // The core complexes to which the game and its server are pinned, as shown; empty when they are not.
    std::string ccdGameShown, ccdServerShown;
    unsigned ccdServerThreads = 0;  // Of a server that is pinned so; it takes none of the client's.
};

// What the view has to say to the player. Anybody on the main thread posts; the HUD and the panels show it.
struct Messages {
    static constexpr std::size_t chatLinesKept = 16;

    std::string notice;  // One at a time, in the middle of the view.
    float noticeSeconds = 0;
    std::string failureText;  // Not empty: the match cannot go on.

    std::deque<GameChat> chatLines;  // The newest last.
    bool chatOpen = false;
    std::string chatText;  // What is being typed.

    // A power code comes back from the server as a line of chat. What the system says of it waits until then.
    std::string pendingCodeText;
    std::uint64_t pendingCodeSince = 0;
    std::vector<std::string> heldSystemLines;

    NetStatus status;

    void postNotice(std::string text, float seconds);
    void addChat(GameChat line);
    // What a unit has to say. It is not written again while it can still be read: a warning that comes every
    // second would push out what players write.
    void remark(std::string text);
    void hear(GameChat line);  // A line from the server, which may be the echo of a pending code.
    // Once a frame. Lines grow older by the time that the game has run; an echo is not waited for for ever.
    void ageChat(float seconds, std::uint64_t nowMs);
    void systemChat(std::string text);  // At once, or after the echo of a pending code.
    void flushSystemChat();             // The echo has come, or is given up.
};

// Warns a player whose program runs the server of others.
std::string leavingCloses(int players);

}  // namespace vh::client
