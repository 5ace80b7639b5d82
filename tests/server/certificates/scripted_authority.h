#pragma once

#include "platform/socket.h"
#include "tests/server/certificates/aids.h"

#include <deque>
#include <map>
#include <mutex>

namespace vh::test {

std::string httpAnswer(int status, const std::string& body, const std::string& headers = "");

// An authority on the loopback that checks nothing and issues at once, unless a test puts other words into
// its mouth. Its paths are /dir, /nonce, /account, /new, /authz, /order, /finalize, /chain and /advice.
class ScriptedAuthority {
  public:
    // Two scripts that are no answers: the connection is held open in silence, or cut without TLS's goodbye.
    static constexpr const char *stall = "stall", *cut = "cut";

    ScriptedAuthority();

    std::string url(const std::string& path) const;
    // The next request for the path gets these bytes. Several scripts for one path are used in their order.
    void script(const std::string& path, std::string bytes);
    // Returns the decoded payloads of all requests for the path; for /advice, the certificate's id.
    std::vector<std::string> asked(const std::string& path);

    const TempFolder folder;
    // These go into the next certificate. Change them only while no order runs.
    std::string certifiedName = gameHost;
    int days = 90;
    int serial = 0x87;

    // Puts the first certificate on the revocation list, which every certificate names.
    void revokeFirst();

  private:
    platform::Socket listener, listListener;
    std::mutex mutex;
    std::map<std::string, std::deque<std::string>> scripts;
    std::map<std::string, std::vector<std::string>> requests;
    std::jthread thread;

    void run(std::stop_token stop);
    std::string answerTo(const std::string& request);
    std::string usualAnswer(const std::string& path, const std::string& payload);
    void certify(const std::string& finalizePayload);
    void openssl(const std::string& arguments) const;
};

}  // namespace vh::test
