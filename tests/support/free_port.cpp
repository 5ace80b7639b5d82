#include "tests/support/free_port.h"

#include "platform/socket.h"

#include <random>

namespace vh::test {

// The system gives connections ports from 32768 on. One of those could go to another test before the program
// listens.
std::uint16_t freePort() {
    static std::mt19937 random{std::random_device()()};
    std::string error;
    for (;;) {
        const auto port = std::uniform_int_distribution<std::uint16_t>(10000, 32767)(random);
        if (platform::listenOn(port, error, platform::Reach::Anywhere)) return port;
    }
}

}  // namespace vh::test
