/*
 * Packs a LanAnnounce into one datagram and unpacks it again. Both functions list the fields by
 * hand, so a change to one needs the same change at the same place in the other.
 */
#include "net/wire/lan_announce.h"

#include "net/wire/serializer.h"

#include <algorithm>

namespace vh::net {

namespace {

// The explicit length keeps the closing zero byte, at which a view made from the bare literal
// would stop.
constexpr std::string_view magic{"VHKLAN1\0", 8};
constexpr std::size_t longestName = 64;
constexpr std::size_t longestMap = 96;

}  // namespace

Bytes encodeAnnounce(const LanAnnounce& announce) {
    Writer writer;
    writer.raw(viewOf(magic));
    writer.u32(announce.protocol);
    writer.u64(announce.serverId);
    writer.u16(announce.port);
    writer.str(std::string_view(announce.name).substr(0, longestName));
    writer.str(std::string_view(announce.host).substr(0, longestName));
    writer.str(std::string_view(announce.map).substr(0, longestMap));
    writer.u8(announce.players);
    writer.u8(announce.capacity);
    writer.u8(announce.hasPassword);
    writer.u8(announce.started);
    writer.u8(announce.allowSpectators);
    return writer.payload;
}

std::optional<LanAnnounce> decodeAnnounce(ByteView datagram) {
    Reader reader(datagram);
    if (!std::ranges::equal(reader.raw(magic.size()), viewOf(magic))) return {};
    LanAnnounce announce;
    announce.protocol = reader.u32();
    announce.serverId = reader.u64();
    announce.port = reader.u16();
    announce.name = reader.str();
    announce.host = reader.str();
    announce.map = reader.str();
    announce.players = reader.u8();
    announce.capacity = reader.u8();
    announce.hasPassword = reader.u8() == 1;
    announce.started = reader.u8() == 1;
    announce.allowSpectators = reader.u8() == 1;
    // One check covers all the reads above, since a missing field reads as zero or empty. Bytes
    // left over behind the last flag are ignored.
    if (!reader.ok || announce.port == 0) return {};
    return announce;
}

}  // namespace vh::net
