/*
 * Turns a skirmish, a campaign mission or a benchmark into a RoomPlan, then carries that plan out
 * through the session. The plan functions only fill in values, and a place in the plan's seat list
 * is the seat's number in the room. The step that runs once a frame asks for the room while in the
 * lobby, fills the seats and starts as soon as it is host, and from then on only watches for a
 * refusal. Text that it returns is a failure; an empty string means carry on.
 */
#include "client/flow/auto_room.h"

#include "data/archives/sides.h"
#include "net/session/mp_client.h"
#include "net/wire/seat_plan.h"

#include <algorithm>

namespace vh::client {

namespace {

using Controller = SkirmishSetup::Controller;

// Keeps only the low eight bits, so 256 would become 0. That is why hundreds() clamps first.
std::uint8_t byteOf(int value) { return static_cast<std::uint8_t>(value); }

// The room counts resources in hundreds.
std::uint8_t hundreds(int amount) { return byteOf(std::clamp(amount / 100, 1, 255)); }

net::SlotInfo readySeat(net::SeatKind kind, int side, int colour, int team) {
    return {.kind = kind,
            .side = byteOf(side),
            .colour = byteOf(colour),
            .team = byteOf(team),
            .ready = 1,
            .name = {}};
}

RoomPlan singlePlayerRoom(const std::string& map, bool gameMods) {
    RoomPlan plan{{.name = "Single Player", .map = map, .unlisted = true}, {}};
    plan.room.options.gameMods = gameMods;
    return plan;
}

// The player first, then the computers in the order of the table.
std::vector<const SkirmishSetup::Slot*> seatingOrder(const SkirmishSetup& setup) {
    // One pass for each controller puts the player in seat 0 wherever his slot stands in the
    // table. Slots with another controller are left out, and so is what comes after the last seat.
    // The pointers lead into `setup`, which has to outlive them.
    std::vector<const SkirmishSetup::Slot*> order;
    for (const Controller kind : {Controller::Player, Controller::Computer})
        for (const SkirmishSetup::Slot& slot : setup.slots)
            if (slot.controller == kind && order.size() < net::seatCount) order.push_back(&slot);
    return order;
}

}  // namespace

RoomPlan skirmishPlan(const SkirmishSetup& setup, int capacity, bool gameMods) {
    RoomPlan plan = singlePlayerRoom(setup.mapName, gameMods);
    plan.room.seats = byteOf(capacity);
    net::GameOptions& options = plan.room.options;
    options.commanderContinues = !setup.commanderDeath;
    options.startMode = !setup.startLocation;
    options.fog = setup.lineOfSight == 0 ? net::fullVision : byteOf(setup.mapping);

    const auto order = seatingOrder(setup);
    for (const SkirmishSetup::Slot* const slot : order) {
        // A team goes by the seat of its first member, so that it cannot be that of a player without one.
        const auto teamMate = [slot](const SkirmishSetup::Slot* other) {
            return other == slot || (slot->team < SkirmishSetup::noTeam && other->team == slot->team);
        };
        // The first match in seating order gives the number. Teams 2, none, 2, none become 0, 1,
        // 0, 3: the third shares the seat number of the first, and whoever has no team matches
        // only himself.
        const auto team = static_cast<int>(std::ranges::find_if(order, teamMate) - order.begin());
        const bool human = slot->controller == Controller::Player;
        plan.seats.push_back(
            readySeat(human ? net::SeatKind::Human : net::SeatKind::Ai, slot->side, slot->colour, team));
        if (human) {
            // The human slot sets the resources of the whole room; those of the computers are not
            // read. 1050 is sent as 10, 50 as 1 and 30000 as 255.
            options.startMetal = hundreds(slot->metal);
            options.startEnergy = hundreds(slot->energy);
        } else {
            // Clamped before the cast, since a negative difficulty would turn into a huge index.
            plan.seats.back().aiLevel =
                net::levelCycle[static_cast<std::size_t>(std::clamp(setup.difficulty, 0, 9))];
        }
    }
    return plan;
}

RoomPlan missionPlan(const std::string& mission, const std::string& map, int side, bool gameMods) {
    RoomPlan plan = singlePlayerRoom(map, gameMods);
    plan.room.mission = mission;
    plan.seats.push_back(readySeat(net::SeatKind::Human, side, 0, 0));
    return plan;
}

RoomPlan benchmarkPlan(const std::string& arena, int level, std::uint8_t pathfindingMode, int speed) {
    RoomPlan plan{{.name = "Benchmark", .map = arena, .watch = true, .unlisted = true}, {}};
    net::GameOptions& options = plan.room.options;
    // Ten is normal speed, so a `speed` of 5 gives 15, one and a half times normal.
    options.speed = byteOf(10 + speed);
    options.benchmark = byteOf(level);
    options.pathfindingMode = pathfindingMode;
    for (int seat = 0; seat < net::seatCount; ++seat)
        plan.seats.push_back(readySeat(net::SeatKind::Ai, seat % sides::count(), seat, seat));
    return plan;
}

std::string AutoRoom::step(net::MpClient& session) {
    net::SessionRoom& lobby = session.lobby;
    if (session.state() == net::SessionState::Lobby) {
        // Both texts are looked at before the request, so that a failure is reported instead of
        // being followed by another try.
        if (!lobby.createText.empty()) return "create game failed: " + lobby.createText;
        if (!lobby.joinText.empty()) return "create game refused: " + lobby.joinText;
        session.createGame(plan.room);  // Ignored while the request is under way.
    }
    if (session.state() != net::SessionState::InRoom || !lobby.isHost()) return {};
    if (seated) return lobby.startRefusal.empty() ? "" : "start refused: " + lobby.startRefusal;

    for (int seat = 0; seat < std::ssize(plan.seats); ++seat)
        lobby.setSlot(seat, plan.seats[static_cast<std::size_t>(seat)]);
    lobby.startGame();
    // From the next call on the seats are left alone and the start is not asked for again.
    seated = true;
    return {};
}

}  // namespace vh::client
