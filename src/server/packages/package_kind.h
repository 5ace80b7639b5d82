#pragma once

#include "net/link/messages.h"

#include <array>
#include <cstdint>

namespace vh::srv {

// A room has up to two packages, which travel in the same way under different messages.
enum class PackageKind : std::uint8_t { Map, Mods };

// The mods come first wherever both are sent, because a map may need them.
inline constexpr std::array<PackageKind, 2> packageKinds = {PackageKind::Mods, PackageKind::Map};

template <class Value>
struct PerKind {
    Value map = {}, mods = {};

    constexpr Value& operator[](PackageKind kind) { return kind == PackageKind::Map ? map : mods; }
    constexpr const Value& operator[](PackageKind kind) const {
        return kind == PackageKind::Map ? map : mods;
    }
};

struct PackageTerms {
    const char* noun;
    const char* adjective;
    net::Msg offer, request, chunk, refused;
};

inline constexpr PerKind<PackageTerms> packageTerms = {
    {"map", "map", net::Msg::MapOffer, net::Msg::MapRequest, net::Msg::MapChunk, net::Msg::MapRefused},
    {"game mod", "game-mod", net::Msg::ModOffer, net::Msg::ModRequest, net::Msg::ModChunk,
     net::Msg::ModRefused},
};

}  // namespace vh::srv
