#include "server/certificates/bundle.h"

#include "server/certificates/fault.h"
#include "server/certificates/keys.h"

#include <ctime>
#include <openssl/err.h>
#include <openssl/pem.h>
#include <openssl/x509v3.h>

namespace vh::srv::acme {

namespace {

UnixTime timeOf(const ASN1_TIME* stamp, const char* fault) {
    std::tm t{};
    require(ASN1_TIME_to_tm(stamp, &t) == 1, fault);
    const auto time = unixTime({t.tm_year + 1900, t.tm_mon + 1, t.tm_mday, t.tm_hour, t.tm_min, t.tm_sec});
    require(time.has_value(), fault);
    return *time;
}

ByteView bytesOf(const ASN1_STRING* text) {
    return {ASN1_STRING_get0_data(text), static_cast<std::size_t>(ASN1_STRING_length(text))};
}

// Returns the content of the number's DER form, which keeps a zero byte before a high first bit.
Bytes contentOf(const ASN1_INTEGER* number) {
    const int size = i2d_ASN1_INTEGER(number, nullptr);
    if (size <= 2) return {};
    Bytes der(static_cast<std::size_t>(size));
    std::uint8_t* next = der.data();
    i2d_ASN1_INTEGER(number, &next);
    constexpr int longForm = 0x80;
    const int headSize = 2 + (der[1] >= longForm ? der[1] - longForm : 0);
    return headSize < size ? Bytes(der.begin() + headSize, der.end()) : Bytes();
}

}  // namespace

Chain bundleChain(std::string_view pem) {
    const auto reader = pemReader(pem);
    char noPassphrase[] = "";
    Chain chain;
    chain.leaf.reset(PEM_read_bio_X509(reader.get(), nullptr, nullptr, noPassphrase));
    if (chain.leaf) chain.issuer.reset(PEM_read_bio_X509(reader.get(), nullptr, nullptr, noPassphrase));
    ERR_clear_error();
    return chain;
}

UnixTime renewalTime(std::string_view pem, const std::string& domain, UnixTime now) {
    constexpr UnixTime tenDays = 10 * 86400;
    const Certificate leaf = bundleChain(pem).leaf;
    const Key key = keyIn(pem);
    require(leaf && key && X509_check_private_key(leaf.get(), key.get()) == 1 &&
                X509_check_host(leaf.get(), domain.data(), domain.size(), X509_CHECK_FLAG_NO_WILDCARDS,
                                nullptr) == 1,
            "certificate identity/key mismatch");
    const UnixTime start = timeOf(X509_get0_notBefore(leaf.get()), "invalid certificate lifetime");
    const UnixTime expiry = expiryOf(leaf), lifetime = expiry - start;
    require(start <= now && now < expiry, "certificate not currently valid");
    return expiry - lifetime / (lifetime >= tenDays ? 3 : 2);
}

UnixTime expiryOf(const Certificate& certificate) {
    return timeOf(X509_get0_notAfter(certificate.get()), "invalid certificate expiry");
}

std::string certId(const Certificate& certificate) {
    const ASN1_OCTET_STRING* const issuerKey = X509_get0_authority_key_id(certificate.get());
    const Bytes serial = contentOf(X509_get0_serialNumber(certificate.get()));
    if (!issuerKey || bytesOf(issuerKey).empty() || serial.empty()) return {};
    return b64(bytesOf(issuerKey)) + '.' + b64(serial);
}

}  // namespace vh::srv::acme
