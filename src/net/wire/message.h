#pragma once

#include "base/secret.h"
#include "net/wire/serializer.h"

#include <concepts>
#include <optional>
#include <type_traits>

// A message is a plain record that names its fields once, in the order in which they travel:
//
//     struct StateCheck {
//         std::uint32_t tick = 0;
//         std::uint64_t hash = 0;
//         static void fields(auto& m, auto& visit) { visit(m.tick, m.hash); }
//     };
//
// Its sender writes it by that line and its receiver reads it by the same, so they cannot drift apart. Each
// field is as wide as its type. A record whose fields do not simply follow each other has a `put` and a `get`
// of its own.
namespace vh::net {

// A block that does not read unless it has exactly this size.
template <std::size_t size, class Block>
struct Sized {
    Block& block;
};
template <std::size_t size>
auto sized(auto& block) {
    return Sized<size, std::remove_reference_t<decltype(block)>>{block};
}

inline Secret secretOf(ByteView block) {
    return Secret({reinterpret_cast<const char*>(block.data()), block.size()});
}

template <class T>
concept Number = std::unsigned_integral<T> || std::is_enum_v<T>;

template <Number T>
void put(Writer& writer, T value) {
    if constexpr (sizeof value == 1) writer.u8(static_cast<std::uint8_t>(value));
    else if constexpr (sizeof value == 2) writer.u16(static_cast<std::uint16_t>(value));
    else if constexpr (sizeof value == 4) writer.u32(static_cast<std::uint32_t>(value));
    else writer.u64(static_cast<std::uint64_t>(value));
}
inline void put(Writer& writer, const std::string& text) { writer.str(text); }
inline void put(Writer& writer, const Bytes& block) { writer.bytes(block); }
template <std::size_t size>
void put(Writer& writer, Sized<size, const Bytes> sized) {
    writer.bytes(sized.block);
}
template <std::size_t size>
void put(Writer& writer, Sized<size, const Secret> sized) {
    writer.str(sized.block.view());
}

template <Number T>
void get(Reader& reader, T& value) {
    if constexpr (std::same_as<T, bool>) value = reader.u8() != 0;
    else if constexpr (sizeof value == 1) value = static_cast<T>(reader.u8());
    else if constexpr (sizeof value == 2) value = static_cast<T>(reader.u16());
    else if constexpr (sizeof value == 4) value = static_cast<T>(reader.u32());
    else value = static_cast<T>(reader.u64());
}
inline void get(Reader& reader, std::string& text) { text = reader.str(); }
inline void get(Reader& reader, Bytes& block) { block = reader.bytes(); }
template <std::size_t size>
void get(Reader& reader, Sized<size, Bytes> sized) {
    sized.block = reader.bytes(size);
}
template <std::size_t size>
void get(Reader& reader, Sized<size, Secret> sized) {
    sized.block = secretOf(reader.block(size));
}

// The records of a fixed list stand one behind the other, without their number.
template <class Record, std::size_t size>
void put(Writer& writer, const std::array<Record, size>& records) {
    for (const Record& record : records) put(writer, record);
}
template <class Record, std::size_t size>
void get(Reader& reader, std::array<Record, size>& records) {
    for (Record& record : records) get(reader, record);
}

struct PutFields {
    Writer& writer;
    void operator()(const auto&... fields) { (put(writer, fields), ...); }
};
struct GetFields {
    Reader& reader;
    void operator()(auto&&... fields) { (get(reader, fields), ...); }
};

template <class T>
concept Message = requires(T& message, GetFields& visit) {
    T::fields(message, visit);
};

template <Message Record>
void put(Writer& writer, const Record& message) {
    PutFields visit{writer};
    Record::fields(message, visit);
}
template <Message Record>
void get(Reader& reader, Record& message) {
    GetFields visit{reader};
    Record::fields(message, visit);
}

template <class Record>
Bytes written(const Record& message) {
    Writer writer;
    put(writer, message);
    return std::move(writer.payload);
}

// Look at the reader afterwards: what it could not find reads as zero or empty.
template <class Record>
Record read(Reader& reader) {
    Record message;
    get(reader, message);
    return message;
}

// Nothing unless the payload is exactly one such message.
template <class Record>
std::optional<Record> readWhole(ByteView payload) {
    Reader reader(payload);
    std::optional<Record> message(read<Record>(reader));
    if (!reader.ok || reader.left() != 0) message.reset();
    return message;
}

}  // namespace vh::net
