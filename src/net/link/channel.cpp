/*
 * Carries a stream of bytes over a socket, either plain or through TLS, behind the same `read` and
 * `write`. With TLS, OpenSSL moves its records through `Adapter`, which calls back into this
 * channel's socket, and `outcomeOf` translates the library's result into a `Transfer`. After
 * `acceptTls` or `beginTls`, `handshake` has to be repeated until it reports `Moved`; `connectTls`
 * does this itself and waits in between. `streamEnded` and `waitsToWrite` carry from one layer to
 * the other what a bare result cannot tell.
 */
#include "net/link/channel.h"

#include "platform/poll_set.h"

#include <algorithm>
#include <openssl/err.h>
#include <openssl/ssl.h>
#include <openssl/x509v3.h>

namespace vh::net {

using platform::Transfer;

namespace {

constexpr std::size_t tlsRecordSize = 16384;

// An address must be named as an address by the certificate, and is not sent as a server name.
bool expectHost(SSL* session, const std::string& host) {
    SSL_set_hostflags(session, X509_CHECK_FLAG_NO_PARTIAL_WILDCARDS);
    X509_VERIFY_PARAM* const wanted = SSL_get0_param(session);
    // This succeeds only for text that parses as an IP address; a host name falls through to the
    // next check.
    if (X509_VERIFY_PARAM_set1_ip_asc(wanted, host.c_str()) == 1) return true;
    // An empty name has to be refused here, because OpenSSL takes it as a wish to check no name at
    // all.
    return !host.empty() && X509_VERIFY_PARAM_set1_host(wanted, host.data(), host.size()) == 1 &&
           SSL_set_tlsext_host_name(session, host.c_str()) == 1;
}

}  // namespace

// Leads the TLS library's reads and writes through our socket. The library's own would raise SIGPIPE.
struct Channel::Adapter {
    static Channel& of(BIO* bio) { return *static_cast<Channel*>(BIO_get_data(bio)); }

    static int report(BIO* bio, const Transfer& moved, int direction) {
        BIO_clear_retry_flags(bio);
        // Without the retry flag, OpenSSL would report a broken connection where the socket is
        // merely not ready.
        if (moved.status == Transfer::WouldBlock) BIO_set_flags(bio, BIO_FLAGS_SHOULD_RETRY | direction);
        if (moved.status == Transfer::Ended) of(bio).streamEnded = true;
        return moved.status == Transfer::Moved || moved.status == Transfer::Ended
                   ? static_cast<int>(moved.bytes)
                   : -1;
    }

    static int write(BIO* bio, const char* data, int size) {
        // Going through `sendPlain` makes `written` count the bytes on the wire, including what
        // TLS adds.
        return report(bio, of(bio).sendPlain(viewOf({data, static_cast<std::size_t>(size)})),
                      BIO_FLAGS_WRITE);
    }

    static int read(BIO* bio, char* data, int size) {
        const std::span into(reinterpret_cast<std::uint8_t*>(data), static_cast<std::size_t>(size));
        return report(bio, of(bio).own.receive(into), BIO_FLAGS_READ);
    }

    // OpenSSL flushes during the handshake and needs a success in return. Nothing is buffered
    // here, so there is nothing else to do.
    static long control(BIO*, int request, long, void*) { return request == BIO_CTRL_FLUSH; }

