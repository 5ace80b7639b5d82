#include "net/link/revocation.h"

#include "net/link/crl_fetch.h"
#include "net/link/owned.h"

#include <algorithm>
#include <ctime>
#include <map>
#include <mutex>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>
#include <optional>
#include <vector>

namespace vh::net {

namespace {

using Crl = Owned<X509_CRL, X509_CRL_free>;

// In seconds.
constexpr std::int64_t clockTolerance = 300;
constexpr std::int64_t shortestKeep = 60, longestKeep = 6 * 3600, failureKeep = 600;

struct Cached {
    std::string crlDer;  // empty after a failure
    std::string error;
    std::int64_t expiry = 0;
};

// The lock is never held during a download: of two threads that fetch the same list, the later one wins.
class Cache {
  public:
    std::optional<Cached> find(const std::string& url, std::int64_t now) {
        const std::lock_guard lock(mutex);
        const auto found = lists.find(url);
        if (found == lists.end() || now >= found->second.expiry) return std::nullopt;
        return found->second;
    }

    void store(const std::string& url, const Cached& list) {
        const std::lock_guard lock(mutex);
        if (lists.size() >= capacity) lists.clear();
        lists[url] = list;
    }

  private:
    static constexpr std::size_t capacity = 32;
    std::mutex mutex;
    std::map<std::string, Cached> lists;
};

Crl decoded(const std::string& der) {
    const auto* const begin = reinterpret_cast<const unsigned char*>(der.data());
    const unsigned char* next = begin;
    Crl crl(d2i_X509_CRL(nullptr, &next, static_cast<long>(der.size())));
    return next == begin + der.size() ? std::move(crl) : nullptr;
}

std::vector<std::string> addressesOf(const DIST_POINT_NAME* point) {
    constexpr int fullName = 0;
    std::vector<std::string> addresses;
    if (!point || point->type != fullName) return addresses;
    for (int i = 0; i < sk_GENERAL_NAME_num(point->name.fullname); ++i) {
        const GENERAL_NAME* const name = sk_GENERAL_NAME_value(point->name.fullname, i);
        if (name->type != GEN_URI) continue;
        const ASN1_STRING* const text = name->d.uniformResourceIdentifier;
        addresses.emplace_back(reinterpret_cast<const char*>(text->data),
                               static_cast<std::size_t>(text->length));
    }
    return addresses;
}

// Negative when `time` lies before `now`. Nothing when it is missing or malformed.
std::optional<std::int64_t> secondsUntil(const ASN1_TIME* time, std::int64_t now) {
    const Owned<ASN1_TIME, ASN1_TIME_free> from(ASN1_TIME_set(nullptr, static_cast<std::time_t>(now)));
    int days = 0, seconds = 0;
    if (!time || !from || ASN1_TIME_diff(&days, &seconds, from.get(), time) != 1) return std::nullopt;
    return std::int64_t{days} * 86400 + seconds;
}

bool isCurrent(const X509_CRL* crl, std::int64_t now) {
    const auto issued = secondsUntil(X509_CRL_get0_lastUpdate(crl), now);
    const auto due = secondsUntil(X509_CRL_get0_nextUpdate(crl), now);
    return issued && due && *issued<clockTolerance&& * due> - clockTolerance;
}

// A list that may not cover the certificate says nothing by leaving it out.
const char* scopeFault(const X509_CRL* crl, const std::string& url) {
    constexpr int absent = -1, repeated = -2;
    int found = absent;
    const Owned<ISSUING_DIST_POINT, ISSUING_DIST_POINT_free> scope(static_cast<ISSUING_DIST_POINT*>(
        X509_CRL_get_ext_d2i(crl, NID_issuing_distribution_point, &found, nullptr)));
    if (found == repeated) return "duplicate CRL scope";
    if (!scope) return found == absent ? nullptr : "malformed CRL scope";
    if (scope->onlyCA > 0 || scope->onlyattr > 0 || scope->onlysomereasons || scope->indirectCRL > 0)
        return "CRL scope excludes this certificate";
    if (scope->distpoint && std::ranges::count(addressesOf(scope->distpoint), url) == 0)
        return "CRL distribution point mismatch";
    return nullptr;
}

const char* listFault(X509_CRL* crl, X509* certificate, X509* issuer, const std::string& url,
                      std::int64_t now) {
    if (!crl) return "malformed CRL";
    const X509_NAME* const authority = X509_get_subject_name(issuer);
    if (X509_NAME_cmp(X509_CRL_get_issuer(crl), authority) != 0 ||
        X509_NAME_cmp(X509_get_issuer_name(certificate), authority) != 0)
        return "CRL issuer mismatch";
    if (!(X509_get_key_usage(issuer) & KU_CRL_SIGN)) return "issuer may not sign CRLs";
    EVP_PKEY* const key = X509_get0_pubkey(issuer);
    if (!key || X509_CRL_verify(crl, key) != 1) return "CRL signature invalid";
    if (!isCurrent(crl, now)) return "CRL is not current";
    if (X509_CRL_get_ext_by_NID(crl, NID_delta_crl, -1) >= 0) return "delta CRL";
    return scopeFault(crl, url);
}

Cached download(const std::string& url, X509* certificate, X509* issuer, int timeoutMs, std::int64_t now) {
    Cached list;
    if (!fetchCrl(url, timeoutMs, list.crlDer, list.error)) return {{}, list.error, now + failureKeep};
    const RevocationResult judged = crlStatus(list.crlDer, certificate, issuer, url, now);
    if (judged.status == RevocationStatus::Unknown) return {{}, judged.text, now + failureKeep};
    const auto due = secondsUntil(X509_CRL_get0_nextUpdate(decoded(list.crlDer).get()), now);
    list.expiry = now + std::clamp(due.value_or(longestKeep), shortestKeep, longestKeep);
    return list;
}

}  // namespace

RevocationResult checkPeerRevocation(SSL* session, int timeoutMs) {
    STACK_OF(X509)* const chain = SSL_get0_verified_chain(session);
    if (sk_X509_num(chain) < 2) return {RevocationStatus::NotApplicable, "self-issued peer"};
    return checkRevocation(sk_X509_value(chain, 0), sk_X509_value(chain, 1), timeoutMs);
}

RevocationResult checkRevocation(X509* certificate, X509* issuer, int timeoutMs) {
    static Cache& cache = *new Cache;  // kept for calls that outlast the program's statics
    if (!certificate || !issuer) return {RevocationStatus::NotApplicable, "no issuer"};
    const std::string url = crlUrl(certificate);
    if (url.empty()) return {RevocationStatus::NotApplicable, "no CRL distribution point"};

    const std::int64_t now = std::time(nullptr);
    std::optional<Cached> list = cache.find(url, now);
    if (!list) {
        list = download(url, certificate, issuer, timeoutMs, now);
        cache.store(url, *list);
    }
    RevocationResult result = list->crlDer.empty() ? RevocationResult{RevocationStatus::Unknown, list->error}
                                                   : crlStatus(list->crlDer, certificate, issuer, url, now);
    if (!result.text.empty()) result.text = url + ": " + result.text;
    return result;
}

std::string crlUrl(X509* certificate) {
    const Owned<CRL_DIST_POINTS, CRL_DIST_POINTS_free> points(static_cast<CRL_DIST_POINTS*>(
        X509_get_ext_d2i(certificate, NID_crl_distribution_points, nullptr, nullptr)));
    for (int i = 0; i < sk_DIST_POINT_num(points.get()); ++i) {
        const DIST_POINT* const point = sk_DIST_POINT_value(points.get(), i);
        if (point->reasons || point->CRLissuer) continue;
        for (const std::string& address : addressesOf(point->distpoint))
            if (address.starts_with("http://")) return address;
    }
    return {};
}

RevocationResult crlStatus(const std::string& crlDer, X509* certificate, X509* issuer, const std::string& url,
                           std::int64_t now) {
    const Crl crl = decoded(crlDer);
    if (const char* const fault = listFault(crl.get(), certificate, issuer, url, now)) {
        ERR_clear_error();
        return {RevocationStatus::Unknown, fault};
    }
    // 2 would stand for an entry that takes an earlier one back.
    constexpr int listed = 1;
    X509_REVOKED* entry = nullptr;
    if (X509_CRL_get0_by_cert(crl.get(), &entry, certificate) != listed) return {};
    return {RevocationStatus::Revoked, "certificate is revoked"};
}

}  // namespace vh::net
