#pragma once

#include "server/certificates/keeper.h"

#include <atomic>
#include <thread>

namespace vh::srv {

// Obtains and renews the server's certificate on a thread of its own, so that no game ever waits for an
// authority.
class AcmeCertificates {
  public:
    // Throws when the options or the state folder are of no use.
    explicit AcmeCertificates(const AcmeOptions& options);
    // Abandons an order that is under way.
    ~AcmeCertificates();

    // Returns what a new connection is to be served with, or null while there is no certificate. Any thread
    // may ask.
    std::shared_ptr<net::TlsContext> context() const { return keeper.context(); }

  private:
    const std::shared_ptr<std::atomic<bool>> stop = std::make_shared<std::atomic<bool>>(false);
    acme::Keeper keeper;
    std::thread thread;

    void run();
};

}  // namespace vh::srv
