/*
 * Does the computing for a sign-in by password, checks names and passwords, and hashes session
 * tokens. `deriveKeys` makes three keys, and `makeCredential` keeps the two that the server needs.
 * Both sides build the same `authMessage`: the client hides its client key under a MAC of it,
 * `verifyClientProof` uncovers that key and compares its hash with the stored one, and
 * `serverSignature` is the server's answer over the same bytes.
 */
#include "net/link/auth.h"

#include "base/ascii.h"

#include <algorithm>

namespace vh::auth {

namespace {

using crypto::Hash;
using crypto::hmacSha256;

void append(Bytes& message, ByteView bytes) { message.insert(message.end(), bytes.begin(), bytes.end()); }

// High byte first, unlike the rest of the protocol.
void appendNumber(Bytes& message, std::size_t number) {
    // 300 becomes the four bytes 0, 0, 1, 44.
    for (int shift = 24; shift >= 0; shift -= 8)
        message.push_back(static_cast<std::uint8_t>(number >> shift));
}

// Hides the client key in a proof, and uncovers it again.
Hash masked(ByteView key, const Hash& storedKey, ByteView message) {
    Hash result = hmacSha256(storedKey, message);
    // XOR undoes itself, so the same stored key and message turn the key into the proof and the
    // proof back into the key. `key` must hold at least as many bytes as a `Hash`.
    for (std::size_t i = 0; i < result.size(); ++i) result[i] ^= key[i];
    return result;
}

bool isLetterOrDigit(char c) { return (lowered(c) >= 'a' && lowered(c) <= 'z') || (c >= '0' && c <= '9'); }

bool refuse(std::string* why, const char* reason) {
    if (why) *why = reason;
    return false;
}

}  // namespace

Keys deriveKeys(std::string_view password, ByteView salt, std::uint32_t iterations) {
    Bytes salted = crypto::pbkdf2Sha256(password, salt, iterations, sizeof(Hash));
    Keys keys;
    keys.clientKey = hmacSha256(salted, viewOf("Client Key"));
    keys.storedKey = crypto::sha256(keys.clientKey);
    keys.serverKey = hmacSha256(salted, viewOf("Server Key"));
    // All three keys follow from the salted password, so it must not linger in memory.
    crypto::wipe(salted);
    return keys;
}

Credential makeCredential(const Keys& keys, ByteView salt, std::uint32_t iterations) {
    return {iterations, Bytes(salt.begin(), salt.end()), keys.storedKey, keys.serverKey};
}

Bytes authMessage(std::string_view name, ByteView clientNonce, ByteView serverNonce, ByteView salt,
                  std::uint32_t iterations) {
    Bytes message;
    for (const ByteView field :
         {viewOf("VH-SCRAM-SHA-256-v1"), viewOf(name), clientNonce, serverNonce, salt}) {
        // The length in front fixes where each field ends; otherwise \"ab\" with \"c\" would give
        // the same bytes as \"a\" with \"bc\".
        appendNumber(message, field.size());
        append(message, field);
    }
    appendNumber(message, iterations);
    return message;
}

Hash clientProof(const Keys& keys, ByteView message) {
    return masked(keys.clientKey, keys.storedKey, message);
}

bool verifyClientProof(const Credential& credential, ByteView message, ByteView proof) {
    // `masked` reads a full hash from the proof, so a shorter one must be turned away first.
    if (proof.size() != sizeof(Hash)) return false;
    Hash clientKey = masked(proof, credential.storedKey, message);
    const Hash storedKey = crypto::sha256(clientKey);
    crypto::wipe(clientKey);
    return crypto::equalCT(storedKey, credential.storedKey);
}

Hash serverSignature(ByteView serverKey, ByteView message) { return hmacSha256(serverKey, message); }

bool validUsername(std::string_view name, std::string* why) {
    const auto isAllowed = [](char c) { return isLetterOrDigit(c) || c == '_' || c == '-' || c == '.'; };
    // The length is checked before `front()`, which an empty name does not have.
    if (name.size() < 3) return refuse(why, "that name is too short (3 characters minimum)");
    if (name.size() > 20) return refuse(why, "that name is too long (20 characters maximum)");
    if (!isLetterOrDigit(name.front())) return refuse(why, "a name has to start with a letter or a number");
    return std::ranges::all_of(name, isAllowed) ||
           refuse(why, "a name can only use letters, numbers, and _ - .");
}

bool validPassword(std::string_view password, std::string* why) {
    // The byte is unsigned, so the bytes of UTF-8 text from 0x80 up do not pass for negative
    // values below 0x20.
    const auto isControl = [](std::uint8_t byte) { return byte < 0x20 || byte == 0x7f; };
    if (password.size() < 8) return refuse(why, "that password is too short (8 characters minimum)");
    if (password.size() > 128) return refuse(why, "that password is too long (128 characters maximum)");
    return std::ranges::none_of(viewOf(password), isControl) ||
           refuse(why, "that password contains a character that can't be used");
}

std::string foldUsername(std::string_view name) { return lowered(name); }

Hash tokenHash(const Credential& credential, std::string_view name, ByteView token) {
    // The fixed label keeps this use of the stored key apart from the proofs, which are made with
    // the same key.
    Secret input("VH-sign-in-token-v1");
    input.append({reinterpret_cast<const char*>(token.data()), token.size()});
    input.append(foldUsername(name));
    return hmacSha256(credential.storedKey, viewOf(input.view()));
}

}  // namespace vh::auth
