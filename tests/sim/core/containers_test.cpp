/*
 * Checks arrays that share storage until one side writes, planes that pack into runs while kept,
 * and members that are cloned or skipped when their record is copied. Sharing is seen from
 * outside, by comparing data() pointers and by sharedBytes(), which is 0 both for a sole owner and
 * for a packed plane. Contents are compared as well, so a change that saves memory but alters
 * values fails here.
 */
#include "sim/core/owned.h"
#include "sim/core/shared_array.h"

#include <gtest/gtest.h>
#include <thread>

namespace vh::sim {
namespace {

std::vector<int> listed(const SharedArray<int, true>& array) { return {array.begin(), array.end()}; }

TEST(SharedArray, CopiesShareUntilOneIsWritten) {
    SharedArray<int> first(1000, 7);
    SharedArray<int> second = first;
    EXPECT_EQ(first.data(), second.data());
    EXPECT_EQ(first.sharedBytes(), 4000u);

    // The write must detach `second` first. `first` is then the only holder left, so its shared
    // bytes fall from 4000 to 0.
    second.edit()[3] = 8;
    EXPECT_EQ(first[3], 7);
    EXPECT_EQ(second[3], 8);
    EXPECT_EQ(first.sharedBytes(), 0u);

    const int* const own = second.data();
    second.edit()[4] = 9;
    EXPECT_EQ(second.data(), own) << "storage of one's own is written in place";
    // The fill value is read from the array being overwritten, yet all 500 places must become 9.
    second.assign(500, second[4]);
    EXPECT_EQ(second.data(), own);
    EXPECT_EQ(std::vector<int>(second.begin(), second.end()), std::vector<int>(500, 9));

    second = first;
    second.resize(1001);
    EXPECT_EQ(first.size(), 1000u);
    EXPECT_EQ(second[999], 7);
    EXPECT_EQ(second[1000], 0);
}

TEST(SharedArray, WritesOnlyAfterTheLastReaderElsewhereIsDone) {
    SharedArray<int> plane(4096, 1);
    for (int round = 0; round < 50; ++round) {
        int sum = 0;
        // The copy is captured before the thread starts, so the storage is already shared when
        // edit() runs below. clear() gives up the share on the reader's thread, after its last
        // read.
        std::thread reader([copy = plane, &sum]() mutable {
            for (const int value : copy) sum += value;
            copy.clear();
        });
        plane.edit()[round] += 1;  // in place or in fresh storage, as the race goes
        reader.join();
        // Earlier rounds added 1 each and this round's write must stay invisible to the copy:
        // round 3 expects 4096 + 3 = 4099.
        EXPECT_EQ(sum, 4096 + round);
    }
}

TEST(Keyframe, HoldsRunsWhereTheyHalveThePlane) {
    // One odd value among 1000 equal ones makes three runs, whereas `noise` never repeats a value
    // and gains nothing from runs.
    SharedArray<int, true> map(1000, 5);
    map.edit()[500] = 6;
    SharedArray<int, true> noise(1000, 0);
    for (int i = 0; i < 1000; ++i) noise.edit()[i] = i;
    PackedWhenKept<std::uint8_t> overlay;
    overlay.assign(1000, 0);
    overlay[999] = 1;

    struct Planes {
        SharedArray<int, true> map, noise;
        PackedWhenKept<std::uint8_t> overlay;
    };
    const Planes live{map, noise, overlay};
    // The scope object has to be alive while the planes are copied; the returned expression is
    // evaluated before it is destroyed.
    const auto keep = [](const Planes& planes) {
        const KeyframeScope kept;
        return std::make_unique<const Planes>(planes);
    };
    const auto keyframe = keep(live);
    EXPECT_EQ(keyframe->map.size(), 1000u);
    EXPECT_EQ(keyframe->map.sharedBytes(), 0u) << "held as runs";
    EXPECT_EQ(keyframe->noise.sharedBytes(), 4000u) << "packs badly, so it is shared";

    // Keeping a keyframe a second time copies planes that are already packed.
    const auto again = keep(*keyframe);
    for (const auto& kept : {&keyframe, &again}) {
        const Planes restored = **kept;
        EXPECT_EQ(listed(restored.map), listed(map));
        EXPECT_EQ(listed(restored.noise), listed(noise));
        EXPECT_EQ(std::vector<int>(restored.overlay.begin(), restored.overlay.end()),
                  std::vector<int>(overlay.begin(), overlay.end()));
    }
}

struct Script {
    virtual ~Script() = default;
    virtual std::unique_ptr<Script> clone() const = 0;
    int step = 0;
};
struct Mission : Script {
    // Cloning as Mission keeps the dynamic type, which a copy through Script would slice off.
    std::unique_ptr<Script> clone() const override { return std::make_unique<Mission>(*this); }
};

TEST(CopiedRecords, OwnTheirObjectsAndKeepWhatIsNotCopied) {
    struct Scratch {
        int used = 0;
    };
    struct State {
        Owned<int> goal;
        Owned<Script> script{std::make_unique<Mission>()};
        NotCopied<Scratch> scratch;
    };
    State first;
    first.goal.emplace(4);
    first.script->step = 2;
    first.scratch.used = 9;

    State second = first;
    *second.goal = 5;
    second.script->step = 3;
    EXPECT_EQ(*first.goal, 4);
    EXPECT_EQ(first.script->step, 2);
    EXPECT_NE(dynamic_cast<Mission*>(second.script.get()), nullptr);
    EXPECT_EQ(second.scratch.used, 0);

    second.scratch.used = 1;
    // Assignment leaves the target's own scratch alone, unlike construction, which starts it
    // afresh at 0.
    second = first;
    EXPECT_EQ(*second.goal, 4);
    EXPECT_EQ(second.scratch.used, 1);
}

}  // namespace
}  // namespace vh::sim
