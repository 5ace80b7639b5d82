#pragma once

#include "platform/process.h"

#include <filesystem>

namespace vh::test {

// Writes cert.pem and key.pem for "localhost" and 127.0.0.1 into the folder, and has this process and its
// children trust that certificate.
void makeCertificate(const std::filesystem::path& folder);

// The real vhserver on the demo installation, which ends with this process at the latest.
class ServerProgram {
  public:
    static std::filesystem::path path();

    // Returns once it listens, and throws its output if it ends before that. It keeps its cache, accounts and
    // replays in `folder`, and speaks TLS if the folder has a certificate.
    ServerProgram(const std::filesystem::path& folder, std::uint16_t port,
                  std::vector<std::string> more = {});

    platform::Process process;

    // All that it has printed so far. What is not read for long is left out.
    const std::string& log();
    bool logged(std::string_view text) { return log().find(text) != std::string::npos; }

  private:
    std::string output;
};

}  // namespace vh::test
