#pragma once

#include "net/replays/recording.h"
#include "platform/locked_file.h"

// A running recording is two files. NAME.vhrep.part is a replay without its tick count and its checks;
// NAME.vhrep.part.chk collects the checks. The recorder and the recovery end them in the same way.
namespace vh::net {

constexpr std::string_view partExtension = ".part", sideExtension = ".chk";

std::filesystem::path sideFileOf(const std::filesystem::path& part);

// Where the two ends of a recording's ticks lie, and how many they are.
struct TickSpan {
    std::uint64_t countAt = 0;
    std::uint64_t end = 0;
    std::uint32_t ticks = 0;
};

// Makes a whole replay of the file, on the disk. The count is written last: until then a crash leaves a
// recording that can be recovered.
bool seal(const platform::LockedFile& part, const TickSpan& span, std::span<const ReplayCheck> checks);

// Renames a sealed recording to NAME.vhrep, or the first free NAME-n.vhrep, and removes its side file.
// Returns the new name, or an empty one when the files stay as they were.
std::filesystem::path publish(platform::LockedFile& part);

void discard(platform::LockedFile& part);

}  // namespace vh::net
