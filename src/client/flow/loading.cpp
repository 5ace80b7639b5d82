#include "client/flow/loading.h"

#include "net/session/mp_client.h"

#include <algorithm>

namespace vh::client {

std::unique_ptr<LoadScreen> loadScreenFor(net::MpClient& session, Gpu& gpu, const hpi::Vfs& data,
                                          const WallClock& clock, const std::string& mapTitle) {
    const net::RoomView& room = session.room();
    auto screen = std::make_unique<LoadScreen>(gpu, data, clock, room.mission.empty() ? mapTitle : "");
    std::array<std::string, LoadScreen::slotCount> names;
    bool othersHuman = false;
    for (int seat = 0; seat < net::seatCount; ++seat) {
        const net::SlotInfo& slot = session.game.seatsAtStart[seat];
        if (slot.kind == net::SeatKind::Ai) {
            names[seat] = slot.name.empty() ? "COMPUTER" : slot.name;
            screen->setSlotPercent(seat, 100);
        } else if (slot.kind == net::SeatKind::Human) {
            names[seat] = slot.name.empty() ? "PLAYER" : slot.name;
            othersHuman |= seat != room.mySeat;
        }
    }
    // Who comes to watch a running game waits for nobody.
    screen->setPlayers(names, room.mySeat, othersHuman && session.game.ticksAtStart == 0);
    // A lone player's as well: to the server, who says nothing while he loads is gone after half a minute.
    screen->onProgress = [&session](int percent) { session.game.reportLoadProgress(percent); };
    return screen;
}

void showOthersProgress(LoadScreen& screen, net::MpClient& session) {
    // The match waits for whoever has not said that he is ready, whatever his progress.
    constexpr int mostUnready = 99;
    for (int seat = 0; seat < net::seatCount; ++seat) {
        if (session.room().slots[seat].kind == net::SeatKind::Closed) screen.removePlayer(seat);
        screen.setSlotPercent(seat, session.game.seatLoaded[seat]
                                        ? 100
                                        : std::min<int>(session.game.seatProgress[seat], mostUnready));
    }
    screen.onKick = nullptr;
    if (session.lobby.isHost() && session.line.isOpen())
        screen.onKick = [&lobby = session.lobby](int seat) { lobby.kick(seat); };
}

}  // namespace vh::client
