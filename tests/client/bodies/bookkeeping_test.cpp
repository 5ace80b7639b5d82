#include "client/bodies/arena_planner.h"
#include "client/bodies/geometry_pool.h"
#include "client/bodies/shadow_allocator.h"
#include "client/work/retained.h"
#include "tests/support/client/captured_match.h"

#include <gtest/gtest.h>
#include <random>

namespace vh::client {
namespace {

using Allocator = render::ShadowAtlasAllocator;
using Planner = render::VertexArenaPlanner;

TEST(ShadowAllocator, NeverOverlapsAndGetsAllItsRoomBack) {
    Allocator allocator;
    allocator.reset(256, 256);
    allocator.addPage();
    std::mt19937 random(1);
    std::vector<render::RenderHandle> held;
    for (int step = 0; step < 5000; ++step) {
        const int w = 1 + random() % 60, h = 1 + random() % 40;
        const auto handle =
            allocator.allocate(w, h, step % 3 ? Allocator::Rule::BestFit : Allocator::Rule::Sequential);
        if (handle) {
            const SDL_Rect rect = allocator.at(handle).rect;
            ASSERT_TRUE(rect.w == w && rect.h >= h && rect.x >= 0 && rect.x + w <= 256 &&
                        rect.y + rect.h <= 256);
            for (const auto other : held) ASSERT_FALSE(SDL_HasIntersection(&rect, &allocator.at(other).rect));
            held.push_back(handle);
        } else {
            std::swap(held[random() % held.size()], held.back());
            allocator.release(held.back());
            allocator.release(held.back());
            held.pop_back();
        }
    }
    for (const auto handle : held) allocator.release(handle);
    EXPECT_TRUE(allocator.allocate(256, 256, Allocator::Rule::BestFit));
    for (const auto handle : held) EXPECT_FALSE(allocator.handles().valid(handle));
}

// 100 bodies of 1,000 vertices, and buffers that hold the stamp of each vertex that was copied into them.
struct Arena : testing::Test {
    Arena() {
        for (std::uint32_t i = 0; i < 100; ++i) {
            bodies.push_back({vertices, i, ++lastStamp});
            ranges.push_back({i, 0, 1000});
        }
        for (std::size_t i = 0; i < 100; i += 10) commands.push_back({std::span(ranges).subspan(i, 10)});
    }

    Planner::Result frame(std::size_t budget = SIZE_MAX) {
        now = {now.frames + 1, now.ms + 20};
        const Planner::Plan& plan = planner.plan(bodies, commands, budget, now);
        if (!plan.placed()) return plan.result;
        if (plan.retireOther) buffers[plan.slot ^ 1].clear();
        if (plan.result == Planner::Result::PlacedInNewBuffer)
            buffers[plan.slot].assign(plan.capacity / 1000, 0);
        for (std::size_t i = 0; i < plan.copies.size(); ++i)
            buffers[plan.slot].at(plan.uploadStart / 1000 + i) = bodies[plan.copies[i]].stamp;
        for (const Planner::Command& command : commands)
            for (const BodyRange& range : command.ranges) {
                const BodySource& body = bodies[range.source];
                EXPECT_EQ(buffers[command.slot].at(planner.positionOf(body, command.slot) / 1000),
                          body.stamp);
            }
        return plan.result;
    }

