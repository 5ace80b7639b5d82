#include "net/wire/room_messages.h"

namespace vh::net {

void put(Writer& writer, const std::vector<GameInfo>& games) {
    writer.u32(static_cast<std::uint32_t>(games.size()));
    for (const GameInfo& game : games) put(writer, game);
}

void get(Reader& reader, std::vector<GameInfo>& games) {
    games.clear();
    for (std::uint32_t left = reader.u32(); left > 0; --left) {
        GameInfo game = read<GameInfo>(reader);
        if (!reader.ok) break;
        games.push_back(std::move(game));
    }
}

}  // namespace vh::net
