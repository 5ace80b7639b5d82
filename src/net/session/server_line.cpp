#include "net/session/server_line.h"

#include "base/report.h"

#include <algorithm>
#include <thread>

namespace vh::net {

namespace {

constexpr std::uint64_t stallMs = 1000;
constexpr std::uint64_t probeIntervalMs = 1000;
constexpr std::uint64_t keepAliveMs = 5000;
constexpr std::uint64_t answerLimitMs = 15000;
constexpr std::uint64_t longestRttMs = 60000;

}  // namespace

Conn dial(const std::string& host, std::uint16_t port, int timeoutMs) {
    Conn conn;
    conn.connect(host, port, timeoutMs);
    return conn;
}

std::future<Conn> dialAside(const std::string& host, std::uint16_t port, int timeoutMs) {
    std::packaged_task call([=] { return dial(host, port, timeoutMs); });
    std::future<Conn> answer = call.get_future();
    std::thread(std::move(call)).detach();
    return answer;
}

bool ServerLine::open(Conn dialled, std::uint64_t nowMs) {
    conn.closeNow();
    conn = std::move(dialled);
    error.clear();
    wasViolated = false;
    pingsInFlight.clear();
    staleUntilPongs = 0;
    minRttMs.reset();
    answered();
    now = nowMs;
    if (!conn.error.empty()) {
        close(conn.error);
        return false;
    }
    conn.maxRecvFrame = maxFrameDown;
    state = SessionState::Handshake;
    lastRecvMs = now;
    send(Msg::Hello, written(Hello{.dataHash = dataHash, .name = playerName}));
    return true;
}

void ServerLine::close(std::string_view cause) {
    if (error.empty()) error = cause;
    conn.closeNow();
    state = SessionState::Closed;
}

void ServerLine::protocolViolation(std::string_view what) {
    error = "protocol error: " + std::string(what);
    logLine("%s", error.c_str());
    wasViolated = true;
    close({});
}

void ServerLine::flushNow() {
    if (isOpen() && !conn.flushWrite() && error.empty()) error = conn.error;
}

void ServerLine::sendPing() {
    send(Msg::Ping);
    lastPingMs = now;
    pingsInFlight.push_back(now);
}

void ServerLine::pingEvery(std::uint64_t intervalMs) {
    if (pingsInFlight.empty() && now - lastPingMs >= intervalMs) sendPing();
}

std::optional<std::uint64_t> ServerLine::oldestPing() const {
    return pingsInFlight.empty() ? std::nullopt : std::optional(pingsInFlight.front());
}

std::optional<std::uint64_t> ServerLine::onPong() {
    const auto sentMs = oldestPing();
    if (!sentMs) return std::nullopt;
    pingsInFlight.pop_front();
    if (staleUntilPongs > 0) --staleUntilPongs;

    const std::uint64_t rtt = now - *sentMs;
    const auto sample = static_cast<float>(rtt);
    if (rttProbe) smoothedRttMs = smoothedRttMs > 0 ? 0.7F * smoothedRttMs + 0.3F * sample : sample;
    // The minimum creeps up, so that it follows a route that has become longer.
    minRttMs = std::min({rtt, longestRttMs, minRttMs.value_or(longestRttMs) + 1});
    return sentMs;
}

void ServerLine::disregardUntilPong() {
    sendPing();
    staleUntilPongs = pingsInFlight.size();
}

void ServerLine::advance(std::uint64_t nowMs) {
    previousPollMs = std::exchange(now, std::max(now, nowMs));
    const std::uint64_t gap = now - previousPollMs;
    if (gap <= stallMs) return;
    lastRecvMs = std::min(now, lastRecvMs + gap);
    if (askedAtMs) askedAtMs = std::min(now, *askedAtMs + gap);
}

void ServerLine::keepAlive(std::uint64_t limitMs) {
    if (rttProbe) pingEvery(probeIntervalMs + 1);
    if (now - lastRecvMs > keepAliveMs && now - lastPingMs > keepAliveMs) sendPing();
    if (now - lastRecvMs > limitMs || now - askedAtMs.value_or(now) > answerLimitMs) close("server timeout");
}

}  // namespace vh::net
