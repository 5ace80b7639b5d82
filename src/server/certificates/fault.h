#pragma once

#include <stdexcept>
#include <string>

// The client of ACME (RFC 8555), the protocol by which a certificate authority (CA) issues certificates to
// programs. Whatever goes wrong in it is thrown, and costs one attempt.
namespace vh::srv::acme {

[[noreturn]] inline void fail(const std::string& message) { throw std::runtime_error("ACME: " + message); }

inline void require(bool holds, const char* message) {
    if (!holds) fail(message);
}

// The authority has refused a request or has put it off, and does not want to be asked again for `seconds`.
struct RetryError : std::runtime_error {
    RetryError(const std::string& message, int wait)
        : std::runtime_error("ACME: " + message), seconds(wait) {}

    int seconds;
};

}  // namespace vh::srv::acme
