#include "net/session/session_room.h"

#include "base/report.h"
#include "data/generator/map_id.h"

namespace vh::net {

namespace {

constexpr std::size_t keptChatLines = 1000;
constexpr std::size_t longestRoomName = 32;
constexpr std::uint8_t nameGiven = 1, passwordGiven = 2;

std::string plainName(std::string_view name) {
    std::string plain;
    for (const char c : name)
        if (c >= ' ' && c <= '~' && plain.size() < longestRoomName) plain += c;
    return plain;
}

}  // namespace

bool needsMapPackage(std::string_view map, std::string_view mission) {
    return mission.empty() && !mapgen::isGeneratedMapId(map);
}

bool SessionRoom::roomEditable() const {
    return line.state == SessionState::InRoom && isHost() && room.mission.empty() &&
           room.options.benchmark == 0 && !startWanted && !startSent && stashedStart.empty();
}

void SessionRoom::sendByte(Msg type, int value) {
    line.send(type, std::array{static_cast<std::uint8_t>(value)});
}

void SessionRoom::ask(Msg type, const Writer& request) {
    joinPending = true;
    joinText.clear();
    line.send(type, request.payload);
    line.awaitAnswer();
}

void SessionRoom::askForRoom(const NewRoom& wanted) {
    Writer request;
    request.str(plainName(wanted.name));
    request.str(wanted.password);
    request.str(wanted.map);
    request.str(wanted.mission);
    put(request, wanted.options);
    request.u8(wanted.seats);
    request.u8(wanted.watch);
    request.u8(wanted.unlisted);
    ask(Msg::CreateGame, request);
}

void SessionRoom::askToEnter(Msg type, std::uint32_t gameId, std::string_view password) {
    if (joinPending) return;
    watchPending = type == Msg::Spectate;
    Writer request;
    request.u32(gameId);
    request.str(password);
    ask(type, request);
}

void SessionRoom::joinGame(std::uint32_t gameId, std::string_view password) {
    askToEnter(Msg::JoinGame, gameId, password);
}

void SessionRoom::spectate(std::uint32_t gameId, std::string_view password) {
    askToEnter(Msg::Spectate, gameId, password);
}

void SessionRoom::setSlot(int seat, const SlotInfo& wanted) {
    Writer request;
    request.raw(std::array{static_cast<std::uint8_t>(seat), static_cast<std::uint8_t>(wanted.kind),
                           wanted.side, wanted.colour, wanted.team, wanted.ready,
                           static_cast<std::uint8_t>(wanted.aiLevel)});
    // The server takes a ready mark only for the room that the player has seen.
    request.u32(room.revision);
    line.send(Msg::SetSlot, request.payload);
}

void SessionRoom::setGameOptions(const GameOptions& options) {
    Writer request;
    put(request, options);
    line.send(Msg::SetGameOptions, request.payload);
}

void SessionRoom::setRoomInfo(std::optional<std::string_view> name,
                              std::optional<std::string_view> password) {
    if ((!name && !password) || line.state != SessionState::InRoom || !isHost()) return;
    refusalText.clear();
    Writer request;
    request.u8(static_cast<std::uint8_t>((name ? nameGiven : 0) | (password ? passwordGiven : 0)));
    request.str(name.value_or(""));
    request.str(password.value_or(""));
    line.send(Msg::SetRoomInfo, request.payload);
}

void SessionRoom::chat(std::string_view text, std::uint16_t to, bool toWatchers) {
    Writer request;
    request.str(text);
    request.u16(to);
    request.u8(toWatchers);
    line.send(Msg::Chat, request.payload);
}

void SessionRoom::startGame() {
    startWanted = true;
    startRefusal.clear();
}

void SessionRoom::addChat(ChatLine chatLine) {
    if (chatLines.size() >= keptChatLines) chatLines.pop_front();
    chatLines.push_back(std::move(chatLine));
}

void SessionRoom::warn(const std::string& text) {
    addChat({"SYSTEM", text, true});
    logLine("%s", text.c_str());
}

void SessionRoom::forgetStart() {
    startWanted = startSent = false;
    startRefusal.clear();
    stashedStart.clear();
}

void SessionRoom::forgetRoom() {
    room = {};
    joinPending = watchPending = spectator = false;
    line.answered();
    forgetStart();
}

void SessionRoom::onGameList(Reader& reader) {
    gameList.clear();
    for (std::uint32_t left = reader.u32(); left > 0; --left) {
        GameInfo game{reader.u32(),     reader.str(),     reader.str(), reader.u8(),     reader.u8(),
                      reader.u8() != 0, reader.u8() != 0, reader.u32(), reader.u8() != 0};
        if (!reader.ok) break;
        gameList.push_back(std::move(game));
    }
}

void SessionRoom::onChat(Reader& reader) {
    // A server relays names of 32 characters and texts of 512. Lines of any length would hold up the screen.
    constexpr std::size_t longestSender = 64, longestText = 640;
    ChatLine heard{reader.str(), reader.str()};
    heard.sender.resize(std::min(heard.sender.size(), longestSender));
    heard.text.resize(std::min(heard.text.size(), longestText));
    if (reader.ok) addChat(std::move(heard));
}

void SessionRoom::onRefused(std::string text) {
    joinPending = watchPending = false;
    joinText = text.empty() ? "the server refused the request" : std::move(text);
}

// The room's next state follows. Until then the screen shall not show us twice, or nowhere.
void SessionRoom::onSeated(std::uint8_t seat, std::uint32_t revision) {
    if (line.state == SessionState::InRoom && room.mySeat >= 0 && room.mySeat != seat) {
        SlotInfo& left = room.slots[static_cast<std::size_t>(room.mySeat)];
        if (seat != watcherSeat) std::swap(left, room.slots[seat]);
        left.kind = SeatKind::Open;
        left.ready = 0;
        left.name.clear();
    }
    joinText.clear();
    room.revision = revision;
    spectator = seat == watcherSeat;
    room.mySeat = spectator ? -1 : seat;
    line.state = SessionState::InRoom;
}

}  // namespace vh::net
