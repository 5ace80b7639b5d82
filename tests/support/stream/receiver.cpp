#include "tests/support/stream/receiver.h"

#include "base/files.h"
#include "platform/socket.h"

#include <arpa/inet.h>
#include <csignal>
#include <cstdlib>
#include <openssl/ssl.h>
#include <poll.h>
#include <stdexcept>
#include <unistd.h>
#include <vector>

namespace vh::test {
namespace {

using namespace std::chrono_literals;

// A blocking socket that has been bound or connected to a port of this machine, or -1.
int loopbackSocket(std::uint16_t port, int (*use)(int, const sockaddr*, socklen_t)) {
    const int made = socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
    const sockaddr_in address{AF_INET, htons(port), {htonl(INADDR_LOOPBACK)}, {}};
    if (use(made, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0) return made;
    close(made);
    return -1;
}

bool readable(int descriptor) {
    pollfd watched{descriptor, POLLIN, 0};
    return poll(&watched, 1, 1) > 0;
}

}  // namespace

Receiver::Receiver(const std::string& certifiedName)
    : plainPort(platform::portForProgram()), securePort(platform::portForProgram()) {
    unsetenv("http_proxy");  // FFmpeg would follow it even to this machine.
    const std::string here = utf8(folder.path), plain = "127.0.0.1:" + std::to_string(plainPort);
    outputOf("sh",
             {"-c",
              "cd \"$0\" && openssl req -x509 -newkey ec -pkeyopt ec_paramgen_curve:P-256 -nodes -days 2 "
              "-keyout key.pem -out cert.pem -subj /CN=$1 -addext subjectAltName=DNS:$1 2>/dev/null",
              here, certifiedName});
    folder.write("nginx.conf",
                 "load_module /usr/lib/nginx/modules/ngx_rtmp_module.so;\n"
                 "load_module /usr/lib/nginx/modules/ngx_stream_module.so;\n"
                 "daemon off; master_process off; pid nginx.pid; events {}\n"
                 "stream { server { listen 127.0.0.1:" +
                     std::to_string(securePort) + " ssl; proxy_pass " + plain +
                     "; ssl_certificate cert.pem; ssl_certificate_key key.pem; } }\n"
                     "rtmp { access_log off; server { listen " +
                     plain + "; application live2 { live on; record all; record_path " + here + "; } } }\n");
    start();
}

void Receiver::start() {
    const std::string here = utf8(folder.path);
    nginx.emplace("/usr/sbin/nginx", std::vector<std::string>{"-p", here, "-c", here + "/nginx.conf", "-e",
                                                              here + "/error.log"});
    const auto listens = [](std::uint16_t port) { return close(loopbackSocket(port, connect)) == 0; };
    if (!eventually([&] { return nginx->exitCode() || (listens(plainPort) && listens(securePort)); }) ||
        nginx->exitCode())
        throw std::runtime_error("nginx does not start");
}

video::StreamService Receiver::serviceAt(std::uint16_t port) const {
    return {"rtmps://localhost:" + std::to_string(port) + "/live2/", "example.org",
            utf8(folder.path / "cert.pem"), 1ms};
}

Relay::Relay(const Receiver& behind)
    : port(platform::portForProgram()), receiver(behind), listener(loopbackSocket(port, bind)) {
    std::signal(SIGPIPE, SIG_IGN);
    if (listen(listener, 1) != 0) throw std::runtime_error("the relay cannot listen");
    thread = std::jthread([this](std::stop_token stop) { run(stop); });
}

Relay::~Relay() {
    thread = {};
    close(listener);
}

void Relay::run(std::stop_token stop) {
    while (!readable(listener))
        if (stop.stop_requested()) return;
    const int sender = accept(listener, nullptr, nullptr),
              service = loopbackSocket(receiver.plainPort, connect);
    SSL_CTX* const context = SSL_CTX_new(TLS_server_method());
    SSL_CTX_use_certificate_file(context, (receiver.folder.path / "cert.pem").c_str(), SSL_FILETYPE_PEM);
    SSL_CTX_use_PrivateKey_file(context, (receiver.folder.path / "key.pem").c_str(), SSL_FILETYPE_PEM);
    SSL* const tls = SSL_new(context);
    SSL_set_fd(tls, sender);

    char buffer[16384];  // A whole record of TLS, so that none of it stays behind where poll cannot see it.
    for (bool open = SSL_accept(tls) == 1; open && manner == Manner::Forwards && !stop.stop_requested();) {
        if (readable(sender)) {
            const int got = SSL_read(tls, buffer, sizeof buffer);
            open = got > 0 && write(service, buffer, got) == got;
        } else if (readable(service)) {
            const int got = static_cast<int>(read(service, buffer, sizeof buffer));
            open = got > 0 && SSL_write(tls, buffer, got) == got;
        }
    }
    if (manner == Manner::HangsUp) SSL_shutdown(tls);
    while (!stop.stop_requested())
        if (manner != Manner::HangsUp || !readable(sender) || read(sender, buffer, sizeof buffer) <= 0)
            std::this_thread::sleep_for(1ms);
    SSL_free(tls);
    SSL_CTX_free(context);
    close(sender);
    close(service);
}

}  // namespace vh::test
