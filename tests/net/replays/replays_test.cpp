/*
 * Records an invented match into a temporary folder and checks that the finished file, or what
 * recovery makes of an interrupted one, holds the same ticks and checks. The fixture opens the
 * writer before each test; `play` extends the match in memory, `record` also appends and flushes
 * it, and `finish` turns the part file into the replay. Later tests cut the part file short, make
 * writes fail and overwrite single words.
 */
#include "base/files.h"
#include "net/replays/recovery.h"
#include "net/replays/replay_file.h"
#include "net/replays/replay_writer.h"
#include "tests/support/temp_folder.h"

#include <algorithm>
#include <csignal>
#include <gtest/gtest.h>
#include <sys/resource.h>

namespace vh::net {
namespace {

namespace fs = std::filesystem;

// Every fifth tick has a command for the unit of that number, and a check.
void play(Recording& match, std::uint32_t untilTick) {
    // `untilTick` is a total, not a step: playing to 6 twice adds nothing the second time. The
    // loop ends because `add` moves `ticks` on.
    while (match.ticks < untilTick) {
        const std::uint32_t tick = match.ticks;
        std::vector<Command> commands(tick % 5 == 0);
        for (Command& command : commands) command.unit = static_cast<std::int32_t>(tick);
        Writer bundle;
        putBundle(bundle, tick, commands, {});
        match.add(bundle.payload);
        if (tick % 5 == 0) match.checks.push_back({tick, 1000 + tick, tick});
    }
}

struct Replays : testing::Test {
    test::TempFolder folder;
    const fs::path part = folder.path / "game-7-5000.vhrep.part", side = fs::path(part) += ".chk";
    const ReplayHeader header = replayHeaderFor({.startMetal = 50}, "Dune", "", {}, 99);
    Recording match;
    ReplayWriter writer;
    ReplayFile replay;

    void SetUp() override { ASSERT_TRUE(writer.open(folder.path, header, 7, 5000)); }

    bool record(std::uint32_t untilTick) {
        play(match, untilTick);
        writer.append(match);
        return writer.flush();
    }

