#include "client/bodies/arena_planner.h"

#include <algorithm>

namespace vh::render {
namespace {

constexpr std::size_t leastCapacity = 65536, mostCapacity = (64 << 20) / sizeof(SDL_Vertex), granule = 16384;
constexpr std::size_t leastMigration = 32768, mostArrivals = 131072, oversizeFactor = 4;
constexpr client::FrameTime oversizeTime{300, 5000};
constexpr std::uint64_t coolDownFrames = 120;

std::size_t eighthOf(std::size_t total) { return (total + 7) / 8; }
std::size_t migrationBudget(std::size_t total) {
    return std::clamp(eighthOf(total), leastMigration, mostArrivals);
}
std::uint8_t otherThan(std::uint8_t slot) { return slot ^ 1; }

}  // namespace

const VertexArenaPlanner::Plan& VertexArenaPlanner::plan(std::span<const client::BodySource> bodies,
                                                         std::span<Command> commands, std::size_t budget,
                                                         client::FrameTime now) {
    sources = bodies;
    current.copies.clear();
    current.retireOther = false;
    current.uploadStart = 0;
    const Totals totals = survey(commands, now.frames);

    if (totals.all == 0) current.result = Result::NothingToPlace;
    else if (now.frames < retryFrame) current.result = Result::CoolingDown;
    else if (2 * totals.unchanged < totals.all) current.result = Result::TooMuchChanged;
    else if (!chooseBuffer(commands, totals.all, budget, now)) current.result = Result::NoRoom;
    else place(commands, migrationBudget(totals.all));
    return current;
}

void VertexArenaPlanner::abandon(client::FrameTime now) {
    reset();
    retryFrame = now.frames + coolDownFrames;
}

void VertexArenaPlanner::reset() {
    giveUpBuffers();
    current.slot = 0;
    current.result = Result::NothingToPlace;
}

// Also notes what each body is like, in a frame without the arena too: else none would ever count as
// unchanged.
VertexArenaPlanner::Totals VertexArenaPlanner::survey(std::span<const Command> commands,
                                                      std::uint64_t frame) {
    Totals totals;
    for (const Command& command : commands)
        for (const client::BodyRange& range : command.ranges) {
            const client::BodySource& body = sources[range.source];
            if (body.record >= records.size()) records.resize(body.record + 1);
            Record& record = records[body.record];
            if (record.seenFrame == frame) continue;
            const bool asBefore = record.seenFrame + 1 == frame && record.seenStamp == body.stamp;
            totals.all += body.vertices.size();
            if (asBefore || resides(body, 0) || resides(body, 1)) totals.unchanged += body.vertices.size();
            record.seenFrame = frame;
            record.seenStamp = body.stamp;
        }
    return totals;
}

bool VertexArenaPlanner::chooseBuffer(std::span<const Command> commands, std::size_t total,
                                      std::size_t budget, client::FrameTime now) {
    const Slot& own = slots[current.slot];
    const bool migrating = slots[otherThan(current.slot)].generation != 0;
    std::size_t needed = own.fill + (migrating ? migrationBudget(total) : 0);
    for (const Command& command : commands)
        if (!migrating || missing(command, otherThan(current.slot)) > 0)
            needed += missing(command, current.slot);

    const std::size_t required = total + eighthOf(total);
    if (own.capacity <= std::max(leastCapacity, oversizeFactor * total)) lastWellSized = now;
    current.result = Result::Placed;
    if (own.capacity >= std::max(needed, required) && !now.isAtLeast(oversizeTime, lastWellSized))
        return true;

    const std::size_t wanted = std::max((2 * total + granule - 1) / granule * granule, leastCapacity);
    const std::size_t capacity = std::min({wanted, mostCapacity, budget});
    if (capacity < required) return false;
    // A buffer that fills up while bodies are still moving in is replaced, and the move is given up.
    if (migrating) slots[otherThan(current.slot)] = {};
    else if (own.generation != 0) current.slot = otherThan(current.slot);
    slots[current.slot] = {++lastGeneration, capacity, 0};
    current.result = Result::PlacedInNewBuffer;
    return true;
}

void VertexArenaPlanner::place(std::span<Command> commands, std::size_t migration) {
    Slot& target = slots[current.slot];
    const std::uint8_t old = otherThan(current.slot);
    current.capacity = target.capacity;
    current.uploadStart = target.fill;
    current.retireOther = true;
    std::size_t arrivals = mostArrivals;
    for (Command& command : commands) {
        command.slot = current.slot;
        const bool isInOld = missing(command, old) == 0;
        std::size_t& left = isInOld ? migration : arrivals;
        std::size_t entering = 0;
        for (const client::BodyRange& range : command.ranges)
            if (!hasEntered(sources[range.source])) entering += range.count;
        if (entering <= left) {
            left -= entering;
            for (const client::BodyRange& range : command.ranges)
                if (!resides(sources[range.source], current.slot)) copy(range.source);
            continue;
        }
        for (const client::BodyRange& range : command.ranges) {
            if (left == 0) break;
            if (hasEntered(sources[range.source])) continue;
            copy(range.source);
            left -= std::min(left, sources[range.source].vertices.size());
        }
        command.slot = isInOld ? old : nowhere;
        if (isInOld) current.retireOther = false;
    }
    if (current.retireOther) slots[old] = {};
    if (target.fill <= target.capacity) return;
    giveUpBuffers();
    current.result = Result::NoRoom;
}

void VertexArenaPlanner::copy(std::uint32_t source) {
    const client::BodySource& body = sources[source];
    Slot& target = slots[current.slot];
    records[body.record].places[current.slot] = {body.stamp, target.generation,
                                                 static_cast<std::uint32_t>(target.fill)};
    current.copies.push_back(source);
    target.fill += body.vertices.size();
}

// Whether the current buffer has it, perhaps as it was some frames ago.
bool VertexArenaPlanner::hasEntered(const client::BodySource& body) const {
    return records[body.record].places[current.slot].generation == slots[current.slot].generation;
}

bool VertexArenaPlanner::resides(const client::BodySource& body, std::uint8_t slot) const {
    const Record::Place& place = records[body.record].places[slot];
    return place.generation != 0 && place.generation == slots[slot].generation && place.stamp == body.stamp;
}

// Only whole bodies are copied, but a body's ranges add up to it, so summing ranges counts none twice.
std::size_t VertexArenaPlanner::missing(const Command& command, std::uint8_t slot) const {
    std::size_t vertices = 0;
    for (const client::BodyRange& range : command.ranges)
        if (!resides(sources[range.source], slot)) vertices += range.count;
    return vertices;
}

}  // namespace vh::render
