#pragma once

#include "net/link/byte_queue.h"
#include "net/link/channel.h"
#include "net/link/messages.h"

namespace vh::net {

// One connection that carries frames, plain or under TLS. Its owner calls `flushWrite` and `recv` from its
// own loop and takes whole frames with `poll`; only `connect` blocks. Nothing throws: a failure leaves its
// text in `error`, and the owner closes the connection when it sees one.
//
// Voice goes through a second queue, whose frames may be dropped and never stand in the way of the game's.
class Conn {
  public:
    static constexpr std::size_t mostPerCall = 1 << 20;  // bytes that one flush writes or one `recv` reads
    static constexpr std::size_t sendBacklogLimit = 32 << 20;

    std::string error;        // Empty while all is well. An owner may put its own reason for closing here.
    bool peerClosed = false;  // No more bytes will come. Frames that have arrived can still be polled.
    bool drained = false;     // The last `recv` took all that was waiting.
    bool lowHeld = false;     // Voice is waiting for the system's queue to empty, which no readiness shows.
    std::uint64_t lowDropped = 0;
    // The largest frame lengths. Each side raises its limit for the way down; a move carries both along.
    std::size_t maxSendFrame = maxFrameUp, maxRecvFrame = maxFrameUp;

    Conn() = default;
    // Takes an accepted socket. With a context the TLS handshake runs within the first flushes and reads.
    explicit Conn(platform::Socket socket, const std::shared_ptr<TlsContext>& tls = nullptr);
    Conn(Conn&&) noexcept = default;
    Conn& operator=(Conn&&) noexcept = default;
    ~Conn() { closeNow(); }

    // Opens an empty connection; "tls://" in front of the host asks for TLS. The time limit holds for the
    // look-up, for each address and for the handshake; asking whether the certificate is revoked may add 4
    // seconds.
    bool connect(const std::string& address, std::uint16_t port, int timeoutMs);
    // What is still queued is not sent.
    void closeNow();

    void send(Msg type, ByteView payload = {});
    // False when the frame was not queued.
    bool sendLow(Msg type, ByteView payload);
    void dropLow();

    // Both are false when the connection has failed.
    bool flushWrite();
    bool recv(std::size_t maxBytes = mostPerCall);
    // Takes the next whole frame. False when there is none, or when its length is not allowed.
    bool poll(Frame& out);

    bool isOpen() const { return channel != nullptr; }
    bool isTls() const { return channel && channel->session(); }
    platform::Waitable handle() const { return channel ? channel->socket().handle() : platform::noWaitable; }

    std::size_t unsent() const { return tx.size(); }
    std::size_t unread() const { return rx.size(); }
    // True when the owner should flush as soon as the socket is writable.
    bool wantWrite() const;
    // Input that the socket's readiness does not show: bytes that `recv` will find in the TLS layer, and a
    // frame (or a bad length) that `poll` will find.
    bool bufferedInput() const { return channel && channel->bufferedInput(); }
    bool hasFrame() const;
    // Bytes that the peer has not acknowledged yet, or -1 when the system cannot tell.
    int kernelQueued() const { return channel ? channel->kernelQueued() : -1; }

  private:
    std::unique_ptr<Channel> channel;
    ByteQueue rx, tx;
    std::vector<Bytes> low;  // whole frames, oldest first

    bool fail(std::string text);
    bool shakeHands();
    void promoteLow();
    bool allowsLength(std::size_t length) const { return length != 0 && length <= maxRecvFrame; }
};

}  // namespace vh::net
