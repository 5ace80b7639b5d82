#pragma once

#include "net/replays/recording.h"
#include "net/session/session_room.h"
#include "net/wire/game_messages.h"

#include <functional>
#include <map>

namespace vh::net {

// A seat whose player has gone silent, and when an AI takes it over.
struct SeatWait {
    std::uint8_t seat = 0;
    std::uint64_t deadline = 0;
};

// What the server has told us of the running game. A game's start begins it anew; a reconnect keeps it.
struct GameNews {
    std::uint32_t seed = 0;
    std::uint32_t ticksAtStart = 0;  // that had been played when we came
    std::array<SlotInfo, seatCount> seatsAtStart;
    std::array<bool, seatCount> seatLoaded = {};
    std::array<std::uint8_t, seatCount> seatProgress = {};  // of loading, in percent
    bool watchStartPending = false;                         // We came to watch. The match clears it.

    std::map<std::uint32_t, Bundle> bundles;  // by tick, until they are taken
    std::size_t bundleBytes = 0;              // the memory that they take
    std::uint32_t nextTick = 0;               // the first that has not arrived
    float arrivalJitterMs = 0;                // how late bundles have lately been

    bool paused = false;
    std::vector<SeatWait> waits;
    std::vector<DroppedInput> droppedInputs;  // input of ours; the match takes them out
    bool desynced = false;
    std::string desyncText;

    bool gameOver = false;
    std::uint32_t gameOverTick = 0;
    int winningTeam = -1;    // -1 when nobody has won
    int missionOutcome = 0;  // positive for a victory, negative for a defeat
};

// The traffic of a game, both ways. What is sent is only queued for the next poll, unless it says otherwise.
class GameTraffic : public GameNews {
  public:
    // Every tick that has arrived and every check that was sent. It outlasts the room, until the next game
    // starts.
    Recording recording;
    // A server that gets further ahead of us breaks the protocol. A late watcher gets the whole game at once:
    // that is 33 MB after nearly three hours of ten computer players, and twice the server's log at most,
    // which ends a game at 256 MiB.
    std::size_t mostBundleBytes = std::size_t{512} << 20;
    // Called when a game starts while an earlier one is still in `recording`.
    std::function<void()> onNewGame;

    GameTraffic(ServerLine& serverLine, const SessionRoom& sessionRoom)
        : line(serverLine), lobby(sessionRoom) {}

    // Goes out at once, because nobody polls while a match is loading.
    void reportLoadProgress(int percent);
    void reportLoaded(std::uint64_t gameplayHash, std::uint64_t mapDigest);

    void sendCommands(std::span<const Command> commands);
    // The caller numbers its orders and keeps them within the server's limits.
    void sendOrder(const SelectionOrder& order);
    // The position digest is only recorded.
    void sendHash(std::uint32_t tick, std::uint64_t hash, std::uint64_t position);
    // Goes out at once: the server holds the game for a player who is behind.
    void sendProgress(std::uint32_t tick);

    // False, with `out` untouched, when that tick is not held.
    bool takeBundle(std::uint32_t tick, Bundle& out);

    // The rest is for MpClient.
    void begin(std::uint32_t gameSeed, std::uint32_t ticksPlayed);
    void forgetGame() { static_cast<GameNews&>(*this) = {}; }
    void onBundle(ByteView payload);
    void onSeatEvent(Reader& reader);
    void onPause(bool begins);
    void onDesync(Reader& reader);
    void onMissionOutcome(Reader& reader);
    void onInputDropped(Reader& reader);
    void onGameOver(Reader& reader);
    // The game stood still, or we were away: the line is not to blame that the next bundle comes late.
    void excuseGap() { lastBundleMs = 0; }

  private:
    ServerLine& line;
    const SessionRoom& lobby;
    bool isRecording = false;
    std::uint64_t lastBundleMs = 0;

    void noteArrival();
};

}  // namespace vh::net
