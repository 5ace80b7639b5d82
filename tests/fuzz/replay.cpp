#include "net/replays/recovery.h"
#include "net/replays/replay_file.h"
#include "tests/support/temp_folder.h"

// The input is a replay for the loader, and an unfinished recording with its side file for the recovery.
// Whatever the recovery publishes must load.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace vh::net;
    static const vh::test::TempFolder folder;
    const vh::ByteView input(data, size);
    ReplayFile replay;
    if (loadReplay({input.begin(), input.end()}, replay))
        for (std::size_t tick = 0; tick < replay.bundles.size(); ++tick) replay.bundles[tick];

    ReplayPeek peek;
    peekReplayFile(folder.write("game.vhrep.part", input), peek);
    folder.write("game.vhrep.part.chk", input.last(size / 2));
    for (const RecoveredReplay& recovered : recoverReplayParts(folder.path)) {
        if (!loadReplayFile(recovered.path, replay) || replay.bundles.size() != recovered.ticks)
            __builtin_trap();
        std::filesystem::remove(recovered.path);
    }
    return 0;
}
