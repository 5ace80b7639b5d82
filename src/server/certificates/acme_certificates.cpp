#include "server/certificates/acme_certificates.h"

#include "server/certificates/https.h"

namespace vh::srv {

AcmeCertificates::AcmeCertificates(const AcmeOptions& options)
    : keeper(options, stop), thread([this] { run(); }) {}

AcmeCertificates::~AcmeCertificates() {
    *stop = true;
    thread.join();
}

void AcmeCertificates::run() {
    constexpr Millis passInterval = 10s;
    while (!*stop) {
        keeper.pass(acme::unixNow());
        for (Millis slept = 0ms; slept < passInterval && !*stop; slept += acme::stopLatency)
            std::this_thread::sleep_for(acme::stopLatency);
    }
}

}  // namespace vh::srv
