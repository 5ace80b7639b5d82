#include "net/session/session_room.h"

#include "base/report.h"
#include "data/generator/map_id.h"

namespace vh::net {

namespace {

constexpr std::size_t keptChatLines = 1000;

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

void SessionRoom::ask(Msg type, ByteView request) {
    joinPending = true;
    joinText.clear();
    line.send(type, request);
    line.awaitAnswer();
}

void SessionRoom::askForRoom(NewRoom wanted) {
    wanted.name = plainName(wanted.name);
    ask(Msg::CreateGame, written(wanted));
}

void SessionRoom::askToEnter(Msg type, std::uint32_t gameId, std::string_view password) {
    if (joinPending) return;
    watchPending = type == Msg::Spectate;
    ask(type, written(EntryRequest{gameId, std::string(password)}));
}

void SessionRoom::joinGame(std::uint32_t gameId, std::string_view password) {
    askToEnter(Msg::JoinGame, gameId, password);
}

void SessionRoom::spectate(std::uint32_t gameId, std::string_view password) {
    askToEnter(Msg::Spectate, gameId, password);
}

void SessionRoom::setSlot(int seat, const SlotInfo& wanted) {
    line.send(Msg::SetSlot,
              written(SeatRequest{static_cast<std::uint8_t>(seat), wanted.kind, wanted.side, wanted.colour,
                                  wanted.team, wanted.ready, wanted.aiLevel, room.revision}));
}

void SessionRoom::setGameOptions(const GameOptions& options) {
    line.send(Msg::SetGameOptions, written(options));
}

void SessionRoom::setRoomInfo(std::optional<std::string_view> name,
                              std::optional<std::string_view> password) {
    if ((!name && !password) || line.state != SessionState::InRoom || !isHost()) return;
    refusalText.clear();
    InfoRequest request{0, std::string(name.value_or("")), std::string(password.value_or(""))};
    if (name) request.what |= InfoRequest::Name;
    if (password) request.what |= InfoRequest::Password;
    line.send(Msg::SetRoomInfo, written(request));
}

void SessionRoom::chat(std::string_view text, std::uint16_t to, bool toWatchers) {
    line.send(Msg::Chat, written(ChatRequest{std::string(text), to, toWatchers}));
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

void SessionRoom::onGameList(Reader& reader) { get(reader, gameList); }

void SessionRoom::onChat(Reader& reader) {
    // A server relays names of 32 characters and texts of 512. Lines of any length would hold up the screen.
    constexpr std::size_t longestSender = 64, longestText = 640;
    ChatMessage heard = read<ChatMessage>(reader);
    heard.sender.resize(std::min(heard.sender.size(), longestSender));
    heard.text.resize(std::min(heard.text.size(), longestText));
    if (reader.ok) addChat({std::move(heard.sender), std::move(heard.text)});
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
