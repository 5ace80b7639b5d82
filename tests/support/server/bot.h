#pragma once

#include "net/link/conn.h"
#include "net/packages/transfer.h"
#include "net/wire/bundle.h"
#include "net/wire/room.h"

#include <optional>

namespace vh::test {

// A field travels by its type, so a test spells out the widths of its numbers.
using U8 = std::uint8_t;
using U16 = std::uint16_t;
using U32 = std::uint32_t;
using U64 = std::uint64_t;

template <class... Fields>
Bytes payload(const Fields&... fields) {
    net::Writer writer;
    [[maybe_unused]] const auto put = [&]<class Field>(const Field& field) {
        if constexpr (std::is_same_v<Field, U16>) writer.u16(field);
        else if constexpr (std::is_same_v<Field, U32>) writer.u32(field);
        else if constexpr (std::is_same_v<Field, U64>) writer.u64(field);
        else if constexpr (sizeof(Field) == 1 && std::is_scalar_v<Field>) writer.u8(static_cast<U8>(field));
        else if constexpr (std::is_same_v<Field, net::Command>) writer.cmd(field);
        else if constexpr (std::is_same_v<Field, net::GameOptions>) net::put(writer, field);
        else if constexpr (std::is_convertible_v<Field, std::string_view>) writer.str(field);
        else writer.bytes(field);
    };
    (put(fields), ...);
    return writer.payload;
}

// A client that says only what it is told to, however wrong, and remembers all that it hears. By itself it
// answers pings and brings or confirms packages.
struct Bot {
    net::Conn conn;
    std::vector<net::Frame> heard;
    U32 id = 0;
    net::RoomState room;
    U64 resumeToken = 0;
    std::vector<net::Bundle> ticks;  // They have to come in order and once each, or `listen` throws.

    bool answersPings = true;
    bool takesPackages = true;
    bool reportsProgress = true;
    net::maps::PackagePtr package;  // What it uploads when the server asks.

    template <class... Fields>
    void say(net::Msg type, const Fields&... fields) {
        sendRaw(type, payload(fields...));
    }
    void sendRaw(net::Msg type, ByteView bytes);
    void offer(net::Msg type, const std::string& name, net::maps::PackagePtr offered);
    void setSeat(int seat, net::SeatKind kind, bool ready = true, net::AiLevel level = net::AiLevel::Normal);

    // Takes what has arrived. False when there was nothing to hear and nothing to send.
    bool listen();

    std::size_t count(net::Msg type) const;
    // The payload of the latest message of this type; nothing when there was none.
    std::optional<Bytes> last(net::Msg type) const;
    // The text in that message which begins at `offset`; empty when there was none.
    std::string lastText(net::Msg type, std::size_t offset = 0) const;
    std::string joinRefusal() const { return lastText(net::Msg::JoinResult, 2); }

  private:
    net::maps::Sender upload;
    net::Msg uploadChunk = net::Msg::MapChunk;

    void react(const net::Frame& frame);
};

}  // namespace vh::test
