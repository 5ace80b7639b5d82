#pragma once

#include "net/wire/serializer.h"

#include <array>
#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

namespace vh::net {

constexpr std::uint8_t seatCount = 10;

// What a player can ask for. Stored replays hold these numbers. Each has its row in command_rows.h.
enum class Cmd : std::uint8_t {
    Move = 0,
    Attack = 1,
    AttackMove = 2,
    Patrol = 3,
    Stop = 4,
    Train = 5,
    Build = 6,
    Load = 7,  // the unit to carry boards the transport `param`
    Unload = 8,
    Guard = 9,
    Reserved10 = 10,
    Repeat = 11,
    SelfDestruct = 12,
    Dequeue = 13,
    Assist = 14,
    Disco = 15,
    Reclaim = 16,  // `param`: a feature, or a unit as minus its id
    Stance = 17,
    Cloak = 18,
    Activate = 19,
    Repair = 20,
    Headbang = 21,
    Squad = 22,
    ReclaimArea = 23,
    Give = 24,
    ResourceSharing = 25,
    ReservedArea26 = 26,
    Selection = 27,  // one order for many units
    ApplyPowerCode = 28,
    Resurrect = 29,
    Suppress = 30,
    AiGroup = 31,
    BenchmarkStage = 32,
    DGun = 33,
    ReclaimUnit = 34,
    LandAtAirBase = 35,
    StandingOrder = 36,
    AirRepairNow = 37,
    AutoRepair = 38,
    Capture = 39,
    End,  // stays last: the first number that means nothing
};

// How an order stands to those that a unit already has: `flags` of most commands.
constexpr std::uint8_t queueReplace = 0;
constexpr std::uint8_t queueAppend = 1;
constexpr std::uint8_t queueFront = 2;
constexpr std::uint8_t queueModeMask = 3;
constexpr std::uint8_t queueRemove = 4;  // take out a matching order instead; only beside append or front

struct SelectionOrder;

// The single unit of player input: what a person clicked, an AI chose or a replay recorded.
struct Command {
    Cmd type = Cmd::Move;     // as received: may be a number that no one has defined
    std::uint8_t player = 0;  // seat
    std::int32_t unit = 0;    // the unit that acts
    std::int32_t param = 0;   // target unit, count or setting, by type
    float x = 0, z = 0;       // map units
    std::uint8_t flags = 0;
    std::array<char, 17> typeName = {};                // of a unit type; the last one stays zero
    float x2 = 0, z2 = 0;                              // travels only with the two area commands
    std::shared_ptr<const SelectionOrder> order = {};  // only with Selection

    std::string_view typeText() const { return typeName.data(); }
    void setTypeName(std::string_view name);  // at most 16 bytes of it
};

enum class OrderShape : std::uint8_t {
    Exact = 0,      // every member gets the same point
    Formation = 1,  // a move that spreads its members around the point
    Spread = 2,     // the same for moves, attack moves and patrols
};

// One click for up to thousands of units: the command that each member receives, said once.
struct SelectionOrder {
    std::uint32_t number = 0;  // counted by the player's own program, from 1
    Command templateCommand;
    OrderShape shape = OrderShape::Exact;
    std::vector<std::int32_t> members;  // unit ids, ascending
    std::uint32_t recordBytes = 0;      // of the command that carries it; 0 = not yet known
};

constexpr std::size_t smallestCommandBytes = 35, emptyOrderBytes = 46;  // as they travel
constexpr std::uint32_t maxOrderNumber = 0x7ffffffe;
constexpr std::size_t maxOrderMembers = 16384;
constexpr std::size_t maxOrderBytes = 98304;

bool orderVerb(Cmd type);  // may a selection order carry it?
bool validOrderTemplate(const Command& command, OrderShape shape);
bool validOrder(const SelectionOrder& order);
std::size_t orderRecordBytes(const SelectionOrder& order);

// A list of ascending ids as their differences. It may travel in pieces: `prev` is carried from one to the
// next and starts at -1. A reader discards `out` after a failure.
void putMembers(Writer& writer, const std::int32_t* ids, std::size_t count, std::int32_t& prev);
bool getMembers(Reader& reader, std::uint32_t count, std::int32_t& prev, std::vector<std::int32_t>& out);

inline void put(Writer& writer, const Command& command) { writer.cmd(command); }
inline void get(Reader& reader, Command& command) { command = reader.cmd(); }

// Lets a receiver confirm a list that it put together from pieces.
std::uint64_t orderDigest(const std::vector<std::int32_t>& ids);

}  // namespace vh::net
