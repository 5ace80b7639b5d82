#include "client/flow/lifeline.h"

#include "base/report.h"
#include "net/session/mp_client.h"

#include <algorithm>
#include <chrono>

namespace vh::client {

namespace {

constexpr std::uint64_t attemptEveryMs = 2000;

}  // namespace

// This is what a guest sees of a host that has quit, but also of a line that something else has reset.
bool Lifeline::lanLineClosed() const {
    const std::string& error = session.error();
    return lanGuest && (error.empty() || error == "peer closed" || error.starts_with("recv failed"));
}

// The server ends a game whose last human has gone.
bool Lifeline::othersPlayOn() const {
    const auto& seats = session.game.seatsAtStart;
    for (int seat = 0; seat < std::ssize(seats); ++seat)
        if (seat != session.room().mySeat &&
            seats[static_cast<std::size_t>(seat)].kind == net::SeatKind::Human)
            return true;
    return false;
}

std::string Lifeline::failure() const {
    if (doubtsHost || lanLineClosed()) return "the host closed the game";
    return session.error().empty() ? "disconnected" : session.error();
}

Lifeline::State Lifeline::giveUp() {
    deadlineMs = 0;
    givenUp = true;
    return State::Lost;
}

Lifeline::State Lifeline::resumeStep(std::uint64_t nowMs) {
    if (session.state() != net::SessionState::Closed) session.poll(nowMs);
    if (std::exchange(session.resume.resumed, false)) {
        deadlineMs = 0;
        logLine("reconnected -- catching up from tick %u (log at %u)", session.resume.fromTick,
                session.resume.serverTick);
        return State::Resumed;
    }
    if (session.state() != net::SessionState::Closed) return State::Resuming;
    if (!session.canReconnect() || nowMs >= deadlineMs) return giveUp();
    if (call.valid()) {
        if (call.wait_for(std::chrono::seconds(0)) != std::future_status::ready) return State::Resuming;
        if (session.reconnect(call.get(), nowMs)) doubtsHost = false;
        if (doubtsHost) return giveUp();
    } else if (nowMs >= nextAttemptMs) {
        nextAttemptMs = nowMs + attemptEveryMs;
        call = session.redial();
    }
    return State::Resuming;
}

Lifeline::State Lifeline::poll(Stake stake, std::uint64_t nowMs) {
    if (resuming()) return resumeStep(nowMs);
    if (session.poll(nowMs)) return State::Up;
    if (givenUp || stake == Stake::Nothing || !session.canReconnect() || !othersPlayOn()) return State::Lost;

    logLine("connection lost (%s) -- reconnecting", session.error().c_str());
    doubtsHost = lanLineClosed();
    nextAttemptMs = nowMs;
    deadlineMs = nowMs + std::max(session.reconnectWindowMs(nowMs), attemptEveryMs);
    return State::Resuming;
}

}  // namespace vh::client
