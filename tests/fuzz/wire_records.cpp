/*
 * Decodes a record, writes it and decodes it again, and traps if the second reading fails or
 * differs. The first byte modulo 3 picks an announcement, a room state or a replay header. Input
 * that the first decoding refuses ends the run without a check.
 */
#include "net/wire/lan_announce.h"
#include "net/wire/replay_header.h"

// A record that is accepted says the same after it was written again. The first byte chooses the record.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace vh::net;
    if (size == 0) return 0;
    const vh::ByteView bytes(data + 1, size - 1);
    if (data[0] % 3 == 0) {
        const auto announce = decodeAnnounce(bytes);
        // Announcements with longer texts are not held to the round trip.
        if (announce && announce->name.size() <= 64 && announce->host.size() <= 64 &&
            announce->map.size() <= 96 && decodeAnnounce(encodeAnnounce(*announce)) != announce)
            __builtin_trap();
        return 0;
    }
    Reader reader(bytes);
    Writer writer;
    if (data[0] % 3 == 1) {
        RoomState room, again;
        get(reader, room);
        if (!reader.ok) return 0;
        put(writer, room);
        Reader second(writer.payload);
        get(second, again);
        if (!second.ok || second.left() != 0 || again != room) __builtin_trap();
    } else {
        ReplayHeader header, again;
        std::uint32_t format = 0, protocol = 0;
        if (!readReplayHeader(reader, header, format, protocol)) return 0;
        writeReplayHeader(writer, header);
        // The written header begins with four bytes that readReplayHeader does not take, so they
        // are skipped here.
        Reader second(vh::ByteView(writer.payload).subspan(4));
        if (!readReplayHeader(second, again, format, protocol) || again != header) __builtin_trap();
    }
    return 0;
}