    static const BIO_METHOD* method() {
        static const BIO_METHOD* const made = [] {
            BIO_METHOD* const calls = BIO_meth_new(BIO_get_new_index() | BIO_TYPE_SOURCE_SINK, "VH socket");
            if (!calls) return calls;
            BIO_meth_set_write(calls, write);
            BIO_meth_set_read(calls, read);
            BIO_meth_set_ctrl(calls, control);
            return calls;
        }();
        return made;
    }
};

Channel::Channel(platform::Socket stream) : own(std::move(stream)) {}

// `SSL_free` also releases the adapter, which `SSL_set_bio` handed over, and accepts null for a
// plain channel.
Channel::~Channel() { SSL_free(tls); }

platform::Socket Channel::dial(const std::string& host, std::uint16_t port,
                               std::chrono::milliseconds timeout) {
    // Each call starts a new deadline, so the timeout holds for each step: with 5 s and three
    // addresses, `dial` may take 20 s.
    const auto deadline = [timeout] { return std::chrono::steady_clock::now() + timeout; };
    const auto addresses = platform::resolve(host, port, deadline());
    if (addresses.empty()) throw std::runtime_error("cannot resolve " + host);
    for (const platform::SocketAddress& address : addresses)
        if (platform::Socket stream = platform::connectTo(address, deadline())) return stream;
    throw std::runtime_error("connect failed to " + host);
}

// The session counts as a reference to the context, which therefore need not outlive this call.
bool Channel::attachTls(const TlsContext& context) {
    tls = SSL_new(context.native());
    BIO* const adapter = tls && Adapter::method() ? BIO_new(Adapter::method()) : nullptr;
    if (!adapter) return false;
    // The adapter keeps a bare pointer, so the channel must stay at its address while the session
    // lives.
    BIO_set_data(adapter, this);
    BIO_set_init(adapter, 1);
    SSL_set_bio(tls, adapter, adapter);
    return true;
}

bool Channel::acceptTls(const TlsContext& context) {
    if (!attachTls(context)) return false;
    SSL_set_accept_state(tls);
    return true;
}

void Channel::beginTls(const TlsContext& context, const std::string& host) {
    if (!attachTls(context)) throw std::runtime_error("TLS initialization failed");
    SSL_set_connect_state(tls);
    if (!expectHost(tls, host)) throw std::runtime_error("invalid TLS hostname");
}

void Channel::connectTls(const TlsContext& context, const std::string& host, platform::Deadline deadline) {
    beginTls(context, host);
    for (Transfer::Status step; (step = handshake()) != Transfer::Moved;) {
        // The certificate is asked about first, since its refusal also shows up as a failed
        // handshake and the reason would be lost. Before one has arrived the verdict is
        // `X509_V_OK`.
        if (const long verdict = SSL_get_verify_result(tls); verdict != X509_V_OK)
            throw std::runtime_error(std::string("TLS certificate not trusted: ") +
                                     X509_verify_cert_error_string(verdict));
        if (step != Transfer::WouldBlock) throw std::runtime_error("TLS handshake failed");
        const auto awaited = waitsToWrite ? platform::Interest::Write : platform::Interest::Read;
        if (!platform::waitFor(own, awaited, deadline)) throw std::runtime_error("TLS handshake timed out");
    }
}

// The library's queue of faults belongs to the thread. It is emptied before each call, or one connection
// would be blamed for the fault of another.
Transfer Channel::outcomeOf(int result) {
    // `SSL_get_error` looks at the thread's queue, so it must run before the queue is cleared
    // below.
    const int reason = SSL_get_error(tls, result);
    waitsToWrite = reason == SSL_ERROR_WANT_WRITE;
    if (result > 0) return {Transfer::Moved, static_cast<std::size_t>(result)};
    if (reason == SSL_ERROR_WANT_READ || waitsToWrite) return {Transfer::WouldBlock};
    ERR_clear_error();
    // A peer may close the socket without a TLS farewell; `streamEnded` lets that count as an end,
    // not a failure.
    return {reason == SSL_ERROR_ZERO_RETURN || streamEnded ? Transfer::Ended : Transfer::Failed};
}

Transfer::Status Channel::handshake() {
    if (isEstablished()) return Transfer::Moved;
    ERR_clear_error();
    const Transfer::Status status = outcomeOf(SSL_do_handshake(tls)).status;
    handshakeDone = status == Transfer::Moved;
    return status;
}

Transfer Channel::read(std::span<std::uint8_t> into) {
    if (!tls) return own.receive(into);
    ERR_clear_error();
    return outcomeOf(SSL_read(tls, into.data(), static_cast<int>(std::min(into.size(), tlsRecordSize))));
}

Transfer Channel::sendPlain(ByteView bytes) {
    const Transfer sent = own.send(bytes);
    written += sent.bytes;
    return sent;
}

Transfer Channel::write(ByteView bytes) {
    if (!tls) return sendPlain(bytes);
    // After a write that would block, OpenSSL wants the same bytes again and no shorter length. If
    // 5,000 bytes were held up and the caller now offers 9,000, only the first 5,000 are retried.
    // The caller must therefore keep unsent bytes at the front and never offer fewer.
    if (pendingTlsWrite == 0) pendingTlsWrite = std::min(bytes.size(), tlsRecordSize);
    ERR_clear_error();
    const Transfer sent = outcomeOf(SSL_write(tls, bytes.data(), static_cast<int>(pendingTlsWrite)));
    if (sent.status == Transfer::Moved) pendingTlsWrite = 0;
    return sent;
}

void Channel::sayGoodbye() {
    // OpenSSL cannot shut down a session whose handshake is unfinished, and after the end of the
    // stream nobody is left to read the farewell.
    if (!handshakeDone || streamEnded) return;
    SSL_shutdown(tls);
    ERR_clear_error();
}

// Bytes already decrypted no longer make the socket readable, so waiting on the socket alone could
// leave them lying here.
bool Channel::bufferedInput() const { return tls && SSL_pending(tls) > 0; }

}  // namespace vh::net
