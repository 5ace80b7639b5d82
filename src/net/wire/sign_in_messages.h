#pragma once

#include "net/wire/message.h"

// How a session begins: Hello, then the sign-in where the server keeps accounts, then Welcome.
namespace vh::net {

struct Hello {
    std::uint32_t protocol = protocolNumber;
    std::string reserved = {};
    std::uint64_t dataHash = 0;  // of the sender's installation
    std::string name;

    static void fields(auto& m, auto& visit) { visit(m.protocol, m.reserved, m.dataHash, m.name); }
};

struct Welcome {
    std::uint32_t clientId = 0;
    std::string name;         // as the others will see it
    std::uint8_t isOpen = 0;  // 1: guests are welcome, so no sign-in was asked for

    static void fields(auto& m, auto& visit) { visit(m.clientId, m.name, m.isOpen); }
};

// Reject and Bye.
struct Farewell {
    std::string reason;

    static void fields(auto& m, auto& visit) { visit(m.reason); }
};

constexpr std::size_t loginBlock = 32;  // the size of a nonce, key, proof or token

// AuthBegin
struct LoginRequest {
    std::string name;
    Bytes clientNonce;

    static void fields(auto& m, auto& visit) { visit(m.name, sized<loginBlock>(m.clientNonce)); }
};

// AuthChallenge
struct LoginChallenge {
    bool isNewAccount = false;  // answered by Register, otherwise by AuthProof
    Bytes salt;
    std::uint32_t iterations = 0;
    Bytes serverNonce;

    static void fields(auto& m, auto& visit) {
        visit(m.isNewAccount, m.salt, m.iterations, sized<loginBlock>(m.serverNonce));
    }
};

// AuthProof
struct LoginProof {
    Bytes proof;

    static void fields(auto& m, auto& visit) { visit(sized<loginBlock>(m.proof)); }
};

// Register
struct Registration {
    Secret storedKey, serverKey;

    static void fields(auto& m, auto& visit) {
        visit(sized<loginBlock>(m.storedKey), sized<loginBlock>(m.serverKey));
    }
};

// TokenSignIn and RevokeToken
struct TokenLogin {
    std::string name;
    Secret token;

    static void fields(auto& m, auto& visit) { visit(m.name, sized<loginBlock>(m.token)); }
};

enum class LoginStatus : std::uint8_t {
    SignedIn,
    Created,
    Refused,
    BadName,
    Throttled,
    NameTaken,
    Unavailable,
};

// AuthResult
struct LoginResult {
    LoginStatus status = LoginStatus::Refused;
    Bytes signature;  // proves that the server knows the account
    std::string text;
    Secret nextToken;  // travels only if there is one
};

inline void put(Writer& writer, const LoginResult& result) {
    PutFields{writer}(result.status, result.signature, result.text);
    if (!result.nextToken.empty()) put(writer, sized<loginBlock>(result.nextToken));
}
inline void get(Reader& reader, LoginResult& result) {
    GetFields{reader}(result.status, result.signature, result.text);
    if (reader.left() > 0) get(reader, sized<loginBlock>(result.nextToken));
}

}  // namespace vh::net
