/*
 * Gives WaitNews a put and get of its own, because its list varies in length: a one-byte count,
 * the entries, then the two remaining fields.
 */
#include "net/wire/game_messages.h"

namespace vh::net {

void put(Writer& writer, const WaitNews& news) {
    writer.u8(static_cast<std::uint8_t>(news.waits.size()));
    for (const WaitNews::Wait& wait : news.waits) put(writer, wait);
    PutFields{writer}(news.isForReceiver, news.receiverLeftMs);
}

void get(Reader& reader, WaitNews& news) {
    news.waits.resize(reader.u8());
    for (WaitNews::Wait& wait : news.waits) get(reader, wait);
    GetFields{reader}(news.isForReceiver, news.receiverLeftMs);
}

}  // namespace vh::net
