#include "tests/support/server/server_program.h"

#include "base/files.h"
#include "platform/this_process.h"
#include "tests/support/data_set.h"

#include <cstdlib>

namespace vh::test {

namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

std::vector<std::string> argumentsFor(const fs::path& folder, std::uint16_t port,
                                      std::vector<std::string> list) {
    fs::create_directories(folder / "replays");
    list.insert(list.end(),
                {"--data", utf8(demoInstallation()), "--port", std::to_string(port), "--map-cache-dir",
                 utf8(folder / "cache"), "--accounts", utf8(folder / "accounts.conf"), "--replaydir",
                 utf8(folder / "replays"), "--parent-pid", std::to_string(platform::thisProcessId())});
    if (fs::exists(folder / "cert.pem"))
        list.insert(list.end(),
                    {"--tls-cert", utf8(folder / "cert.pem"), "--tls-key", utf8(folder / "key.pem")});
    return list;
}

}  // namespace

void makeCertificate(const fs::path& folder) {
    platform::Process openssl(
        "openssl",
        {"req", "-x509", "-newkey", "ec", "-pkeyopt", "ec_paramgen_curve:P-256", "-nodes", "-keyout",
         utf8(folder / "key.pem"), "-out", utf8(folder / "cert.pem"), "-days", "2", "-subj", "/CN=localhost",
         "-addext", "subjectAltName=DNS:localhost,IP:127.0.0.1"},
        {.capture = platform::Capture::OutputAndErrors});
    if (openssl.wait(5min) != 0) throw std::runtime_error("openssl: " + openssl.readOutput());
    setenv("SSL_CERT_FILE", utf8(folder / "cert.pem").c_str(), 1);
}

// It is built beside the program that asks, so a copy of both can run while the originals are built anew.
fs::path ServerProgram::path() { return fs::read_symlink("/proc/self/exe").replace_filename("vhserver"); }

ServerProgram::ServerProgram(const fs::path& folder, std::uint16_t port, std::vector<std::string> more)
    : process(path(), argumentsFor(folder, port, std::move(more)),
              {.capture = platform::Capture::OutputAndErrors}) {
    while (!logged("vhserver: transport"))
        if (process.wait(5ms)) throw std::runtime_error("vhserver has ended: " + log());
}

const std::string& ServerProgram::log() { return output += process.readOutput(); }

}  // namespace vh::test