    std::vector<SDL_Vertex> vertices{1000};
    std::uint64_t lastStamp = 0;
    std::vector<BodySource> bodies;
    std::vector<BodyRange> ranges;
    std::vector<Planner::Command> commands;
    std::array<std::vector<std::uint64_t>, 2> buffers;
    Planner planner;
    FrameTime now;
};

TEST_F(Arena, EveryBodyIsDrawnFromItsOwnVerticesWhileBuffersFillAndAreReplaced) {
    EXPECT_EQ(frame(), Planner::Result::TooMuchChanged);
    int newBuffers = 0, migrating = 0;
    for (std::size_t step = 0; step < 200; ++step) {
        for (std::size_t i = 0; i < 3; ++i) bodies[(step * 7 + i) % 100].stamp = ++lastStamp;
        ASSERT_GE(frame(), Planner::Result::Placed);
        newBuffers += planner.lastPlan().result == Planner::Result::PlacedInNewBuffer;
        migrating += !planner.lastPlan().retireOther;
    }
    EXPECT_GE(newBuffers, 4);
    EXPECT_LE(newBuffers, 10);
    EXPECT_GT(migrating, 0);
}

TEST_F(Arena, KeepsToItsBudgetAndRestsAfterAFailure) {
    frame();
    EXPECT_EQ(frame(100000), Planner::Result::NoRoom);
    EXPECT_EQ(frame(), Planner::Result::PlacedInNewBuffer);
    EXPECT_EQ(planner.lastPlan().capacity, 212992U);
    planner.abandon(now);
    for (int i = 0; i < 119; ++i) ASSERT_EQ(frame(), Planner::Result::CoolingDown);
    EXPECT_EQ(frame(), Planner::Result::PlacedInNewBuffer);
}

TEST(GeometryPool, KeepsAnUnseenUnitsEntryForAWhileAndThenEmptiesItself) {
    test::CapturedMatch match;
    const auto id = match.add("tarsol", 400, 400);
    match.run(1);
    GeometryPool pool;
    std::uint64_t nowMs = 1000;
    const auto see = [&] {
        pool.beginClaims(match.frame(), nowMs);
        for (int twice = 0; twice < 2; ++twice) pool.claim(match.frame(), match.unit(id));
        pool.endClaims(match.frame());
        EXPECT_EQ(pool.claims().size(), 1U);
        return pool.find(id)->handle;
    };
    const auto lookAway = [&](int frames, std::uint64_t msEach) {
        for (int i = 0; i < frames; ++i) {
            pool.beginClaims(match.frame(), nowMs += msEach);
            pool.endClaims(match.frame());
            EXPECT_EQ(pool.find(id), nullptr);
        }
    };
    const render::RenderHandle first = see();
    lookAway(20, 150);
    EXPECT_EQ(see(), first) << "three seconds, but few frames";
    lookAway(31, 100);
    EXPECT_NE(see(), first);
    lookAway(80, 100);
    EXPECT_EQ(pool.slotCount(), 0U);
}

TEST(DrawList, MergesRunsOfOneTextureButNotAcrossParts) {
    const auto a = reinterpret_cast<SDL_Texture*>(8), b = reinterpret_cast<SDL_Texture*>(16);
    const std::vector<SDL_Vertex> vertices(12);
    const TextureRun mixed[] = {{a, 3}, {nullptr, 3}, {b, 3}, {a, 3}}, plain[] = {{a, 12}};
    DrawList list;
    list.addBody({vertices}, mixed);
    list.addBody({vertices}, plain);
    EXPECT_EQ(list.endPart(), 3U);
    list.addBody({vertices}, plain);
    list.addTriangles(nullptr, vertices);
    EXPECT_EQ(list.endPart(), 5U);
    list.addTriangles(nullptr, vertices);
    list.addTriangles(nullptr, vertices);
    list.addTriangles(a, vertices);
    ASSERT_EQ(list.ops.size(), 7U);
    EXPECT_EQ(list.partEnd(2), 3U);
    EXPECT_EQ(list.partEnd(3), 5U);
    EXPECT_EQ(list.partEnd(5), 7U);
    EXPECT_EQ(list.trianglesOf(list.ops[5]).size(), 24U);
    EXPECT_EQ(list.rangesOf(list.ops[1])[0].first, 6U);
    EXPECT_EQ(list.ops[2].vertexCount, 15U);
}

TEST(RetainedLists, ShrinkAListOnlyAfterItHasBeenSmallForTwoWindows) {
    std::vector<int> list(1'000'000, 3);
    render::RetainedLists retained;
    std::uint64_t frame = 0;
    for (; list.capacity() == 1'000'000 && frame < 1000; ++frame) {
        retained.beginPass(1000 + 50 * frame);
        retained.trim(list);
        list.resize(100'000);
    }
    EXPECT_NEAR(frame, 180, 2);
    EXPECT_EQ(list, std::vector<int>(100'000, 3));
}

TEST(RetainedLists, LeaveAListWhatItsFullestRoundOfAFrameNeeds) {
    render::RefilledList<int> list;
    render::RetainedLists retained;
    for (std::uint64_t frame = 0; frame < 1000; ++frame) {
        for (const std::size_t size : {100'000, 10}) {
            list.clear();
            list.resize(size);
        }
        retained.beginPass(1000 + 50 * frame);
        retained.trim(list);
        ASSERT_GE(list.capacity(), 100'000U) << frame;
    }
}

}  // namespace
}  // namespace vh::client
