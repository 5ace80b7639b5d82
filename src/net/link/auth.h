#pragma once

#include "net/link/crypto.h"

// Signing in without ever sending or storing the password, in the manner of SCRAM-SHA-256 (RFC 7677). Each
// side proves over one message, which holds fresh nonces of both, that it knows its keys.
namespace vh::auth {

// What the client makes of the password. They live only while it signs in.
struct Keys {
    crypto::Hash clientKey = {}, storedKey = {}, serverKey = {};

    ~Keys() { wipe(this, sizeof *this); }
};

// What the server keeps for an account. It is not enough to sign in with.
struct Credential {
    std::uint32_t iterations = 0;
    Bytes salt;
    crypto::Hash storedKey = {}, serverKey = {};
    bool operator==(const Credential&) const = default;
};

// Slow on purpose: about 0.13 s for 600,000 iterations.
Keys deriveKeys(std::string_view password, ByteView salt, std::uint32_t iterations);
Credential makeCredential(const Keys& keys, ByteView salt, std::uint32_t iterations);

// The message that both sides sign. The name goes in as the client sent it.
Bytes authMessage(std::string_view name, ByteView clientNonce, ByteView serverNonce, ByteView salt,
                  std::uint32_t iterations);
crypto::Hash clientProof(const Keys& keys, ByteView message);
bool verifyClientProof(const Credential& credential, ByteView message, ByteView proof);
crypto::Hash serverSignature(ByteView serverKey, ByteView message);

// After a refusal `why` holds a sentence for the player.
bool validUsername(std::string_view name, std::string* why = nullptr);
bool validPassword(std::string_view password, std::string* why = nullptr);

// The key of an account: names that differ only in the case of A to Z are one.
std::string foldUsername(std::string_view name);

// What the server stores in place of a session token. A new password makes all of them worthless.
crypto::Hash tokenHash(const Credential& credential, std::string_view name, ByteView token);

}  // namespace vh::auth
