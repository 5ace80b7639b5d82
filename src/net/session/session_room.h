#pragma once

#include "net/session/room_view.h"
#include "net/session/server_line.h"

namespace vh::net {

constexpr std::uint16_t everySeat = 0xFFFF;

// True unless the room plays a mission or a generated map, which every machine has or can make.
bool needsMapPackage(std::string_view map, std::string_view mission);

// The lobby and the room: what the server has told us of them, and the requests that need nothing but a
// message. A request is only queued; the server decides, and its answer shows in these members after a later
// poll. Screens may clear the texts and the chat.
class SessionRoom {
  public:
    std::vector<GameInfo> gameList;
    RoomView room;
    std::uint64_t roomStateCount = 0;  // rises with every state of the room that arrives
    bool spectator = false;

    bool joinPending =
        false;  // A request to create, join or watch is under way, and further ones are ignored.
    bool watchPending = false;  // The same for watching, until the game's start has come.
    std::string createText;     // why a room could not be asked for
    std::string joinText;       // why the server refused it
    std::string refusalText;    // why a change of the room was refused

    bool startWanted = false;  // The start is asked for as soon as everybody has the packages.
    bool startSent = false;
    std::string startRefusal;
    // A game's start that has come before its packages, and the news of that game which came behind it.
    std::vector<Frame> stashedStart;

    std::deque<ChatLine> chatLines;  // the newest 1,000

    explicit SessionRoom(ServerLine& serverLine) : line(serverLine) {}

    bool isHost() const { return room.gameId != 0 && room.hostId == line.clientId; }
    bool hostsOpenRoom() const { return isHost() && !line.isInGame() && line.isOpen(); }
    // True while this client may change the seats, rules and map.
    bool roomEditable() const;

    void listGames() { line.send(Msg::ListGames); }
    void joinGame(std::uint32_t gameId, std::string_view password);
    void spectate(std::uint32_t gameId, std::string_view password);
    void setSlot(int seat, const SlotInfo& wanted);  // The name does not travel.
    void moveSeat(int seat) { sendByte(Msg::MoveSeat, seat); }
    void kick(int seat) { sendByte(Msg::Kick, seat); }
    void setGameOptions(const GameOptions& options);
    void setRoomInfo(std::optional<std::string_view> name, std::optional<std::string_view> password);
    // `to` has a bit for each seat that is to hear it.
    void chat(std::string_view text, std::uint16_t to = everySeat, bool toWatchers = true);
    void startGame();
    void setPause(bool pause) { sendByte(Msg::SetPause, pause); }
    // Adds a line for this client alone.
    void addChat(ChatLine chatLine);

    // The rest is for the other parts of the session.
    void askForRoom(NewRoom wanted);
    // Tells the player in the chat and the operator on the error stream.
    void warn(const std::string& text);
    void forgetStart();
    void forgetRoom();
    void onGameList(Reader& reader);
    void onChat(Reader& reader);
    void onRefused(std::string text);
    void onSeated(std::uint8_t seat, std::uint32_t revision);

  private:
    ServerLine& line;

    void sendByte(Msg type, int value);
    void ask(Msg type, ByteView request);
    void askToEnter(Msg type, std::uint32_t gameId, std::string_view password);
};

}  // namespace vh::net
