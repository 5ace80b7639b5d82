/*
 * Defines how commands and selection orders look on the wire, and which orders are valid.
 * Writer::cmd() and Reader::cmd() mirror each other field by field, so a change to one needs the
 * same change in the other. A Selection takes a branch of its own, in which an order holds a
 * template command and a packed list of unit ids. Reading rejects only what cannot be decoded;
 * validOrder() judges the values afterwards.
 */
#include "net/wire/command.h"

#include "net/wire/command_rows.h"

#include <algorithm>

namespace vh::net {

namespace {

bool hasArea(Cmd type) { return type == Cmd::ReclaimArea || type == Cmd::ReservedArea26; }

// Seven bits go into each byte: 127 takes one byte and 300 takes two.
std::size_t varintBytes(std::uint32_t value) {
    std::size_t bytes = 1;
    while (value >>= 7) ++bytes;
    return bytes;
}

void putOrder(Writer& writer, const SelectionOrder& order) {
    writer.u32(order.number);
    writer.cmd(order.templateCommand);
    writer.u8(static_cast<std::uint8_t>(order.shape));
    // Starting at -1 makes the gap to unit 0 a 1, so a gap of 0 is left to mean damage.
    std::int32_t prev = -1;
    putMembers(writer, order.members.data(), order.members.size(), prev);
}

// Null when any part is damaged.
std::shared_ptr<SelectionOrder> getOrder(Reader& reader) {
    auto order = std::make_shared<SelectionOrder>();
    order->number = reader.u32();
    // An order within an order would let a few bytes nest without end.
    if (!reader.ok || reader.left() == 0 ||
        reader.unread().front() == static_cast<std::uint8_t>(Cmd::Selection))
        return nullptr;
    order->templateCommand = reader.cmd();
    // Any value is let through here; validOrderTemplate() refuses a shape that it does not know.
    order->shape = static_cast<OrderShape>(reader.u8());
    const std::uint32_t count = reader.u32();
    // A member takes at least one byte, so a count above the bytes left must be false. This is
    // checked before memory is reserved.
    if (!reader.ok || count > maxOrderMembers || count > reader.left()) return nullptr;
    order->members.reserve(count);
    std::int32_t prev = -1;
    return getMembers(reader, count, prev, order->members) ? order : nullptr;
}

}  // namespace

void Command::setTypeName(std::string_view name) {
    typeName = {};
    // Cuts a long name so that the last byte stays zero. That byte is not sent either.
    std::ranges::copy(name.substr(0, typeName.size() - 1), typeName.begin());
}

void Writer::cmd(const Command& command) {
    u8(static_cast<std::uint8_t>(command.type));
    u8(command.player);
    if (command.type == Cmd::Selection) {
        // Without an order a default one is written, so the reader still finds each field. It has
        // no members, and validOrder() refuses it.
        static const SelectionOrder empty;
        putOrder(*this, command.order ? *command.order : empty);
        return;
    }
    u32(static_cast<std::uint32_t>(command.unit));
    u32(static_cast<std::uint32_t>(command.param));
    f32(command.x);
    f32(command.z);
    u8(command.flags);
    raw(viewOf({command.typeName.data(), command.typeName.size() - 1}));
    if (hasArea(command.type)) {
        f32(command.x2);
        f32(command.z2);
    }
}

Command Reader::cmd() {
    const std::size_t before = left();
    Command command;
    command.type = static_cast<Cmd>(u8());
    command.player = u8();
    if (command.type == Cmd::Selection) {
        if (const auto order = getOrder(*this)) {
            // Counts the bytes really taken, with type and player, so that the size limit in
            // validOrder() applies to what was sent.
            order->recordBytes = static_cast<std::uint32_t>(before - left());
            command.order = order;
        } else {
            ok = false;
        }
        return command;
    }
    command.unit = static_cast<std::int32_t>(u32());
    command.param = static_cast<std::int32_t>(u32());
    command.x = f32();
    command.z = f32();
    command.flags = u8();
    std::ranges::copy(raw(command.typeName.size() - 1), command.typeName.begin());
    if (hasArea(command.type)) {
        command.x2 = f32();
        command.z2 = f32();
    }
    return command;
}

bool orderVerb(Cmd type) {
    const Sent sent = rowOf(type).sent;
    return sent == Sent::InOrder || sent == Sent::Either;
}

bool validOrderTemplate(const Command& command, OrderShape shape) {
    if (!orderVerb(command.type) || command.unit != 0 || command.order) return false;
    const bool isMove = command.type == Cmd::Move;
    const bool isMoveLike = isMove || command.type == Cmd::AttackMove || command.type == Cmd::Patrol;
    // Formation goes with moves alone, and spread with moves, attack moves and patrols.
    if (shape != OrderShape::Exact && !(shape == OrderShape::Formation && isMove) &&
        !(shape == OrderShape::Spread && isMoveLike))
        return false;
    // NaN fails both comparisons, so it is refused along with values out of range.
    return std::ranges::all_of(std::array{command.x, command.z, command.x2, command.z2},
                               [](float value) { return value >= -32768.0F && value < 32768.0F; });
}

bool validOrder(const SelectionOrder& order) {
    return order.number >= 1 && order.number <= maxOrderNumber &&
           validOrderTemplate(order.templateCommand, order.shape) && !order.members.empty() &&
           order.members.size() <= maxOrderMembers && order.members.front() >= 0 &&
           std::ranges::adjacent_find(order.members, std::ranges::greater_equal()) == order.members.end() &&
           orderRecordBytes(order) <= maxOrderBytes;
}

std::size_t orderRecordBytes(const SelectionOrder& order) {
    // Zero means not yet measured. Otherwise the stored size is returned, even if the members have
    // changed since.
    if (order.recordBytes != 0) return order.recordBytes;
    std::size_t bytes = emptyOrderBytes;
    std::int32_t prev = -1;
    for (const std::int32_t id : order.members) {
        // Members {4, 5, 300} have gaps of 5, 1 and 295, which add 1 + 1 + 2 = 4 bytes to an empty
        // order.
        bytes += varintBytes(static_cast<std::uint32_t>(id) - static_cast<std::uint32_t>(prev));
        prev = id;
    }
    return bytes;
}

void putMembers(Writer& writer, const std::int32_t* ids, std::size_t count, std::int32_t& prev) {
    writer.u32(static_cast<std::uint32_t>(count));
    for (std::size_t i = 0; i < count; ++i) {
        // Unsigned subtraction wraps, so a `prev` of -1 gives the right gap without signed
        // overflow.
        std::uint32_t delta = static_cast<std::uint32_t>(ids[i]) - static_cast<std::uint32_t>(prev);
        // The low seven bits go first, and the high bit says that more follow: a gap of 296
        // becomes A8 02.
        for (; delta > 0x7F; delta >>= 7) writer.u8(static_cast<std::uint8_t>(delta | 0x80));
        writer.u8(static_cast<std::uint8_t>(delta));
        prev = ids[i];
    }
}

// Appends ids that rise strictly from `prev`, and leaves `prev` at the last one. On failure the
// ids read so far remain in `out`, and the reader is marked bad.
bool getMembers(Reader& reader, std::uint32_t count, std::int32_t& prev, std::vector<std::int32_t>& out) {
    for (std::uint32_t i = 0; i < count; ++i) {
        std::uint64_t delta = 0;
        std::uint8_t byte = 0x80;
        // Five bytes give up to 35 bits, more than a gap may have, hence the check against
        // UINT32_MAX below. A fifth byte that still asks for more leaves the gap unfinished.
        for (int shift = 0; shift < 35 && (byte & 0x80) != 0; shift += 7) {
            byte = reader.u8();
            delta |= std::uint64_t{byte & 0x7FU} << shift;
        }
        // Added in 64 bits, so that a sum beyond the largest id is seen and not wrapped.
        const std::int64_t id = prev + static_cast<std::int64_t>(delta);
        const bool isWhole = (byte & 0x80) == 0 && delta <= UINT32_MAX;
        if (!reader.ok || !isWhole || delta == 0 || id > INT32_MAX) {
            reader.ok = false;
            return false;
        }
        prev = static_cast<std::int32_t>(id);
        out.push_back(prev);
    }
    return true;
}

std::uint64_t orderDigest(const std::vector<std::int32_t>& ids) {
    std::uint64_t digest = 0x14650fb0739d0383;
    for (const std::int32_t id : ids)
        for (int shift = 0; shift < 32; shift += 8) {
            // Ids go in byte by byte, lowest first, whatever the machine's own byte order. The
            // multiplication after each byte makes the result depend on the order of the ids, so
            // equal sets must be sorted alike to match.
            digest ^= static_cast<std::uint32_t>(id) >> shift & 0xFF;
            digest *= 0x100000001b3;
        }
    return digest;
}

}  // namespace vh::net
