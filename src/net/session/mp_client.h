#pragma once

#include "net/session/game_traffic.h"
#include "net/session/map_transfer.h"
#include "net/session/session_voice.h"
#include "net/session/sign_in.h"
#include "net/wire/replay_header.h"

namespace vh::net {

// How a player whose line has dropped gets the seat back.
struct Resume {
    enum Step : std::uint8_t { NotTried, SigningIn, Asked };

    std::uint64_t token = 0;      // the seat's secret; 0 for a watcher
    bool gameLost = false;        // The session closed while we played, and the seat is not back yet.
    bool closedByServer = false;  // The server has sent us away, so there is no point in trying.
    Step step = NotTried;
    bool resumed = false;  // The seat is back. The match may clear it.
    std::uint32_t fromTick = 0, serverTick = 0;

    // The server waits this long from `waitingSinceMs`, or, if it has not said so, from its last frame.
    std::uint64_t windowMs = 30000;
    std::optional<std::uint64_t> waitingSinceMs;
};

// The client's session with one server, from Hello to the end of a game. Each part keeps what it knows in
// public members and offers the requests that are its own; here stands only what concerns several of them.
//
// One thread uses it. It reads no clock: times are the caller's milliseconds, and whatever is asked between
// two polls happens at the time of the first.
class MpClient {
  public:
    using State = SessionState;

    SessionFolders folders;
    ServerLine line;
    SignIn signIn{line};
    SessionRoom lobby{line};
    ModTransfer mods{line, lobby, folders};
    MapTransfer map{line, lobby, folders, mods};
    GameTraffic game{line, lobby};
    SessionVoice voice{line, lobby};
    Resume resume;

    MpClient() = default;
    MpClient(const MpClient&) = delete;
    MpClient& operator=(const MpClient&) = delete;

    State state() const { return line.state; }
    const std::string& error() const { return line.error; }
    const RoomView& room() const { return lobby.room; }
    std::uint8_t gameSpeed() const { return lobby.room.options.speed; }

    // Calls a server on another thread, for up to 5 seconds a step.
    static std::future<Conn> call(const std::string& host, std::uint16_t port);
    // Begins a new session on what the call has brought. False when that is no connection.
    bool begin(Conn dialled, const std::string& host, std::uint16_t port, const std::string& name,
               std::uint64_t nowMs);
    // Does both, and blocks meanwhile.
    bool connect(const std::string& host, std::uint16_t port, const std::string& name, std::uint64_t nowMs);
    // Does all that is due; the application calls it once a frame. False when the session is not open.
    bool poll(std::uint64_t nowMs);
    void disconnect(std::string_view reason);

    // Builds the map's package first; if that fails, nothing is sent and the room's `createText` says why.
    void createGame(const NewRoom& wanted);
    // Returns to the lobby from a room or a game.
    void leaveGame();
    // Tells the server at once, for an application that is about to discard the session. Without it the
    // others would wait for our return, also those who are still loading.
    void leaveRunningGame();
    // Leaves the match to the others and stays as a watcher. Only the host of a LAN server may do so, whose
    // guests would lose the match with him.
    void watchOn();

    bool canReconnect() const;
    // What is left of the time for which the server keeps our seat.
    std::uint64_t reconnectWindowMs(std::uint64_t nowMs) const;
    // Calls the server again on another thread.
    std::future<Conn> redial() const;
    // True when the new connection stands. The polls that follow sign in and ask for the seat.
    bool reconnect(Conn dialled, std::uint64_t nowMs);

    // Acts on one frame from the server.
    void onFrame(const Frame& frame);

  private:
    enum class Input : std::uint8_t { Handled, Interrupted };

    Input receive();
    void connectionLost();
    void offerPackages();
    void askForStart();
    void flush();
    void forgetResume();
    void forgetRoom();

    struct Route;
    static const Route routes[];  // for each message that a server sends
    void onWelcome(Reader& reader);
    void onBye(Reader& reader);
    void onJoinResult(Reader& reader);
    void onRoomState(Reader& reader);
    void onRoomRefused(Reader& reader);
    void onGameStarting(const Frame& frame);
    void onMapFrame(const Frame& frame);
    void onModFrame(const Frame& frame);
    void releaseStashedStart();
    void onWaiting(Reader& reader);
    void onResumeGrant(Reader& reader);
};

// The header for the replay of the game that the session has started.
ReplayHeader clientReplayHeader(const MpClient& session, std::uint64_t dataHash);

}  // namespace vh::net
