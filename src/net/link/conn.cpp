/*
 * Cuts a byte channel into frames and puts them together again. Outgoing frames gather in `tx`
 * until `flushWrite` passes them to the channel, and `recv` collects bytes in `rx`, from which
 * `poll` takes whole frames. Both calls first push the TLS handshake forward, so no frame moves
 * before it is over. Voice waits in `low` and enters `tx` only when that is empty, as whole
 * frames.
 */
#include "net/link/conn.h"

#include "base/report.h"
#include "net/link/revocation.h"

#include <algorithm>

namespace vh::net {

using platform::Transfer;

namespace {

constexpr std::string_view tlsScheme = "tls://";
constexpr int revocationBudgetMs = 4000;

constexpr std::size_t lengthSize = 4;
constexpr std::size_t readSize = 64 * 1024;
// A floor for the limit that `recv` sets on unpolled bytes, so that small frame limits still leave
// room for a burst.
constexpr std::size_t leastReceiveBacklog = 4 << 20;

// Voice is dropped behind a long queue of the game's frames, waits behind a short one in the system, and then
// leaves in batches so small that the next tick is not kept waiting.
constexpr std::size_t lowQueueFrames = 16;
constexpr std::size_t lowDropBacklog = 64 * 1024;
constexpr int lowHoldBacklog = 2048;
constexpr std::size_t lowBatchBytes = 1024;

std::array<std::uint8_t, frameHeadSize> frameHead(Msg type, ByteView payload) {
    const auto lengthByte = [&](int index) {
        // The length counts the type byte, hence the 1, and goes out lowest byte first. A payload
        // of 299 bytes has length 300, written as 2C 01 00 00.
        return static_cast<std::uint8_t>((payload.size() + 1) >> 8 * index);
    };
    return {lengthByte(0), lengthByte(1), lengthByte(2), lengthByte(3), static_cast<std::uint8_t>(type)};
}

void refuseRevoked(const Channel& channel) {
    const RevocationResult result = checkPeerRevocation(channel.session(), revocationBudgetMs);
    if (result.status == RevocationStatus::Revoked) throw std::runtime_error("TLS certificate revoked");
    if (result.status == RevocationStatus::Unknown)
        logLine("TLS: revocation status unavailable (%s); continuing", result.text.c_str());
}

}  // namespace

Conn::Conn(platform::Socket socket, const std::shared_ptr<TlsContext>& tls)
    : channel(std::make_unique<Channel>(std::move(socket))) {
    if (!tls || channel->acceptTls(*tls)) return;
    // It must not live on as a plain connection.
    channel.reset();
    error = "cannot initialize TLS connection";
}

bool Conn::connect(const std::string& address, std::uint16_t port, int timeoutMs) {
    const bool secure = address.starts_with(tlsScheme);
    const std::string host = address.substr(secure ? tlsScheme.size() : 0);
    const std::chrono::milliseconds timeout(timeoutMs);
    try {
        // The new channel stays local until the handshake and the revocation check have passed, so
        // a throw on the way closes it and leaves `channel` as it was.
        auto opened = std::make_unique<Channel>(Channel::dial(host, port, timeout));
        if (secure) {
            const auto context = TlsContext::client();
            opened->connectTls(*context, host, std::chrono::steady_clock::now() + timeout);
            refuseRevoked(*opened);
        }
        channel = std::move(opened);
        return true;
    } catch (const std::runtime_error& fault) {
        return fail(fault.what());
    }
}

void Conn::closeNow() {
    // After a failure, or when the owner has put its own reason in `error`, the peer gets no
    // goodbye. A second call finds no channel and does nothing.
    if (channel && error.empty()) channel->sayGoodbye();
    channel.reset();
}

bool Conn::fail(std::string text) {
    error = std::move(text);
    return false;
}

void Conn::send(Msg type, ByteView payload) {
    // The type takes one byte of the allowed length, so a limit of 262144 admits a payload of at
    // most 262143. A refused frame is not queued even in part, which keeps the stream in step.
    if (payload.size() >= maxSendFrame || tx.size() + frameHeadSize + payload.size() > sendBacklogLimit) {
        fail("send backlog exceeded");
        return;
    }
    tx.push(frameHead(type, payload));
    tx.push(payload);
}

bool Conn::sendLow(Msg type, ByteView payload) {
    if (!error.empty() || payload.size() >= maxFrameUp) return false;
    if (tx.size() > lowDropBacklog) {
        ++lowDropped;
        return false;
    }
    // The oldest voice frame makes room for the new one. The call still returns true, because the
    // drop counted here is not the caller's frame.
    if (low.size() >= lowQueueFrames) {
        low.erase(low.begin());
        ++lowDropped;
    }
    Bytes& frame = low.emplace_back(frameHeadSize + payload.size());
    std::ranges::copy(payload, std::ranges::copy(frameHead(type, payload), frame.begin()).out);
    return true;
}

void Conn::dropLow() {
    lowDropped += low.size();
    low.clear();
}

// Runs before each flush. An unknown length of the system's queue drops the voice, and a long one
// holds it back.
void Conn::promoteLow() {
    lowHeld = false;
    if (low.empty() || !tx.empty()) return;
    const int queued = kernelQueued();
    if (queued < 0) {
        dropLow();
    } else if (queued >= lowHoldBacklog) {
        // Takes the waiting voice out of `wantWrite`. Otherwise a writable socket would wake the
        // owner again and again for nothing.
        lowHeld = true;
    } else {
        auto next = low.begin();
        while (next != low.end() && tx.size() < lowBatchBytes) tx.push(*next++);
        low.erase(low.begin(), next);
    }
}

// True once frames can flow.
bool Conn::shakeHands() {
    // Keeps an earlier reason and sets its own only when there is none. False can also mean that
    // the handshake needs more time, so callers return `error.empty()`.
    if (!channel) return error.empty() && fail("connection closed");
    const Transfer::Status step = channel->handshake();
    if (step == Transfer::Ended || step == Transfer::Failed) return fail("TLS handshake failed");
    return step == Transfer::Moved;
}

bool Conn::flushWrite() {
    if (!shakeHands()) return error.empty();
    promoteLow();
    for (std::size_t budget = mostPerCall; budget > 0 && !tx.empty();) {
        // A TLS write is not cut to the budget: it may be the repetition of a longer one.
        const Transfer sent =
            channel->write(isTls() ? tx.view() : tx.view().first(std::min(tx.size(), budget)));
        // The bytes stay at the front of `tx`, and new frames go behind them, so the next write
        // begins as the channel demands.
        if (sent.status == Transfer::WouldBlock) break;
        if (sent.bytes == 0)
            return fail(isTls() ? "TLS send failed" : "send failed: " + platform::sockErrStr(sent.fault));
        tx.pop(sent.bytes);
        // A TLS write can send more than the budget that is left; without the minimum the unsigned
        // subtraction would wrap.
        budget -= std::min(budget, sent.bytes);
    }
    return true;
}

bool Conn::recv(std::size_t maxBytes) {
    drained = false;
    if (!shakeHands()) return error.empty();
    // Leaves room for whole frames of the largest size, since `poll` can free nothing before a
    // frame is complete. A frame limit of 8 MiB gives 17 MiB, one of 256 KiB the floor of 4 MiB.
    const std::size_t backlogLimit = std::max(leastReceiveBacklog, 2 * maxRecvFrame + mostPerCall);
    std::array<std::uint8_t, readSize> block;
    for (std::size_t budget = std::min(maxBytes, mostPerCall); budget > 0 && !drained;) {
        if (rx.size() > backlogLimit) return fail("receive backlog exceeded");
        const Transfer got = channel->read(std::span(block).first(std::min(budget, block.size())));
        if (got.status == Transfer::Failed)
            return fail(isTls() ? "TLS receive failed" : "recv failed: " + platform::sockErrStr(got.fault));
        rx.push(std::span(block).first(got.bytes));
        budget -= got.bytes;
        peerClosed |= got.status == Transfer::Ended;
        // Stays false when the budget ends the loop first, which tells the owner that more input
        // may be waiting.
        drained = got.status != Transfer::Moved;
    }
    return true;
}

bool Conn::hasFrame() const {
    if (rx.size() < lengthSize) return false;
    const std::size_t length = u32At(rx.view(), 0);
    // A forbidden length counts as a frame at once, without waiting for its body, so that `poll`
    // gets to report it.
    return !allowsLength(length) || rx.size() - lengthSize >= length;
}

bool Conn::poll(Frame& out) {
    if (!hasFrame()) return false;
    const std::size_t length = u32At(rx.view(), 0);
    if (!allowsLength(length)) return fail("oversized/empty frame");
    const ByteView body = rx.view().subspan(lengthSize, length);
    out.type = static_cast<Msg>(body.front());
    // The payload is copied before the pop, because `body` points into `rx`.
    out.payload.assign(body.begin() + 1, body.end());
    rx.pop(lengthSize + length);
    return true;
}

bool Conn::wantWrite() const {
    if (!channel) return false;
    // Until the handshake is over only the channel's own need counts, as queued frames could not
    // leave yet.
    return channel->wantWrite() || (channel->isEstablished() && (!tx.empty() || (!low.empty() && !lowHeld)));
}

}  // namespace vh::net
