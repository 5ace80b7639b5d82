#pragma once

#include "base/files.h"
#include "platform/process.h"
#include "platform/socket.h"
#include "server/limits/options.h"
#include "tests/support/fault.h"
#include "tests/support/server/server_program.h"
#include "tests/support/temp_folder.h"

#include <functional>
#include <gmock/gmock.h>
#include <thread>

namespace vh::test {

constexpr const char* gameHost = "game.test";

inline std::string loggedBy(const std::function<void()>& call) {
    testing::internal::CaptureStderr();
    const std::string fault = faultOf(call);
    const std::string log = testing::internal::GetCapturedStderr();
    EXPECT_EQ(fault, "none") << log;
    return log;
}

inline void await(const std::function<bool()>& holds) {
    using namespace std::chrono_literals;
    for (int tries = 0; !holds(); std::this_thread::sleep_for(10ms))
        if (++tries == 12000) throw std::runtime_error("it does not come to that");
}

inline std::string textIn(const std::filesystem::path& file) {
    const Bytes bytes = readFile(file);
    return {bytes.begin(), bytes.end()};
}

inline srv::AcmeOptions acmeOptions(const TempFolder& folder, const std::string& directory) {
    return {.domain = gameHost,
            .email = "ann@example.org",
            .stateFolder = utf8(folder.path / "state"),
            .directory = directory,
            .termsAgreed = true,
            .challengePort = platform::portForProgram(),
            .challengeOnLoopback = true};
}

}  // namespace vh::test
