#include "server/certificates/client.h"

#include "base/report.h"
#include "server/certificates/fault.h"

#include <thread>
#include <utility>

namespace vh::srv::acme {

namespace {

using Clock = std::chrono::steady_clock;

constexpr auto sessionLimit = 300s;
constexpr int mostBadNonces = 16;
// In seconds, for an authority that does not say how long to wait.
constexpr int waitAfterRefusal = 60, waitBetweenPolls = 2;

// A proxy in front of the authority may answer with any text.
std::string problemTypeOf(const Response& refusal) try {
    return json(refusal.body).value("type", "");
} catch (const std::exception&) {
    return {};
}

}  // namespace

void requireSameOrigin(const std::string& address, const std::string& directory) {
    require(url(address).origin == url(directory).origin, "CA endpoint changed origin");
}

Client::Client(AcmeOptions settings, Key key, StopToken token)
    : options(std::move(settings)),
      accountKey(std::move(key)),
      stop(std::move(token)),
      deadline(Clock::now() + sessionLimit) {
    directory = json(success(request(options.directory, Method::Get)).body);
    signIn();
}

void Client::signIn() {
    Json account = {{"termsOfServiceAgreed", options.termsAgreed}};
    if (!options.email.empty()) account["contact"] = Json::array({"mailto:" + options.email});
    const Response answer = post(directory.at("newAccount"), account.dump());
    kid = answer.header("location");
    require(!kid.empty(), "CA omitted account URL");
    require(json(answer.body).value("status", "") == "valid", "ACME account not valid");
}

Response Client::post(const std::string& address, const std::string& payload) {
    for (int attempt = 0; attempt < mostBadNonces; ++attempt) {
        Response answer = request(address, Method::Post, signedBody(address, payload));
        if (answer.status != 400 || problemTypeOf(answer) != "urn:ietf:params:acme:error:badNonce")
            return success(std::move(answer));
    }
    fail("CA repeatedly rejected fresh nonces");
}

void Client::pause(const Response& response) const {
    const int seconds = retryAfter(response, waitBetweenPolls);
    const Clock::time_point end = Clock::now() + std::chrono::seconds(seconds);
    if (end >= deadline) throw RetryError("CA requested a later retry", seconds);
    for (; Clock::now() < end; std::this_thread::sleep_for(stopLatency))
        require(!isStopped(stop), "cancelled");
}

Response Client::request(const std::string& address, Method method, std::string_view body) {
    requireSameOrigin(address, options.directory);
    require(Clock::now() < deadline, "issuance deadline exceeded");
    Response answer = https(address, method, body, stop);
    if (answer.headers.contains("replay-nonce")) nonce = answer.header("replay-nonce");
    return answer;
}

Response Client::success(Response response) {
    if (response.status / 100 == 2) return response;
    problemType = problemTypeOf(response);
    // The status alone does not tell an operator a mistyped e-mail address from a name that is not allowed.
    if (!problemType.empty()) logLine("ACME: CA names the problem %.200s", problemType.c_str());
    throw RetryError(formatted("CA rejected request (HTTP %d)", response.status),
                     retryAfter(response, waitAfterRefusal));
}

std::string Client::takeNonce() {
    if (nonce.empty()) success(request(directory.at("newNonce"), Method::Head));
    require(!nonce.empty(), "CA did not supply a nonce");
    return std::exchange(nonce, {});
}

// A JSON Web Signature (RFC 7515) in its flattened form.
std::string Client::signedBody(const std::string& address, const std::string& payload) {
    Json header = {{"alg", "RS256"}, {"nonce", takeNonce()}, {"url", address}};
    if (kid.empty()) header["jwk"] = json(jwk(accountKey));
    else header["kid"] = kid;
    const std::string head = b64(viewOf(header.dump())), load = b64(viewOf(payload));
    return Json{
        {"payload", load}, {"protected", head}, {"signature", b64(sign(accountKey, head + '.' + load))}}
        .dump();
}

}  // namespace vh::srv::acme
