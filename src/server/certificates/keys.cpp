/*
 * Wraps the OpenSSL calls that a certificate order needs: making, reading and writing RSA keys,
 * signing text and building certificate requests. Failed steps go through `require` with a short
 * message, whereas `newKey` and `keyIn` hand back an empty key that the caller must test. Owning
 * pointers free the library's objects when a function ends. `b64` turns binary results into text
 * that fits into JSON.
 */
#include "server/certificates/keys.h"

#include "net/link/crypto.h"
#include "server/certificates/fault.h"

#include <algorithm>
#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

namespace vh::srv::acme {

namespace {

using net::Owned;

// The library allocates the number because `found` starts as null, so it is ours to free. The
// bytes come out big-endian without leading zeros: the exponent 65537 becomes 01 00 01, which
// `b64` spells AQAB.
std::string parameterOf(const Key& key, const char* name) {
    BIGNUM* found = nullptr;
    require(EVP_PKEY_get_bn_param(key.get(), name, &found) == 1, "RSA parameter failed");
    const Owned<BIGNUM, BN_free> number(found);
    Bytes bigEndian(static_cast<std::size_t>(BN_num_bytes(found)));
    BN_bn2bin(found, bigEndian.data());
    return b64(bigEndian);
}

// Frees the stack alone. The extension in it still belongs to `name` in `addNames` and would
// otherwise be freed twice.
void freeList(STACK_OF(X509_EXTENSION) * list) { sk_X509_EXTENSION_free(list); }

void addNames(X509_REQ* request, const std::string& domain) {
    constexpr std::size_t longestCommonName = 64;
    // X.509 allows a common name 64 characters at most. A longer domain stands only in the
    // alternative name below.
    if (domain.size() <= longestCommonName)
        require(
            X509_NAME_add_entry_by_NID(X509_REQ_get_subject_name(request), NID_commonName, MBSTRING_ASC,
                                       viewOf(domain).data(), static_cast<int>(domain.size()), -1, 0) == 1,
            "CSR subject failed");
    const Owned<X509_EXTENSION, X509_EXTENSION_free> name(
        X509V3_EXT_conf_nid(nullptr, nullptr, NID_subject_alt_name, ("DNS:" + domain).c_str()));
    require(name != nullptr, "CSR SAN failed");
    const Owned<STACK_OF(X509_EXTENSION), freeList> list(sk_X509_EXTENSION_new_null());
    require(list && sk_X509_EXTENSION_push(list.get(), name.get()) > 0, "CSR extensions failed");
    require(X509_REQ_add_extensions(request, list.get()) == 1, "CSR signing failed");
}

}  // namespace

std::string b64(ByteView bytes) {
    // Three bytes make four digits, and EVP_EncodeBlock adds a terminating zero. Four bytes need
    // (4 + 2) / 3 * 4 + 1 = 9.
    Bytes digits((bytes.size() + 2) / 3 * 4 + 1);
    const int size = EVP_EncodeBlock(digits.data(), bytes.data(), static_cast<int>(bytes.size()));
    std::string text(digits.begin(), digits.begin() + size);
    std::erase(text, '=');
    std::ranges::replace(text, '+', '-');
    std::ranges::replace(text, '/', '_');
    return text;
}

Key newKey() {
    constexpr std::size_t bits = 2048;
    return Key(EVP_PKEY_Q_keygen(nullptr, nullptr, "RSA", bits));
}

Key keyIn(std::string_view pem) {
    // Without a passphrase the library would ask for one on the terminal.
    char noPassphrase[] = "";
    Key key(PEM_read_bio_PrivateKey(pemReader(pem).get(), nullptr, nullptr, noPassphrase));
    // A failed read leaves its errors in the thread's queue, where a later library call could be
    // blamed for them.
    ERR_clear_error();
    return key;
}

Secret keyPem(const Key& key) {
    const Owned<BIO, BIO_free> wiped(BIO_new(BIO_s_secmem()));
    require(
        wiped && PEM_write_bio_PrivateKey(wiped.get(), key.get(), nullptr, nullptr, 0, nullptr, nullptr) == 1,
        "key serialization failed");
    char* text = nullptr;
    // `text` points into the buffer of `wiped` and is valid only as long as that lives.
    const long size = BIO_get_mem_data(wiped.get(), &text);
    return Secret({text, static_cast<std::size_t>(size)});
}

std::string jwk(const Key& key) {
    // The thumbprint is a digest of this very text, so the order of the members and the lack of
    // spaces must stay.
    return R"({"e":")" + parameterOf(key, "e") + R"(","kty":"RSA","n":")" + parameterOf(key, "n") + R"("})";
}

std::string thumbprint(const Key& key) { return b64(crypto::sha256(viewOf(jwk(key)))); }

Bytes sign(const Key& key, std::string_view text) {
    const Owned<EVP_MD_CTX, EVP_MD_CTX_free> signer(EVP_MD_CTX_new());
    require(signer && EVP_DigestSignInit(signer.get(), nullptr, EVP_sha256(), nullptr, key.get()) == 1,
            "sign initialization failed");
    const ByteView bytes = viewOf(text);
    std::size_t size = 0;
    // Without a buffer the call only reports the largest size. The second call writes the
    // signature and sets the true size.
    require(EVP_DigestSign(signer.get(), nullptr, &size, bytes.data(), bytes.size()) == 1,
            "signature sizing failed");
    Bytes signature(size);
    require(EVP_DigestSign(signer.get(), signature.data(), &size, bytes.data(), bytes.size()) == 1,
            "signature failed");
    signature.resize(size);
    return signature;
}

Bytes signingRequest(const Key& key, const std::string& domain) {
    const Owned<X509_REQ, X509_REQ_free> request(X509_REQ_new());
    require(request && X509_REQ_set_version(request.get(), X509_REQ_VERSION_1) == 1 &&
                X509_REQ_set_pubkey(request.get(), key.get()) == 1,
            "CSR initialization failed");
    // The signature covers the names, so they must be in place before it is made.
    addNames(request.get(), domain);
    require(X509_REQ_sign(request.get(), key.get(), EVP_sha256()) > 0, "CSR signing failed");
    const int size = i2d_X509_REQ(request.get(), nullptr);
    require(size > 0, "CSR encoding failed");
    Bytes der(static_cast<std::size_t>(size));
    // The encoder moves the pointer that it is given past what it wrote, hence a copy.
    std::uint8_t* next = der.data();
    i2d_X509_REQ(request.get(), &next);
    return der;
}

Owned<BIO, BIO_free> pemReader(std::string_view pem) {
    // An empty view may hold a null pointer, which BIO_new_mem_buf refuses.
    Owned<BIO, BIO_free> reader(BIO_new_mem_buf(pem.empty() ? "" : pem.data(), static_cast<int>(pem.size())));
    if (!reader) throw std::bad_alloc();
    return reader;
}

}  // namespace vh::srv::acme
