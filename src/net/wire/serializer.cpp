#include "net/wire/serializer.h"

#include <algorithm>
#include <bit>

namespace vh::net {

void Writer::f32(float value) { u32(std::bit_cast<std::uint32_t>(value)); }

void Writer::raw(ByteView block) { payload.insert(payload.end(), block.begin(), block.end()); }

void Writer::bytes(ByteView block) {
    const ByteView sent = block.first(std::min(block.size(), maxBlock));
    u16(static_cast<std::uint16_t>(sent.size()));
    raw(sent);
}

float Reader::f32() { return std::bit_cast<float>(u32()); }

ByteView Reader::raw(std::size_t size) {
    if (size > rest.size()) {
        ok = false;
        return {};
    }
    const ByteView part = rest.first(size);
    rest = rest.subspan(size);
    return part;
}

ByteView Reader::block(std::size_t expected) {
    const std::size_t size = u16();
    if (size > maxBlock || (expected != 0 && size != expected)) {
        ok = false;
        return {};
    }
    return raw(size);
}

Bytes Reader::bytes(std::size_t expected) {
    const ByteView part = block(expected);
    return {part.begin(), part.end()};
}

std::string Reader::str() {
    const ByteView part = block();
    return {part.begin(), part.end()};
}

}  // namespace vh::net
