#include "client/bodies/vertex_arena.h"

#include "client/bodies/memory_pressure.h"

namespace vh::client {

const VertexArena::Planner::Plan& VertexArena::plan(std::span<const BodySource> bodies,
                                                    std::span<Planner::Command> commands,
                                                    std::uint64_t nowMs) {
    now = {now.frames + 1, nowMs};
    std::erase_if(retired, [&](const Retired& old) { return old.untilFrame <= now.frames; });
    if (std::exchange(context, gl.context) != gl.context || memoryIsShort(gpu.budget)) release();

    const Planner::Plan& plan = places.plan(bodies, commands, budget(), now);
    if (plan.result == Planner::Result::NoRoom) {
        for (Buffer& buffer : buffers) retire(buffer);
        places.giveUpBuffers();
    }
    if (!plan.placed()) return plan;
    if (plan.retireOther) retire(buffers[plan.slot ^ 1]);
    if (plan.result == Planner::Result::PlacedInNewBuffer) {
        Buffer& fresh = buffers[plan.slot];
        retire(fresh);
        const std::size_t bytes = plan.capacity * sizeof(SDL_Vertex);
        fresh.object = makeGlBuffer(gl, bytes, nullptr, GL_DYNAMIC_DRAW);
        if (fresh.object) {
            fresh.share = BudgetShare(gpu.budget, bytes);
        } else {
            gpu.budget.noteFail();
            fail();
        }
    }
    return plan;
}

bool VertexArena::upload(std::span<const SDL_Vertex> copies) {
    const Planner::Plan& plan = places.lastPlan();
    if (copies.empty() || updateGlBuffer(gl, buffers[plan.slot].object, plan.uploadStart * sizeof(SDL_Vertex),
                                         copies.size_bytes(), copies.data()))
        return true;
    fail();
    return false;
}

void VertexArena::release() {
    places.reset();
    for (Buffer& buffer : buffers) retire(buffer);
}

// The arena is a luxury, and leaves the last quarter of the memory to what cannot be done without.
std::size_t VertexArena::budget() {
    if (gpu.budget.underStress()) return 0;
    const std::uint64_t limit = gpu.budget.cap() / 4 * 3, used = gpu.budget.bytes();
    return used < limit ? (limit - used) / sizeof(SDL_Vertex) : 0;
}

void VertexArena::retire(Buffer& buffer) {
    constexpr std::uint64_t framesInFlight = 3;
    if (buffer.object) retired.push_back({std::move(buffer.share), now.frames + framesInFlight});
    buffer.object = {};
}

void VertexArena::fail() {
    release();
    places.abandon(now);
}

}  // namespace vh::client
