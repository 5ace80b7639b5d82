#include "server/certificates/challenge.h"

#include "base/report.h"
#include "platform/poll_set.h"
#include "server/certificates/fault.h"

#include <algorithm>
#include <list>

namespace vh::srv::acme {

namespace {

using namespace std::chrono_literals;
using Clock = std::chrono::steady_clock;
using platform::Socket;
using platform::Transfer;

constexpr std::size_t mostCallers = 32;
constexpr int mostPerAddress = 4, mostPerPass = 32;
constexpr auto callerLimit = 3s;
constexpr auto passInterval = 10ms;

struct Caller {
    Socket socket;
    std::string address;
    Clock::time_point deadline;
    Exchange exchange = {};
    std::size_t sent = 0;
};

bool isToken(std::string_view text) {
    constexpr std::string_view alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
    return text.size() >= 22 && text.size() <= 256 && text.find_first_not_of(alphabet) == text.npos;
}

std::string answerWith(const char* status, const std::string& body) {
    return formatted(
        "HTTP/1.1 %s\r\nContent-Type: application/octet-stream\r\nCache-Control: no-store\r\n"
        "Connection: close\r\nContent-Length: %zu\r\n\r\n%s",
        status, body.size(), body.c_str());
}

void admit(const Socket& listener, std::list<Caller>& callers) {
    for (int taken = 0; taken < mostPerPass; ++taken) {
        platform::Accepted next = platform::acceptFrom(listener);
        if (next.exhausted) std::this_thread::sleep_for(passInterval);
        if (!next.socket) return;
        if (callers.size() < mostCallers &&
            std::ranges::count(callers, next.address, &Caller::address) < mostPerAddress)
            callers.push_back({std::move(next.socket), std::move(next.address), Clock::now() + callerLimit});
    }
}

bool isAlive(const Transfer& step) {
    return step.status == Transfer::Moved || step.status == Transfer::WouldBlock;
}

// Returns false when the connection is to be closed.
bool serve(Caller& caller, const Proof& proof) {
    if (Clock::now() >= caller.deadline) return false;
    const std::string& answer = caller.exchange.answer();
    if (answer.empty()) {
        std::array<std::uint8_t, 2048> block;
        const Transfer got = caller.socket.receive(block);
        if (!isAlive(got) ||
            !caller.exchange.hear({reinterpret_cast<const char*>(block.data()), got.bytes}, proof))
            return false;
        if (answer.empty()) return true;
    }
    const Transfer put = caller.socket.send(viewOf(answer).subspan(caller.sent));
    caller.sent += put.bytes;
    return isAlive(put) && caller.sent < answer.size();
}

void respond(std::stop_token stop, const Socket& listener, const Proof& proof) {
    std::list<Caller> callers;
    while (!stop.stop_requested()) {
        admit(listener, callers);
        callers.remove_if([&](Caller& caller) { return !serve(caller, proof); });
        platform::waitFor(listener, platform::Interest::Read, Clock::now() + passInterval);
    }
}

}  // namespace

bool Exchange::hear(std::string_view bytes, const Proof& proof) {
    request += bytes;
    if (request.size() > largestRequest) return false;
    if (request.find("\r\n\r\n") == request.npos) return true;
    const std::string wanted = "GET /.well-known/acme-challenge/" + proof.token;
    const bool asksForProof =
        request.starts_with(wanted + " HTTP/1.1\r\n") || request.starts_with(wanted + " HTTP/1.0\r\n");
    response = asksForProof ? answerWith("200 OK", proof.keyAuthorization)
                            : answerWith("404 Not Found", "Not found\n");
    return true;
}

Challenge::Challenge(std::uint16_t port, platform::Reach reach, Proof proof) {
    require(isToken(proof.token), "invalid challenge token");
    std::string error;
    listener = platform::listenOn(port, error, reach);
    if (!listener) fail(formatted("cannot listen for HTTP-01 on port %u: %s", port, error.c_str()));
    logLine("ACME: HTTP-01 listening on port %u for validation only", port);
    thread = std::jthread(respond, std::cref(listener), std::move(proof));
}

Challenge::~Challenge() {
    thread.request_stop();
    thread.join();
    logLine("ACME: HTTP-01 validation finished; closing listener");
}

}  // namespace vh::srv::acme
