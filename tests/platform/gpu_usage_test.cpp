/*
 * Checks how the graphics load is worked out, from Windows counters given as names and values and
 * from Linux card folders built in a temporary place.
 */
#include "platform/gpu_usage_system.h"
#include "tests/support/temp_folder.h"

#include <cmath>
#include <fstream>
#include <gtest/gtest.h>

namespace vh::platform::system {
namespace {

TEST(GpuUsage, AddsTheProcessesOfAnEngineAndReportsTheBusiest) {
    // The two Copy entries belong to one engine on 0xB2: 45 + 70 = 115, reported as 100. The entry
    // without an engine type must not join the 50 on 0xA1, or 140 would make the small adapter the
    // busiest. The NAN must be left out as well, since it would spoil the sum.
    const GpuCounter engines[] = {{"pid_1_luid_0x0_0xA1_phys_0_eng_0_engtype_3D", 50},
                                  {"pid_1_luid_0x0_0xB2_phys_0_eng_3_engtype_Copy", 45},
                                  {"pid_2_luid_0x0_0xB2_phys_0_eng_3_engtype_Copy", 70},
                                  {"pid_3_luid_0x0_0xA1_phys_0_eng_0_engtype_", 90},
                                  {"pid_4_luid_0x0_0xA1_phys_0_eng_0_engtype_3D", NAN}};
    // Only the exact adapter name counts: the entry ending in _part is not added, so the large one
    // uses 3 and not 5.
    const GpuCounter memories[] = {
        {"luid_0x0_0xA1_phys_0", 1}, {"luid_0x0_0xB2_phys_0_part", 2}, {"luid_0x0_0xB2_phys_0", 3}};
    const GpuAdapter adapters[] = {{0, 0xA1, "small", 10}, {0, 0xB2, "large", 20}};

    const GpuSample sample = aggregate(engines, memories, adapters);
    EXPECT_EQ(sample.utilization, 100);
    EXPECT_EQ(sample.name, "large");
    EXPECT_EQ(sample.memoryUsed, 3u);
    EXPECT_EQ(sample.memoryTotal, 20u);
    EXPECT_EQ(aggregate(engines, {}, {}).name, "GPU (Windows busiest engine)");
    // Memory figures alone make no sample; without engines there is no busiest adapter to report.
    EXPECT_FALSE(aggregate({}, memories, adapters).hasValue());
}

TEST(GpuUsage, FindsTheBusiestCardAmongFoldersThatAreNone) {
    const test::TempFolder cards;
    const auto write = [&](const char* card, const char* file, const char* text) {
        std::filesystem::create_directories(cards.path / card / "device");
        // The stream is a temporary, so the file is written and closed before the next call reads
        // it.
        std::ofstream(cards.path / card / "device" / file) << text;
    };
    write("card0-HDMI-A-1", "status", "connected\n");
    EXPECT_FALSE(busiestCard(cards.path).hasValue());
    write("card0", "gpu_busy_percent", "0\n");
    // A load of 0 is a real reading and must not be taken for a missing one.
    EXPECT_EQ(busiestCard(cards.path).utilization, 0);
    write("card1", "gpu_busy_percent", "63\n");
    write("card1", "mem_info_vram_total", "8589934592\n");
    EXPECT_EQ(busiestCard(cards.path).utilization, 63);
    // 8589934592 bytes are 8 times 2^30, and they come from card1, the busier card.
    EXPECT_EQ(busiestCard(cards.path).memoryTotal, std::uint64_t{8} << 30);
}

}  // namespace
}  // namespace vh::platform::system
