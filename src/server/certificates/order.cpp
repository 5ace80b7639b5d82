/*
 * Runs one ACME order from start to end. `orderCertificate` places the order, has `proveName`
 * answer the HTTP-01 challenge, waits for the order to become ready, and only then makes a key and
 * lets `finalize` trade a signing request for the chain. One `Client` is handed through all these
 * steps. A `Resource` holds the latest answer, and `pollWhile` replaces it until its status leaves
 * the waiting states.
 */
#include "server/certificates/order.h"

#include "base/report.h"
#include "server/certificates/challenge.h"
#include "server/certificates/client.h"
#include "server/certificates/fault.h"

#include <algorithm>

namespace vh::srv::acme {

namespace {

// An order or an authorization, as the authority last described it.
struct Resource {
    // This must stay declared before `fields`, which is parsed from its body. It is kept whole
    // because the headers are needed later, for the order's address and for the pause between
    // polls.
    Response answer;
    Json fields;

    explicit Resource(Response latest) : answer(std::move(latest)), fields(json(answer.body)) {}
    // A missing status reads as empty. That ends the polling, and the caller's check for the
    // expected status then fails.
    std::string status() const { return fields.value("status", ""); }
};

// Asks again for as long as the resource is in one of these states. The session's deadline bounds it.
Resource pollWhile(Client& client, const std::string& address, Resource resource,
                   std::initializer_list<std::string_view> states) {
    while (std::ranges::find(states, resource.status()) != states.end()) {
        client.pause(resource.answer);
        resource = Resource(client.post(address));
    }
    return resource;
}

// Serves for authorizations and orders alike, since both start out as pending.
Resource awaitVerdict(Client& client, const std::string& address) {
    return pollWhile(client, address, Resource(client.post(address)), {"pending"});
}

Response placeOrder(Client& client, const std::string& replaces) {
    const std::string address = client.directory.at("newOrder");
    const Json name = {{"type", "dns"}, {"value", client.options.domain}};
    const Json order = {{"identifiers", Json::array({name})}};
    // The field `replaces` belongs to the renewal information extension, so it is sent only to an
    // authority whose directory lists that service.
    if (!replaces.empty() && client.directory.contains("renewalInfo")) {
        Json renewal = order;
        renewal["replaces"] = replaces;
        try {
            return client.post(address, renewal.dump());
        } catch (const RetryError&) {
            // Only this one refusal leads on to the plain order below. Any other error goes to the
            // caller.
            if (client.problemType != "urn:ietf:params:acme:error:alreadyReplaced") throw;
            logLine("ACME: CA reports the certificate already replaced; ordering without replaces");
        }
    }
    return client.post(address, order.dump());
}

// The result refers into `authorization`, which must outlive it.
const Json& httpChallengeOf(const Json& authorization) {
    for (const Json& challenge : authorization.at("challenges"))
        if (challenge.value("type", "") == "http-01") return challenge;
    fail("CA does not offer HTTP-01");
}

void proveName(Client& client, const std::string& address) {
    const AcmeOptions& options = client.options;
    const Resource authorization(client.post(address));
    const Json& name = authorization.fields.at("identifier");
    require(name.at("type") == "dns" && name.at("value") == options.domain &&
                !authorization.fields.value("wildcard", false),
            "CA authorization identifier mismatch");
    if (authorization.status() == "valid") return;  // The authority remembers an earlier proof.
    require(authorization.status() == "pending", "authorization not pending");

    const Json& offer = httpChallengeOf(authorization.fields);
    const std::string token = offer.at("token");
    // The responder must exist before the post below, which invites the authority to fetch the
    // token, and must last until the verdict is in. Both hold because it lives to the end of this
    // function.
    const Challenge responder(
        options.challengePort,
        options.challengeOnLoopback ? platform::Reach::ThisMachine : platform::Reach::Anywhere,
        {token, token + '.' + thumbprint(client.accountKey)});
    client.post(offer.at("url"), "{}");
    require(awaitVerdict(client, address).status() == "valid",
            "HTTP-01 validation failed; check DNS, IPv4/IPv6 and inbound port 80");
}

// Returns the chain that the authority issues for the key.
std::string finalize(Client& client, const std::string& address, const Resource& ready, const Key& key) {
    const Json request = {{"csr", b64(signingRequest(key, client.options.domain))}};
    // The answer may still say ready just after the request, so that state is waited out like
    // processing.
    const Resource order =
        pollWhile(client, address, Resource(client.post(ready.fields.at("finalize"), request.dump())),
                  {"ready", "processing"});
    require(order.status() == "valid", "certificate order failed");
    std::string chain = client.post(order.fields.at("certificate")).body;
    require(chain.starts_with("-----BEGIN CERTIFICATE-----"), "CA did not return a certificate chain");
    return chain;
}

}  // namespace

Secret orderCertificate(const AcmeOptions& options, Key accountKey, const std::string& replaces,
                        const StopToken& stop) {
    Client client(options, std::move(accountKey), stop);
    const Resource placed(placeOrder(client, replaces));
    const std::string address = placed.answer.header("location");
    require(!address.empty(), "CA omitted order URL");
    const Json& authorizations = placed.fields.at("authorizations");
    // The order names a single domain, so exactly one authorization is expected.
    require(authorizations.is_array() && authorizations.size() == 1, "unexpected authorization count");
    proveName(client, authorizations.front());

    // The order may stay pending for a moment after its authorization has become valid.
    const Resource order = awaitVerdict(client, address);
    require(order.status() == "ready", "order not ready");
    const Key key = newKey();
    require(key != nullptr, "certificate key creation failed");
    // The line break keeps the key's first PEM line apart from the chain, even if the chain ends
    // without one.
    Secret bundle(finalize(client, address, order, key) + '\n');
    bundle.append(keyPem(key).view());
    return bundle;
}

}  // namespace vh::srv::acme
