#pragma once

#include "base/bytes.h"
#include "base/secret.h"
#include "net/link/owned.h"

#include <openssl/evp.h>

// The RSA keys of the account and of each certificate, and what is made with them.
namespace vh::srv::acme {

using Key = net::Owned<EVP_PKEY, EVP_PKEY_free>;

// Encodes as base64 for URLs, without padding.
std::string b64(ByteView bytes);

// Both return no key when they fail. The second takes the first private key of the text.
Key newKey();
Key keyIn(std::string_view pem);
// Writes the key as PKCS #8, unencrypted.
Secret keyPem(const Key& key);

// Returns the public half as a JSON Web Key, in the one spelling whose digest is the thumbprint (RFC 7638).
std::string jwk(const Key& key);
std::string thumbprint(const Key& key);

// Signs with RS256.
Bytes sign(const Key& key, std::string_view text);
// Returns a PKCS #10 request for a certificate of this key and this one name, as DER.
Bytes signingRequest(const Key& key, const std::string& domain);

// The library reads PEM from these. The text must outlive the reader.
net::Owned<BIO, BIO_free> pemReader(std::string_view pem);

}  // namespace vh::srv::acme
