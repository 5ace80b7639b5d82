/*
 * Keeps a server's certificate current. The constructor checks the settings and loads the stored
 * certificate and retry state; after that, each pass first updates the renewal schedule and then
 * places an order if both the renewal time and the retry time have come. A new certificate is
 * stored and then swapped in, while a failed order sets a later retry time that is also saved for
 * a restart. The schedule belongs to the thread that calls `pass`, and only the TLS context is
 * shared with others, under the mutex.
 */
#include "server/certificates/keeper.h"

#include "base/report.h"
#include "base/strings.h"
#include "net/link/revocation.h"
#include "server/certificates/fault.h"
#include "server/certificates/https.h"
#include "server/certificates/order.h"
#include "server/certificates/renewal.h"

#include <algorithm>
#include <cinttypes>

namespace vh::srv::acme {

namespace {

// This runs while the first member is initialised, so bad settings throw before the state folder
// is touched.
const AcmeOptions& checked(const AcmeOptions& options) {
    constexpr std::size_t longestEmail = 254;
    require(options.termsAgreed, "--acme-agree-tos is required");
    require(validDomain(options.domain), "use one lowercase public DNS hostname (no wildcard, IP or scheme)");
    require(options.email.size() <= longestEmail && options.email.find_first_of("\r\n") == std::string::npos,
            "invalid account email");
    require(!options.stateFolder.empty(), "ACME state directory required");
    // Called only because it throws for an address that is not plain HTTPS; the result is not
    // needed.
    url(options.directory);
    return options;
}

}  // namespace

bool validDomain(std::string_view domain) {
    constexpr std::size_t longestName = 253, longestLabel = 63;
    const auto holdsOnly = [&](std::string_view allowed) {
        return domain.find_first_not_of(allowed) == domain.npos;
    };
    const auto isLabel = [](std::string_view label) {
        return label.size() <= longestLabel && !label.starts_with('-') && !label.ends_with('-');
    };
    const std::vector<std::string_view> labels = piecesOf(domain, '.');
    // Two dots call for three labels, so "a..b" is refused when its empty piece is missing from
    // the list.
    const bool noneIsEmpty = std::ssize(labels) == std::ranges::count(domain, '.') + 1;
    // The last condition refuses names made only of digits and dots, and with them every IPv4
    // address, which would otherwise pass as four labels.
    return domain.size() <= longestName && labels.size() >= 2 && noneIsEmpty &&
           std::ranges::all_of(labels, isLabel) && holdsOnly("abcdefghijklmnopqrstuvwxyz0123456789-.") &&
           !holdsOnly("0123456789.");
}

Keeper::Keeper(const AcmeOptions& settings, StopToken token)
    : options(checked(settings)), stop(std::move(token)), folder(options), retry(folder.readRetry()) {
    loadStored();
    // Without this line an operator who has mended the fault and restarts would see nothing happen.
    if (retry.next > std::max(unixNow(), held.renewAt))
        logLine(
            "ACME: an earlier attempt failed, so the next waits until %s; to try at once, remove %s and "
            "restart",
            utcText(retry.next).c_str(), folder.nameOf(state_file::retry).c_str());
}

std::shared_ptr<net::TlsContext> Keeper::context() const {
    // The lock covers just the copying of the pointer. The caller's copy keeps its context alive
    // after a later swap.
    const std::lock_guard lock(mutex);
    return tls;
}

void Keeper::pass(UnixTime now) {
    const auto start = std::chrono::steady_clock::now();
    // Polling comes first because it may bring the renewal forward to now, and the order then
    // follows in the same pass.
    if (held.chain.leaf && now >= held.nextPoll) pollRenewal(now);
    if (isStopped(stop) || now < held.renewAt || now < retry.next) return;
    try {
        issue();
    } catch (const std::exception& fault) {
        // `now` dates from the start of the pass, so the time spent is added and the wait counts
        // from the failure. A pass begun at 1000 that fails after 90 seconds counts from 1090.
        const auto spent = std::chrono::floor<std::chrono::seconds>(std::chrono::steady_clock::now() - start);
        // An order cut short by a stop is no failure and must not delay the next start.
        if (!isStopped(stop)) recordFailure(fault, now + spent.count());
    }
}

void Keeper::loadStored() {
    const Secret bundle = folder.read(state_file::bundle);
    if (bundle.empty()) return;
    try {
        const UnixTime renewAt = renewalTime(bundle.view(), options.domain, unixNow());
        // The TLS context is built before `install` runs, so a bundle that it refuses changes
        // nothing.
        install(bundle, net::TlsContext::serverPem(bundle.view(), bundle.view()), renewAt);
        logLine("ACME: stored certificate for %s is valid until %s", options.domain.c_str(),
                utcText(expiryOf(held.chain.leaf)).c_str());
    } catch (const std::exception& fault) {
        // After a refused bundle the renewal time is still 0, so an order is due as soon as the
        // retry time allows.
        logLine("ACME: stored certificate unavailable: %s", fault.what());
    }
}

// Open connections keep the context that they began with.
void Keeper::install(const Secret& bundle, std::shared_ptr<net::TlsContext> next, UnixTime renewAt) {
    // The reset also drops the old certificate's advice and sets the next poll to 0, so the new
    // certificate is asked about in the next pass.
    held = {};
    held.chain = bundleChain(bundle.view());
    held.id = certId(held.chain.leaf);
    held.renewAt = held.lifetimeRenewAt = renewAt;
    const std::lock_guard lock(mutex);
    // The old context moves into the parameter, which is destroyed after the lock. Freeing it
    // therefore does not hold up `context`.
    tls.swap(next);
}

void Keeper::pollRenewal(UnixTime now) {
    // Set before anything can fail, and needed when there is no id to ask about. Advice replaces
    // it with the authority's own interval, and a failure with one hour.
    held.nextPoll = now + usualPollInterval;
    try {
        if (!held.id.empty()) followAdvice(now);
    } catch (const std::exception& fault) {
        held.nextPoll = now + hour;
        if (!isStopped(stop)) logLine("ACME: renewal information unavailable: %.500s", fault.what());
    }
    // This must follow the advice, which overwrites the renewal time and would undo an immediate
    // renewal.
    if (held.chain.issuer && !isStopped(stop)) renewIfRevoked(now);
}

void Keeper::followAdvice(UnixTime now) {
    const Advice advice = askAdvice(options.directory, held.id, expiryOf(held.chain.leaf), now, stop);
    held.nextPoll = now + advice.askAgainIn;
    // Advice that is offered but has no usable time leaves the earlier schedule in force. Where
    // none is offered, the code below clears the old advice and returns to the time derived from
    // the certificate's lifetime.
    if (advice.offered && !advice.renewAt)
        return logLine("ACME: renewal information unusable (HTTP %d); keeping current schedule",
                       advice.status);
    if (advice.renewAt && advice.renewAt != held.advisedAt)
        logLine("ACME: renewal information schedules renewal at %s%s%.500s", utcText(*advice.renewAt).c_str(),
                advice.explanation.empty() ? "" : "; CA explanation: ", advice.explanation.c_str());
    held.advisedAt = advice.renewAt;
    held.renewAt = advice.renewAt.value_or(held.lifetimeRenewAt);
}

void Keeper::renewIfRevoked(UnixTime now) {
    const auto verdict =
        net::checkRevocation(held.chain.leaf.get(), held.chain.issuer.get(), revocationLimitMs);
    // A renewal that is already due needs no second message and keeps its time.
    if (verdict.status != net::RevocationStatus::Revoked || held.renewAt <= now) return;
    logLine("ACME: current certificate is revoked; renewing now");
    held.renewAt = now;
}

// A damaged key is never replaced, since the account would be lost with it.
Key Keeper::accountKey() const {
    const Secret stored = folder.read(state_file::accountKey);
    Key key = stored.empty() ? newKey() : keyIn(stored.view());
    require(key != nullptr, "cannot load/create account key");
    // A new key is saved before it is returned, and so before an account is opened with it. If
    // saving fails, no order is placed.
    if (stored.empty()) folder.save(state_file::accountKey, keyPem(key).view());
    return key;
}

// The bundle is checked before it is stored, and stored before it serves: a restart finds what was in
// service.
void Keeper::issue() {
    logLine("ACME: obtaining certificate for %s", options.domain.c_str());
    const Secret bundle =
        orderCertificate(options, accountKey(), held.advisedAt ? held.id : std::string(), stop);
    // The order may have taken minutes, so the clock is read again.
    const UnixTime received = unixNow();
    const UnixTime renewAt = renewalTime(bundle.view(), options.domain, received);
    // Without this check such a certificate would be installed and ordered anew in every pass.
    require(received < renewAt, "issued certificate already due for renewal");
    std::shared_ptr<net::TlsContext> next = net::TlsContext::serverPem(bundle.view(), bundle.view());
    folder.save(state_file::bundle, bundle.view());
    install(bundle, std::move(next), renewAt);
    retry = {};
    // Saved as well, so that a restart does not find the wait of an earlier failure.
    folder.saveRetry(retry);
    logLine("ACME: certificate installed; existing game connections retained");
}

void Keeper::recordFailure(const std::exception& fault, UnixTime now) {
    // Only a RetryError carries a wait that the authority asked for; other faults pass 0 to
    // `backoff`.
    const auto* const refusal = dynamic_cast<const RetryError*>(&fault);
    const UnixTime wait = backoff(retry.failures, refusal ? refusal->seconds : 0);
    // Memory is updated before the disk, so the wait holds in this process even if it cannot be
    // saved.
    retry = {retry.failures + 1, now + wait};
    logLine("ACME: %.500s; retaining any existing certificate, retry in %" PRId64 " seconds", fault.what(),
            wait);
    try {
        folder.saveRetry(retry);
    } catch (const std::exception& unsaved) {
        logLine("ACME: cannot save retry state: %s", unsaved.what());
    }
}

}  // namespace vh::srv::acme
