#pragma once

#include "net/link/tls_context.h"
#include "platform/socket.h"

struct ssl_st;

namespace vh::net {

// A stream of bytes over one socket, plain or under TLS. Nothing blocks but the two functions that say so.
// It cannot move, because the TLS library points to it.
class Channel {
  public:
    explicit Channel(platform::Socket stream);
    Channel(const Channel&) = delete;
    Channel& operator=(const Channel&) = delete;
    ~Channel();

    // Blocks while it looks the host up and tries its addresses, for at most `timeout` each. Throws a text
    // for the player.
    static platform::Socket dial(const std::string& host, std::uint16_t port,
                                 std::chrono::milliseconds timeout);

    // Turns the channel into the server's end of a TLS session. False when none can be made.
    bool acceptTls(const TlsContext& context);
    // Turns it into the client's end, whose handshake ends only once the peer has proved to be `host`. Throws
    // as `dial` does.
    void beginTls(const TlsContext& context, const std::string& host);
    // Does the same, and blocks until the handshake is over.
    void connectTls(const TlsContext& context, const std::string& host, platform::Deadline deadline);

    // Takes the TLS handshake as far as it goes now. Moved means that it is over, or that there is none.
    platform::Transfer::Status handshake();
    platform::Transfer read(std::span<std::uint8_t> into);
    // After WouldBlock the next write must begin with the same bytes, and may have more behind them.
    platform::Transfer write(ByteView bytes);
    // Tells a TLS peer that the stream ends on purpose.
    void sayGoodbye();

    // True when TLS cannot go on until the socket takes bytes again, even if the owner only wants to read.
    bool wantWrite() const { return waitsToWrite; }
    // True when decrypted bytes are waiting, which the socket's readiness does not show.
    bool bufferedInput() const;
    bool isEstablished() const { return !tls || handshakeDone; }
    int kernelQueued() const { return own.kernelQueued(written); }

    const platform::Socket& socket() const { return own; }
    ssl_st* session() const { return tls; }  // null without TLS

  private:
    struct Adapter;

    platform::Socket own;
    ssl_st* tls = nullptr;
    std::uint64_t written = 0;        // to the socket, with the overhead of TLS
    std::size_t pendingTlsWrite = 0;  // the length with which an unfinished write has to be repeated
    bool handshakeDone = false;
    bool waitsToWrite = false;
    bool streamEnded = false;

    bool attachTls(const TlsContext& context);
    platform::Transfer sendPlain(ByteView bytes);
    platform::Transfer outcomeOf(int result);
};

}  // namespace vh::net