    std::ptrdiff_t fileCount() const { return std::distance(fs::directory_iterator(folder.path), {}); }
};

TEST_F(Replays, WhatWasRecordedLoadsAgain) {
    // The second 6 brings no new tick, and a flush with nothing to write must still succeed.
    for (const std::uint32_t ticks : {6U, 6U, 21U}) ASSERT_TRUE(record(ticks));
    writer.syncAsync();
    EXPECT_TRUE(recoverReplayParts(folder.path).empty()) << "a running recording is left alone";
    // This takes the name that the recording would get, so `finish` must pick another and leave
    // this file in place.
    folder.write("game-7-5000.vhrep", "somebody's file");
    play(match, 40);
    writer.append(match);
    const fs::path file = writer.finish();
    EXPECT_EQ(file.filename(), "game-7-5000-1.vhrep");
    EXPECT_EQ(fileCount(), 2);

    ASSERT_TRUE(loadReplayFile(file, replay));
    EXPECT_TRUE(static_cast<ReplayHeader&>(replay) == header);
    EXPECT_EQ(replay.config.seed, 99U);
    EXPECT_TRUE(replay.checks == match.checks);
    ASSERT_EQ(replay.bundles.size(), 40U);
    EXPECT_EQ(replay.bundles[35].commands.at(0).unit, 35);
    ReplayPeek peek;
    EXPECT_TRUE(peekReplayFile(file, peek) && peek.playable && peek.ticks == 40 && peek.map == "Dune");
}

TEST_F(Replays, ARecordingWithoutTicksLeavesNothing) {
    ReplayWriter second, homeless;
    ASSERT_TRUE(second.open(folder.path, header, 7, 5000));
    EXPECT_EQ(second.path().filename(), "game-7-5001.vhrep.part");
    EXPECT_TRUE(writer.finish().empty() && second.finish().empty());
    EXPECT_EQ(fileCount(), 0);
    EXPECT_FALSE(homeless.open(folder.path / "missing", header, 7, 5000));
    EXPECT_TRUE(homeless.error().starts_with("cannot create "));
}

TEST_F(Replays, ACrashAtAnyByteKeepsTheWholeTicks) {
    // `ends[i]` is the size of the part file once i + 1 ticks are flushed.
    std::vector<std::uint64_t> ends;
    for (std::uint32_t ticks = 1; ticks <= 7; ++ticks) {
        record(ticks);
        ends.push_back(fs::file_size(part));
    }
    const Bytes checks = readFile(side);
    Bytes crashed = readFile(part);
    const fs::path finished = writer.finish();
    const Bytes whole = readFile(finished);
    fs::remove(finished);
    // The crash may also come while the checks are being appended.
    crashed.insert(crashed.end(), whole.begin() + static_cast<std::ptrdiff_t>(crashed.size()), whole.end());

    testing::internal::CaptureStderr();
    for (std::size_t size = 0; size <= crashed.size(); ++size) {
        folder.write(utf8(part.filename()), ByteView(crashed).first(size));
        folder.write(utf8(side.filename()), checks);
        // Counts the ticks whose last byte lies within the cut: a size equal to `ends[2]` gives 3,
        // one byte less gives 2.
        const auto ticks = static_cast<std::size_t>(std::ranges::upper_bound(ends, size) - ends.begin());
        recoverReplayParts(folder.path);
        EXPECT_EQ(fileCount(), ticks > 0) << size;
        EXPECT_EQ(loadReplayFile(finished, replay), ticks > 0) << size;
        EXPECT_EQ(replay.bundles.size(), ticks) << size;
        // Checks fall on ticks 0 and 5, so 5 ticks keep (5 + 4) / 5 = 1 check and 6 ticks keep 2.
        // The side file holds both each time, so recovery must drop a check that lies beyond the
        // last whole tick.
        EXPECT_EQ(replay.checks.size(), (ticks + 4) / 5) << size;
        fs::remove(finished);
    }
    testing::internal::GetCapturedStderr();

    folder.write(utf8(part.filename()), whole);
    folder.write("orphan.vhrep.part.chk", checks);
    ASSERT_EQ(recoverReplayParts(folder.path).size(), 1U);
    EXPECT_EQ(readFile(finished), whole) << "a sealed file needs no side file";
    EXPECT_EQ(fileCount(), 1);
}

TEST_F(Replays, ADiskThatWasFullForAWhileCostsNothing) {
    record(10);
    rlimit usual{};
    getrlimit(RLIMIT_FSIZE, &usual);
    // Leaves room for 30 more bytes, so a write can stop partway through. The hard limit stays as
    // it was, so that the soft one can be raised again.
    const rlimit full{fs::file_size(part) + 30, usual.rlim_max};
    // By default this signal ends the process; when it is ignored, the write fails with an error
    // instead.
    const auto handler = std::signal(SIGXFSZ, SIG_IGN);
    setrlimit(RLIMIT_FSIZE, &full);
    const bool wasWritten = record(20) || record(30);
    setrlimit(RLIMIT_FSIZE, &usual);
    std::signal(SIGXFSZ, handler);
    EXPECT_TRUE(!wasWritten && writer.failed());

    ReplayWriter undisturbed;
    // One undisturbed append of the same match gives the bytes to expect: the file that met the
    // limit may neither lack nor repeat a tick.
    undisturbed.open(folder.path, header, 8, 1);
    undisturbed.append(match);
    EXPECT_EQ(readFile(writer.finish()), readFile(undisturbed.finish()));
}

TEST_F(Replays, DamagedAndForeignFilesDoNotLoad) {
    // No tick is recorded yet, so the size of the part file is the offset of the first record.
    const std::size_t firstRecord = fs::file_size(part);
    record(3);
    const Bytes whole = readFile(writer.finish());
    const struct {
        std::size_t at;
        std::uint32_t word;
        std::string_view error;
    } cases[] = {
        {4, 19, "replay format 19, this build reads format 17 -- this replay format is unsupported"},
        {8, 421, "recorded under protocol v421, this build is v422 -- this replay protocol is unsupported"},
        {firstRecord - 4, 0xFFFFFFFF, ""},
        {firstRecord, 0xFFFFFFFF, ""},
        {firstRecord + 4, 1, ""},
        {whole.size() - 24, 0, ""},
    };
    for (const auto& damage : cases) {
        Bytes bytes = whole;
        setU32(bytes, damage.at, damage.word);
        EXPECT_FALSE(loadReplay(bytes, replay)) << damage.at;
        EXPECT_EQ(replay.error, damage.error);
        if (damage.error.empty()) continue;
        // Recovery must leave a file of another format or protocol as it is, byte for byte, under
        // its old name.
        folder.write("foreign.vhrep.part", bytes);
        EXPECT_TRUE(recoverReplayParts(folder.path).empty());
        EXPECT_EQ(readFile(folder.path / "foreign.vhrep.part"), bytes);
    }
}

}  // namespace
}  // namespace vh::net
