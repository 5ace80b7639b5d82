#pragma once

#include "client/bodies/draw_list.h"
#include "client/bodies/frame_time.h"

#include <array>

namespace vh::render {

// Decides where the bodies of a frame lie in two buffers on the graphics card. A body that has not changed
// stays where it is, and a changed one is appended. When a buffer is full the bodies move to the other.
// Bodies enter a buffer in steps, since the driver's first touch of megabytes would stop the picture; until
// then they are drawn from the old buffer, or from none. All sizes are numbers of vertices.
class VertexArenaPlanner {
  public:
    enum class Result : std::uint8_t {
        NothingToPlace,
        CoolingDown,
        TooMuchChanged,
        NoRoom,
        Placed,
        PlacedInNewBuffer
    };

    static constexpr std::uint8_t nowhere = 2;

    // Ranges of bodies that are drawn with one call, and so from one buffer.
    struct Command {
        std::span<const client::BodyRange> ranges;
        std::uint8_t slot = 0;  // or `nowhere`
    };

    struct Plan {
        Result result = Result::NothingToPlace;
        std::uint8_t slot = 0;     // that takes the copies
        bool retireOther = false;  // nothing is drawn from the other slot any more
        std::size_t capacity = 0;
        std::size_t uploadStart = 0;
        std::vector<std::uint32_t> copies;  // the bodies to upload, in their order in the buffer

        bool placed() const { return result >= Result::Placed; }
    };

    // Sets the slot of every command. `budget` is the most that a new buffer may hold. The plan counts as
    // carried out unless `abandon` follows.
    const Plan& plan(std::span<const client::BodySource> bodies, std::span<Command> commands,
                     std::size_t budget, client::FrameTime now);
    // The buffers are lost, and none is asked for again for 120 frames.
    void abandon(client::FrameTime now);
    void giveUpBuffers() { slots = {}; }
    void reset();

    // Where a body of a placed command begins in that command's slot.
    std::size_t positionOf(const client::BodySource& body, std::uint8_t slot) const {
        return records[body.record].places[slot].first;
    }
    const Plan& lastPlan() const { return current; }

  private:
    struct Slot {
        std::uint32_t generation = 0;  // 0 while it has no buffer
        std::size_t capacity = 0, fill = 0;
    };
    struct Record {
        struct Place {
            std::uint64_t stamp = 0;
            std::uint32_t generation = 0, first = 0;
        };
        std::array<Place, 2> places;
        std::uint64_t seenStamp = 0, seenFrame = 0;
    };
    struct Totals {
        std::size_t all = 0, unchanged = 0;
    };

    Totals survey(std::span<const Command> commands, std::uint64_t frame);
    bool chooseBuffer(std::span<const Command> commands, std::size_t total, std::size_t budget,
                      client::FrameTime now);
    void place(std::span<Command> commands, std::size_t migration);
    void copy(std::uint32_t source);
    bool resides(const client::BodySource& body, std::uint8_t slot) const;
    bool hasEntered(const client::BodySource& body) const;
    std::size_t missing(const Command& command, std::uint8_t slot) const;

    std::span<const client::BodySource> sources;  // only inside `plan`
    std::array<Slot, 2> slots;
    std::vector<Record> records;
    Plan current;
    std::uint32_t lastGeneration = 0;
    std::uint64_t retryFrame = 0;
    client::FrameTime lastWellSized;
};

}  // namespace vh::render
