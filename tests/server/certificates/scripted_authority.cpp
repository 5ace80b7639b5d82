#include "tests/server/certificates/scripted_authority.h"

#include "net/link/channel.h"

#include <algorithm>
#include <list>
#include <openssl/evp.h>

namespace vh::test {

namespace {

using namespace std::chrono_literals;
using platform::Transfer;

platform::Socket loopbackListener() {
    std::string error;
    return platform::listenOn(0, error, platform::Reach::ThisMachine);
}

// Returns the bytes that a member of this JSON text holds as base64.
std::string decodedMember(const std::string& json, const std::string& name) {
    const std::size_t key = json.find('"' + name + "\":\"");
    if (key == json.npos) return {};
    const std::size_t start = key + name.size() + 4;
    std::string digits = json.substr(start, json.find('"', start) - start);
    const std::size_t size = digits.size() * 3 / 4;
    std::ranges::replace(digits, '-', '+');
    std::ranges::replace(digits, '_', '/');
    digits.resize((digits.size() + 3) / 4 * 4, '=');
    Bytes bytes(digits.size());
    EVP_DecodeBlock(bytes.data(), viewOf(digits).data(), static_cast<int>(digits.size()));
    return {bytes.begin(), bytes.begin() + size};
}

// Returns an empty text when the caller gives up.
std::string readRequest(net::Channel& channel) {
    for (std::string text;;) {
        if (text.ends_with(text.starts_with("POST") ? "}" : "\r\n\r\n")) return text;
        std::array<std::uint8_t, 4096> block;
        const Transfer got = channel.handshake() == Transfer::WouldBlock ? Transfer{Transfer::WouldBlock}
                                                                         : channel.read(block);
        if (got.status == Transfer::WouldBlock) std::this_thread::sleep_for(1ms);
        else if (got.status != Transfer::Moved) return {};
        text.append(block.begin(), block.begin() + got.bytes);
    }
}

void writeAll(net::Channel& channel, ByteView rest) {
    while (!rest.empty()) {
        const Transfer sent = channel.write(rest);
        if (sent.status == Transfer::WouldBlock) std::this_thread::sleep_for(1ms);
        else if (sent.status != Transfer::Moved) return;
        rest = rest.subspan(sent.bytes);
    }
}

}  // namespace

std::string httpAnswer(int status, const std::string& body, const std::string& headers) {
    return "HTTP/1.1 " + std::to_string(status) + " X\r\nReplay-Nonce: n\r\n" + headers + "\r\n" + body;
}

ScriptedAuthority::ScriptedAuthority() : listener(loopbackListener()), listListener(loopbackListener()) {
    makeCertificate(folder.path);
    thread = std::jthread([this](std::stop_token stop) { run(stop); });
}

std::string ScriptedAuthority::url(const std::string& path) const {
    return "https://127.0.0.1:" + std::to_string(listener.localPort()) + path;
}

void ScriptedAuthority::script(const std::string& path, std::string bytes) {
    const std::lock_guard lock(mutex);
    scripts[path].push_back(std::move(bytes));
}

std::vector<std::string> ScriptedAuthority::asked(const std::string& path) {
    const std::lock_guard lock(mutex);
    return requests[path];
}

void ScriptedAuthority::revokeFirst() {
    folder.write("index", "R\t400101000000Z\t250101000000Z\t87\tunknown\t/CN=game.test\n");
    folder.write("ca.conf", "[ca]\ndefault_ca=c\n[c]\ndatabase=index\ndefault_md=sha256\n");
    openssl(
        "ca -gencrl -config ca.conf -cert cert.pem -keyfile key.pem -crldays 1 | openssl crl -outform DER "
        "-out list");
    script("/list", httpAnswer(200, textIn(folder.path / "list")));
}

void ScriptedAuthority::run(std::stop_token stop) {
    const auto tls = net::TlsContext::server(utf8(folder.path / "cert.pem"), utf8(folder.path / "key.pem"));
    std::list<net::Channel> stalled;
    for (; !stop.stop_requested(); std::this_thread::sleep_for(1ms)) {
        platform::Socket secure = platform::acceptFrom(listener).socket;
        const bool isSecure = static_cast<bool>(secure);
        platform::Socket caller = isSecure ? std::move(secure) : platform::acceptFrom(listListener).socket;
        if (!caller) continue;
        net::Channel& channel = stalled.emplace_back(std::move(caller));
        if (isSecure) channel.acceptTls(*tls);
        const std::string answer = answerTo(readRequest(channel));
        if (answer == stall) continue;
        writeAll(channel, viewOf(answer == cut ? httpAnswer(200, "{}") : answer));
        if (answer != cut) channel.sayGoodbye();
        stalled.pop_back();
    }
}

std::string ScriptedAuthority::answerTo(const std::string& request) {
    if (request.empty()) return {};
    const std::size_t start = request.find('/'), end = request.find_first_of("/ ", start + 1);
    const std::string path = request.substr(start, end - start);
    const std::string payload = path == "/advice" ? request.substr(end + 1, request.find(' ', end) - end - 1)
                                                  : decodedMember(request, "payload");
    const std::lock_guard lock(mutex);
    requests[path].push_back(payload);
    if (scripts[path].empty()) return usualAnswer(path, payload);
    const std::string answer = scripts[path].front();
    scripts[path].pop_front();
    return answer;
}

std::string ScriptedAuthority::usualAnswer(const std::string& path, const std::string& payload) {
    const auto quoted = [&](const char* to) { return '"' + url(to) + '"'; };
    if (path == "/dir")
        return httpAnswer(200, R"({"newNonce":)" + quoted("/nonce") + R"(,"newAccount":)" +
                                   quoted("/account") + R"(,"newOrder":)" + quoted("/new") +
                                   R"(,"renewalInfo":)" + quoted("/advice/") + '}');
    if (path == "/nonce") return httpAnswer(200, "");
    if (path == "/account") return httpAnswer(201, R"({"status":"valid"})", "Location: me\r\n");
    if (path == "/new")
        return httpAnswer(201, R"({"authorizations":[)" + quoted("/authz") + "]}",
                          "Location: " + url("/order") + "\r\n");
    if (path == "/authz")
        return httpAnswer(200, R"({"status":"valid","identifier":{"type":"dns","value":"game.test"}})");
    if (path == "/order")
        return httpAnswer(200, R"({"status":"ready","finalize":)" + quoted("/finalize") + '}');
    if (path == "/chain")
        return httpAnswer(200, textIn(folder.path / "leaf.pem") + textIn(folder.path / "cert.pem"));
    if (path != "/finalize") return httpAnswer(404, "");
    certify(payload);
    return httpAnswer(200, R"({"status":"valid","certificate":)" + quoted("/chain") + '}');
}

void ScriptedAuthority::certify(const std::string& finalizePayload) {
    folder.write("request", decodedMember(finalizePayload, "csr"));
    folder.write("extensions", "subjectAltName=DNS:" + certifiedName + "\nauthorityKeyIdentifier=keyid\n" +
                                   "crlDistributionPoints=URI:http://127.0.0.1:" +
                                   std::to_string(listListener.localPort()) + "/list\n");
    openssl(
        "x509 -req -inform DER -in request -CA cert.pem -CAkey key.pem -extfile extensions -out leaf.pem "
        "-days " +
        std::to_string(days) + " -set_serial " + std::to_string(serial++));
}

void ScriptedAuthority::openssl(const std::string& arguments) const {
    platform::Process shell("sh", {"-c", "cd \"$0\" && openssl " + arguments, utf8(folder.path)},
                            {.capture = platform::Capture::OutputAndErrors});
    EXPECT_EQ(shell.wait(5min), 0) << shell.readOutput();
}

}  // namespace vh::test
