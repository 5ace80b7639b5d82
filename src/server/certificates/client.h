#pragma once

#include "server/certificates/https.h"
#include "server/certificates/json.h"
#include "server/certificates/keys.h"
#include "server/limits/options.h"

namespace vh::srv::acme {

// Throws unless the address has the scheme, host and port of the directory. An authority cannot send us
// elsewhere.
void requireSameOrigin(const std::string& address, const std::string& directory);

// One session with the authority, for one attempt of at most five minutes. A refusal is thrown as a
// RetryError.
class Client {
  public:
    const AcmeOptions options;
    const Key accountKey;
    Json directory;           // It maps the names of the authority's services to their addresses.
    std::string problemType;  // This is what the authority called its latest refusal, or empty.

    // Fetches the directory and signs in to the key's account, which the authority opens if it is new.
    Client(AcmeOptions settings, Key key, StopToken token);

    // Sends a signed request and returns an answer of the 200s. One without a payload only reads.
    Response post(const std::string& address, const std::string& payload = {});

    // Waits as long as the answer asks before it is polled again. Throws when that would outlast the session.
    void pause(const Response& response) const;

  private:
    const StopToken stop;
    const std::chrono::steady_clock::time_point deadline;
    std::string nonce;  // The next request uses it up, and every answer may bring a new one.
    std::string kid;    // The account's address. Until it is known, requests carry the public key.

    void signIn();
    Response request(const std::string& address, Method method, std::string_view body = {});
    Response success(Response response);
    std::string takeNonce();
    std::string signedBody(const std::string& address, const std::string& payload);
};

}  // namespace vh::srv::acme
