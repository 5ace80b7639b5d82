#include "server/rooms/lan_announcer.h"

#include "data/archives/play_data.h"
#include "data/archives/virtual_path.h"
#include "data/generator/map_id.h"
#include "data/maps/map_title.h"
#include "data/maps/scenario.h"
#include "data/text/tdf.h"

namespace vh::srv {

namespace {

const Room* roomToAnnounce(const Rooms& rooms) {
    const Room* watchable = nullptr;
    for (const auto& [id, room] : rooms.all) {
        if (room.unlisted || room.isOver()) continue;
        if (!room.hasStarted()) return &room;
        if (!watchable && room.options.allowSpectators) watchable = &room;
    }
    return watchable;
}

std::string translatedTitle(const DataSet& data, const std::string& map) {
    std::string title;
    for (const char* const path : {"translate/maps.tdf", "translate/ipmaps.tdf"}) {
        const std::optional<Bytes> text = data.files.tryRead(path);
        if (!text) continue;
        const tdf::Node titles = tdf::parseText(*text, path);
        const tdf::Node* const section = titles.child(map);
        if (section && !section->valueOr("english", "").empty()) title = *section->value("english");
    }
    return title;
}

std::string titleInScenario(const Room& room, const DataSet& data) {
    const hpi::Vfs files = withMap(data, room.packages.map ? room.packages.map->files : nullptr);
    const std::optional<Bytes> text =
        files.tryRead(vpath::replaceExtension(hpi::findMap(files, room.map), ".ota"));
    return text ? tnt::Scenario::parse(*text).missionName : "";
}

// The map's name with the capitals and spaces that its makers gave it.
std::string spelledName(const Room& room, const DataSet& data) try {
    if (mapgen::isGeneratedMapId(room.map)) return mapgen::friendlyLabel(mapgen::decodeMapId(room.map));
    if (const std::string title = translatedTitle(data, room.map); titleNamesMap(title, room.map))
        return title;
    if (mapgen::isSavedMapName(room.map)) return std::string(mapgen::shownMapName(room.map));
    const std::string title = titleInScenario(room, data);
    return titleNamesMap(title, room.map) ? title : room.map;
} catch (const std::exception&) {
    return room.map;
}

}  // namespace

const std::string& LanAnnouncer::labelOf(const Room& room, const DataSet& data) {
    const std::string package = room.packages.map ? room.packages.map->digest : "";
    if (room.map != labelledMap || package != labelledPackage) label = spelledName(room, data);
    labelledMap = room.map;
    labelledPackage = package;
    return label;
}

std::optional<net::LanAnnounce> LanAnnouncer::announcementOf(const Rooms& rooms) {
    const Room* const room = roomToAnnounce(rooms);
    if (!room) return {};
    if (serverId == 0) serverId = randToken();
    net::LanAnnounce announcement{.protocol = net::protocolNumber,
                                  .serverId = serverId,
                                  .port = rooms.options.port,
                                  .name = room->name,
                                  .host = {},
                                  .map = labelOf(*room, *rooms.data),
                                  .players = static_cast<std::uint8_t>(room->occupiedSeats()),
                                  .capacity = static_cast<std::uint8_t>(room->capacity),
                                  .hasPassword = !room->password.empty(),
                                  .started = room->hasStarted(),
                                  .allowSpectators = room->options.allowSpectators != 0};
    for (const Member& member : room->members)
        if (room->isHost(member)) announcement.host = member.peer.name;
    return announcement;
}

void LanAnnouncer::announce(const Rooms& rooms, Time now) {
    if (now < due) return;
    due = now + 1s;
    if (const auto announcement = announcementOf(rooms)) beacon.send(*announcement);
}

}  // namespace vh::srv
