#pragma once

#include "base/bytes.h"
#include "base/secret.h"

#include <array>
#include <memory>

struct evp_md_ctx_st;

namespace vh::crypto {

// A digest, a MAC, a key or a nonce.
using Hash = std::array<std::uint8_t, 32>;

Hash sha256(ByteView bytes);

// The same digest, of bytes that come in pieces.
class Sha256 {
  public:
    Sha256();

    void update(ByteView bytes);
    Hash final();

  private:
    std::unique_ptr<evp_md_ctx_st, void (*)(evp_md_ctx_st*)> state;
};

Hash hmacSha256(ByteView key, ByteView message);

// No iterations count as one.
Bytes pbkdf2Sha256(std::string_view password, ByteView salt, std::uint32_t iterations, std::size_t outSize);

// From the system's generator for keys. When that fails the first returns false and the second throws.
[[nodiscard]] bool randomBytes(std::span<std::uint8_t> out);
Bytes randomVec(std::size_t size);

// The time that it takes depends on the sizes alone.
bool equalCT(ByteView a, ByteView b);

std::string toHex(ByteView bytes);
// False, with `out` untouched, unless the text is exactly two hexadecimal digits for each of its bytes.
[[nodiscard]] bool fromHex(std::string_view text, std::span<std::uint8_t> out);

using vh::wipe;
inline void wipe(std::span<std::uint8_t> bytes) { wipe(bytes.data(), bytes.size()); }

}  // namespace vh::crypto
