#pragma once

#include "client/bodies/arena_planner.h"
#include "client/gl/geometry_submit.h"

namespace vh::client {

// The two GL buffers that keep bodies from frame to frame, so that one that stands still costs no copy.
class VertexArena {
  public:
    using Planner = render::VertexArenaPlanner;

    VertexArena(Gpu& target, const GlApi& api) : gpu(target), gl(api) {}

    // Plans the frame and makes the buffer that the plan asks for. The result is not placed when the frame
    // has to do without the arena.
    const Planner::Plan& plan(std::span<const BodySource> bodies, std::span<Planner::Command> commands,
                              std::uint64_t nowMs);
    // Takes the bodies of the plan's copies, one after the other. After false the frame has no arena.
    bool upload(std::span<const SDL_Vertex> copies);
    void release();

    GLuint buffer(std::uint8_t slot) const { return buffers[slot].object.name(); }
    const Planner& planner() const { return places; }

  private:
    struct Buffer {
        GlObject object;
        BudgetShare share;
    };
    // The driver keeps a deleted buffer until the frames that read it are drawn.
    struct Retired {
        BudgetShare share;
        std::uint64_t untilFrame;
    };

    std::size_t budget();
    void retire(Buffer& buffer);
    void fail();

    Gpu& gpu;
    const GlApi& gl;
    SDL_GLContext context = nullptr;
    Planner places;
    std::array<Buffer, 2> buffers;
    std::vector<Retired> retired;
    FrameTime now;
};

}  // namespace vh::client
