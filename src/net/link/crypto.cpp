/*
 * Wraps the OpenSSL digest, MAC and key derivation calls, all on one shared SHA-256 algorithm
 * object, and adds random bytes, comparison and hexadecimal text. Failures of the library calls
 * surface as exceptions through `require`, so callers get no half-made result.
 */
#include "net/link/crypto.h"

#include "base/ascii.h"
#include "platform/secure_random.h"

#include <algorithm>
#include <climits>
#include <openssl/crypto.h>
#include <openssl/evp.h>
#include <openssl/hmac.h>

namespace vh::crypto {

namespace {

// A digit's position is its value, which serves `toHex` and `fromHex` alike.
constexpr std::string_view hexDigits = "0123456789abcdef";

// With sound arguments the library fails only when memory runs out.
void require(bool done) {
    if (!done) throw std::bad_alloc();
}

// Looked up once: the library would search its providers at every digest.
const EVP_MD* algorithm() {
    static const EVP_MD* const found = EVP_MD_fetch(nullptr, "SHA256", nullptr);
    return found;
}

// The library takes a null pointer for "no key given", not for an empty one.
const std::uint8_t* pointerTo(ByteView bytes) {
    static constexpr std::uint8_t nothing = 0;
    return bytes.empty() ? &nothing : bytes.data();
}

}  // namespace

Sha256::Sha256() : state(EVP_MD_CTX_new(), EVP_MD_CTX_free) {
    // If this throws, the member `state` is already built and frees the context.
    require(state && EVP_DigestInit_ex(state.get(), algorithm(), nullptr));
}

void Sha256::update(ByteView bytes) { require(EVP_DigestUpdate(state.get(), bytes.data(), bytes.size())); }

// Ends the computation: the object takes no further `update` and gives no second digest.
Hash Sha256::final() {
    Hash digest;
    require(EVP_DigestFinal_ex(state.get(), digest.data(), nullptr));
    return digest;
}

Hash sha256(ByteView bytes) {
    Sha256 hash;
    hash.update(bytes);
    return hash.final();
}

Hash hmacSha256(ByteView key, ByteView message) {
    Hash mac;
    require(HMAC(algorithm(), pointerTo(key), static_cast<int>(key.size()), pointerTo(message),
                 message.size(), mac.data(), nullptr));
    return mac;
}

Bytes pbkdf2Sha256(std::string_view password, ByteView salt, std::uint32_t iterations, std::size_t outSize) {
    if (salt.size() > INT_MAX - 4) throw std::length_error("pbkdf2Sha256: salt too long");
    Bytes key(outSize);
    // The library takes a signed int. Zero becomes 1, and counts above `INT_MAX` are capped, so
    // the cast cannot turn negative.
    const int rounds = static_cast<int>(std::clamp<std::uint32_t>(iterations, 1, INT_MAX));
    // An empty key is returned without asking the library for zero bytes.
    require(key.empty() || PKCS5_PBKDF2_HMAC(password.data(), static_cast<int>(password.size()),
                                             pointerTo(salt), static_cast<int>(salt.size()), rounds,
                                             algorithm(), static_cast<int>(key.size()), key.data()));
    return key;
}

bool randomBytes(std::span<std::uint8_t> out) { return platform::secureRandom(out); }

Bytes randomVec(std::size_t size) {
    Bytes bytes(size);
    if (!randomBytes(bytes)) throw std::runtime_error("the OS random number generator is unavailable");
    return bytes;
}

bool equalCT(ByteView a, ByteView b) {
    // Sizes are compared first, since the library call reads `a.size()` bytes from both. It does
    // not stop at the first difference.
    return a.size() == b.size() && CRYPTO_memcmp(pointerTo(a), pointerTo(b), a.size()) == 0;
}

std::string toHex(ByteView bytes) {
    std::string text;
    text.reserve(2 * bytes.size());
    // The high half comes first: 0x3C becomes "3c".
    for (const std::uint8_t byte : bytes) text += {hexDigits[byte >> 4], hexDigits[byte & 15]};
    return text;
}

bool fromHex(std::string_view text, std::span<std::uint8_t> out) {
    // Gives `npos` for a character that is no digit. Lowering first lets capitals through.
    const auto valueOf = [](char digit) { return hexDigits.find(lowered(digit)); };
    const auto isDigit = [&](char digit) { return valueOf(digit) != hexDigits.npos; };
    // The whole text is checked before the first byte is written, which is what leaves `out`
    // untouched on failure.
    if (text.size() != 2 * out.size() || !std::ranges::all_of(text, isDigit)) return false;
    for (std::size_t i = 0; i < out.size(); ++i)
        out[i] = static_cast<std::uint8_t>(valueOf(text[2 * i]) << 4 | valueOf(text[2 * i + 1]));
    return true;
}

}  // namespace vh::crypto
