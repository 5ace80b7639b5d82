#pragma once

#include "base/stop_token.h"
#include "net/link/tls_context.h"
#include "server/certificates/bundle.h"
#include "server/certificates/keys.h"
#include "server/certificates/state_folder.h"

#include <mutex>

namespace vh::srv::acme {

// True for one host name in lower case with at least one dot, and so for no wildcard, address or URL.
bool validDomain(std::string_view domain);

// Holds the server's certificate and decides when to order the next. One thread calls `pass`; any may call
// `context`, which never waits for the network or the disk.
class Keeper {
  public:
    // Takes the state folder and the certificate in it, and calls nobody. Throws for what only the operator
    // can mend; a stored certificate that is of no use is just replaced.
    explicit Keeper(const AcmeOptions& settings, StopToken token = {});

    // Returns null while there is no certificate.
    std::shared_ptr<net::TlsContext> context() const;

    // Does what is due at this time, which may take minutes. A failure costs a log line and a later try.
    void pass(UnixTime now);

  private:
    // The certificate in service and its schedule. Without a certificate, a renewal is due at once.
    struct Held {
        Chain chain;
        std::string id;
        UnixTime renewAt = 0;
        UnixTime lifetimeRenewAt = 0;       // This holds while the authority gives no advice.
        std::optional<UnixTime> advisedAt;  // While there is advice, the next order names what it replaces.
        UnixTime nextPoll = 0;
    };

    const AcmeOptions options;
    const StopToken stop;
    const StateFolder folder;
    Retry retry;
    Held held;
    mutable std::mutex mutex;  // It guards `tls` alone.
    std::shared_ptr<net::TlsContext> tls;

    void loadStored();
    void install(const Secret& bundle, std::shared_ptr<net::TlsContext> next, UnixTime renewAt);
    void pollRenewal(UnixTime now);
    void followAdvice(UnixTime now);
    void renewIfRevoked(UnixTime now);
    Key accountKey() const;
    void issue();
    void recordFailure(const std::exception& fault, UnixTime now);
};

}  // namespace vh::srv::acme
