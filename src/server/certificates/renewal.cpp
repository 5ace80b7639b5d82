/*
 * Works out when to renew a certificate and how long to wait after a failed attempt. `askAdvice`
 * finds the renewal service in the authority's directory, asks it about one certificate, and has
 * `ariTime` turn the suggested window into a moment. `backoff` stands apart and needs no network.
 */
#include "server/certificates/renewal.h"

#include "net/link/crypto.h"
#include "server/certificates/client.h"
#include "server/certificates/fault.h"

#include <algorithm>

namespace vh::srv::acme {

namespace {

constexpr int minute = 60;

std::string explanationIn(std::string_view body) {
    const Json page = json(body).value("explanationURL", Json());
    return page.is_string() ? page.get<std::string>() : std::string();
}

// Returns an empty text for an authority that has no such service.
std::string adviceService(const std::string& directory, const StopToken& stop) {
    const Response listing = https(directory, Method::Get, {}, stop);
    require(listing.status == 200, "CA directory unavailable");
    const Json services = json(listing.body);
    const auto found = services.find("renewalInfo");
    if (found == services.end() || !found->is_string()) return {};
    const std::string address = *found;
    requireSameOrigin(address, directory);
    // The caller appends the id directly, so the address must end with a slash.
    return address.ends_with('/') ? address : address + '/';
}

}  // namespace

Advice askAdvice(const std::string& directory, const std::string& id, UnixTime expiry, UnixTime now,
                 const StopToken& stop) {
    Advice advice;
    const std::string service = adviceService(directory, stop);
    // The defaults stand here: nothing offered, and the next question in a day.
    if (service.empty()) return advice;
    const Response answer = https(service + id, Method::Get, {}, stop);
    advice.offered = true;
    advice.status = answer.status;
    if (answer.status == 200) advice.renewAt = ariTime(answer.body, id, expiry, now);
    if (advice.renewAt) advice.explanation = explanationIn(answer.body);
    // A useful answer passes six hours to `retryAfter`, any other an hour. The result is held
    // between a minute and a day, so 5 seconds become 60.
    advice.askAgainIn =
        std::clamp(retryAfter(answer, advice.renewAt ? usualPollInterval : hour, now), minute, day);
    return advice;
}

std::optional<UnixTime> ariTime(std::string_view body, const std::string& id, UnixTime expiry,
                                UnixTime now) try {
    const Json window = json(body).at("suggestedWindow");
    // A date that cannot be read makes `value` throw, which ends in the empty result below.
    const UnixTime start = rfc3339(window.at("start").get<std::string>()).value();
    const UnixTime end = std::min(expiry, rfc3339(window.at("end").get<std::string>()).value());
    if (start >= end) return {};
    const crypto::Hash digest = crypto::sha256(viewOf(id));
    std::uint64_t draw = 0;
    for (const std::uint8_t byte : std::span(digest).first<sizeof draw>()) draw = draw << 8 | byte;
    // Both ends of the window can be drawn. With a window from 1000 to 1099 and a draw of 250, the
    // moment is 1000 + 250 % 100 = 1050, or now if that is later.
    return std::max(now, start + static_cast<UnixTime>(draw % static_cast<std::uint64_t>(end - start + 1)));
} catch (const std::exception&) {
    return {};
}

UnixTime backoff(unsigned earlierFailures, int asked) {
    constexpr std::array waits = {minute, 10 * minute, 100 * minute, day};
    // The count excludes the failure at hand: 0 waits 60 seconds, 1 waits 600, and 3 or more a
    // day. A longer `asked` wins.
    const UnixTime wait = std::max(asked, waits[std::min<std::size_t>(earlierFailures, waits.size() - 1)]);
    std::uint8_t chance = 0;
    if (!crypto::randomBytes({&chance, 1})) return wait;
    // The largest chance, 255, adds exactly a tenth: 600 * 255 / 2550 = 60.
    return wait + wait * chance / (10 * UINT8_MAX);
}

}  // namespace vh::srv::acme
