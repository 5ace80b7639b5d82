#include "client/view/viewer.h"

#include <algorithm>
#include <utility>

namespace vh::client {

namespace {

constexpr int fastestGameSpeed = 110;  // Above it the server ticks as fast as it can.
constexpr float fastestAnimation = 8;  // Of a replay.

}  // namespace

void Seats::noteDances(const Frame& frame, std::uint64_t nowMs) {
    for (int seat = 0; seat < seatCount; ++seat) {
        const FramePlayer& player = frame.player(seat);
        const std::uint64_t word = player.danceWord == 0 ? 0 : player.danceWord * 2 + player.danceKind;
        if (std::exchange(danceWords[seat], word) != word) danceStartMs[seat] = word == 0 ? 0 : nowMs;
    }
}

int Seats::colorIndex(int player) const {
    if (player == sim::specialPlayer) return seatCount - 1;
    return isSeat(player) && isSeat(playerColorIndex[player]) ? playerColorIndex[player] : 0;
}

SDL_Color Seats::playerColor(int player) const { return colorPalette[colorIndex(player)]; }

std::string Seats::nameOf(int player) const {
    if (isSeat(player) && !playerNames[player].empty()) return playerNames[player];
    return "PLAYER " + std::to_string(player + 1);
}

const char* Seats::fateOf(int player, const Frame& frame) const {
    if (frame.player(player).defeated) return " (OUT)";
    return isSeat(player) && leftAtTick[player] < frame.tick ? " (LEFT)" : "";
}

bool Viewer::voiceVolumeSlider(int seat) const {
    return isSeat(seat) && seat != localPlayer && (diplomacy.humanSeats >> seat & 1);
}

float Viewer::animSpeed() const {
    if (sessionSpeed) return static_cast<float>(std::clamp<int>(*sessionSpeed, 1, fastestGameSpeed)) / 10;
    return replaying ? std::min(speedMult(), fastestAnimation) : speedMult();
}

float Viewer::speedMult() const {
    if (replaying) return replaySpeeds[std::clamp<int>(replaySpeedLevel, 0, replaySpeeds.size() - 1)];
    return sessionSpeed ? 1 : static_cast<float>(speedStep + 10) / 10;
}

ViewerFacts Viewer::facts() const {
    return {localPlayer,   viewPlayer,  spectator, replaying,    revealAll,
            benchmarkMode, animSpeed(), fallen,    carriesOthers};
}

}  // namespace vh::client
