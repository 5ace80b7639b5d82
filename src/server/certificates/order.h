#pragma once

#include "base/stop_token.h"
#include "server/certificates/keys.h"
#include "server/limits/options.h"

namespace vh::srv::acme {

// Orders a certificate for a new key, proves that the name is ours, and returns the bundle, as yet unchecked.
// `replaces` is the `certId` of the certificate that is being renewed, or empty.
Secret orderCertificate(const AcmeOptions& options, Key accountKey, const std::string& replaces,
                        const StopToken& stop);

}  // namespace vh::srv::acme
