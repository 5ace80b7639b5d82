#pragma once

#include <cstdint>
#include <string>

struct ssl_st;
struct x509_st;

// Asks the issuer's certificate revocation list (CRL) whether a certificate still holds. Lists are remembered
// for up to 6 hours and failures for 10 minutes. Any thread may ask; nothing throws.
namespace vh::net {

enum class RevocationStatus : std::uint8_t { Good, Revoked, Unknown, NotApplicable };

struct RevocationResult {
    RevocationStatus status = RevocationStatus::Good;
    std::string text;
};

// Checks the server of a finished handshake.
RevocationResult checkPeerRevocation(ssl_st* session, int timeoutMs);
RevocationResult checkRevocation(x509_st* certificate, x509_st* issuer, int timeoutMs);

// The first plain HTTP address of a list that covers the certificate for every reason, or empty.
std::string crlUrl(x509_st* certificate);
// Judges one list, which came from `url`, at `now` seconds since 1970.
RevocationResult crlStatus(const std::string& crlDer, x509_st* certificate, x509_st* issuer,
                           const std::string& url, std::int64_t now);

}  // namespace vh::net
