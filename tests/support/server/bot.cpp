#include "tests/support/server/bot.h"

#include <algorithm>

namespace vh::test {

using net::Msg;

void Bot::sendRaw(Msg type, ByteView bytes) {
    if (!conn.isOpen()) return;
    conn.send(type, bytes);
    conn.flushWrite();
}

void Bot::offer(Msg type, const std::string& name, net::maps::PackagePtr offered) {
    package = std::move(offered);
    sendRaw(type, net::maps::offer(room.gameId, name, *package));
}

void Bot::setSeat(int seat, net::SeatKind kind, bool ready, net::AiLevel level) {
    const auto own = static_cast<U8>(seat);
    say(Msg::SetSlot, own, kind, U8{0}, own, own, ready, level, room.revision);
}

void Bot::react(const net::Frame& frame) {
    net::Reader reader(frame.payload);
    if (frame.type == Msg::Ping && answersPings) say(Msg::Pong);
    if (frame.type == Msg::Welcome) id = reader.u32();
    if (frame.type == Msg::RoomUpdate || frame.type == Msg::GameStarting) net::get(reader, room);
    if (frame.type == Msg::GameStarting && reader.raw(5).size() > 0) resumeToken = reader.u64();
    if (frame.type == Msg::ResumeGrant && reader.raw(1).size() > 0) resumeToken = reader.u64();
    if (frame.type == Msg::TickBundle) {
        U32 tick = 0;
        if (!net::getBundle(reader, tick, ticks.emplace_back(), true) || tick + 1 != ticks.size())
            throw std::runtime_error("tick " + std::to_string(tick) + " is damaged or out of order");
    }
    if ((frame.type == Msg::MapOffer || frame.type == Msg::ModOffer) && takesPackages) {
        const net::maps::Offer offered = net::readWhole<net::maps::Offer>(frame.payload).value();
        say(frame.type == Msg::MapOffer ? Msg::MapAccepted : Msg::ModsAccepted, offered.id, offered.digest);
    }
    if ((frame.type == Msg::MapRequest || frame.type == Msg::ModRequest) && takesPackages) {
        const net::maps::Request wanted = net::readWhole<net::maps::Request>(frame.payload).value();
        upload = {wanted.id, wanted.serial, 0, package};
        uploadChunk = frame.type == Msg::MapRequest ? Msg::MapChunk : Msg::ModChunk;
    }
}

bool Bot::listen() {
    if (!conn.isOpen()) return false;
    const std::size_t heardBefore = heard.size(), ticksBefore = ticks.size();
    conn.recv();
    for (net::Frame frame; conn.poll(frame); heard.push_back(frame)) react(frame);
    if (reportsProgress && ticks.size() > ticksBefore) {
        const auto tick = static_cast<U32>(ticks.size() - 1);
        say(Msg::Progress, tick, U32{100}, tick);
    }
    upload.pump(conn, uploadChunk);
    const bool sends = conn.unsent() > 0 && conn.error.empty();
    conn.flushWrite();
    return sends || heard.size() > heardBefore;
}

std::size_t Bot::count(Msg type) const {
    return static_cast<std::size_t>(std::ranges::count(heard, type, &net::Frame::type));
}

std::optional<Bytes> Bot::last(Msg type) const {
    const auto found = std::ranges::find(heard.rbegin(), heard.rend(), type, &net::Frame::type);
    if (found == heard.rend()) return {};
    return found->payload;
}

std::string Bot::lastText(Msg type, std::size_t offset) const {
    const Bytes bytes = last(type).value_or(Bytes());
    net::Reader reader(bytes);
    reader.raw(offset);
    return reader.str();
}

}  // namespace vh::test
