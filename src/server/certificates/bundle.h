#pragma once

#include "net/link/owned.h"
#include "server/certificates/dates.h"

#include <openssl/x509.h>

// A bundle is one PEM text: the server's certificate, its issuers, and its private key. Being one file, a
// certificate and its key can never be stored apart.
namespace vh::srv::acme {

using Certificate = net::Owned<X509, X509_free>;

// The first two certificates of a bundle. One that is missing or unreadable is null.
struct Chain {
    Certificate leaf, issuer;
};
Chain bundleChain(std::string_view pem);

// Returns the moment at which a third of the lifetime is left, or half of one below ten days. Throws unless
// the bundle can serve this name now.
UnixTime renewalTime(std::string_view pem, const std::string& domain, UnixTime now);

UnixTime expiryOf(const Certificate& certificate);

// Returns the name by which the authority knows the certificate (RFC 9773), or an empty text for one that
// does not identify its issuer's key.
std::string certId(const Certificate& certificate);

}  // namespace vh::srv::acme
