/*
 * Carries one request over a fresh TLS connection and collects the answer. Constructing a Call
 * looks up the host, connects, shakes hands and checks for revocation, so no byte of the request
 * leaves before the peer has passed. The request is then sent, and the answer is read to its end
 * before it is parsed. The steps on the channel are judged by `advanced`, which also notices a
 * stop or the deadline and waits when the channel would block.
 */
#include "server/certificates/https.h"

#include "net/link/channel.h"
#include "net/link/revocation.h"
#include "platform/poll_set.h"
#include "server/certificates/fault.h"

#include <algorithm>
#include <future>
#include <openssl/ssl.h>
#include <thread>

namespace vh::srv::acme {

namespace {

using namespace std::chrono_literals;
using platform::Deadline;
using platform::Socket;
using platform::Transfer;

constexpr auto callLimit = 30s, addressLimit = 5s;

Deadline after(std::chrono::milliseconds span) { return std::chrono::steady_clock::now() + span; }

Socket reach(const Url& to, Deadline deadline, const StopToken& stop) {
    const auto addresses = platform::resolve(to.host, to.port, deadline);
    require(!addresses.empty(), "cannot resolve CA");
    for (const platform::SocketAddress& address : addresses) {
        require(!isStopped(stop), "cancelled");
        // The shorter limit for each address keeps one that does not respond from using up the
        // time for the others.
        if (Socket stream = platform::connectTo(address, std::min(deadline, after(addressLimit))))
            return stream;
    }
    fail("cannot connect to CA");
}

// Neither the look-up nor a connection attempt can be interrupted, so a stop leaves them behind on their
// thread.
Socket reachUnlessStopped(const Url& to, Deadline deadline, const StopToken& stop) {
    // The task captures copies, since its thread may outlive this call and the caller's arguments.
    std::packaged_task task([=] { return reach(to, deadline, stop); });
    std::future<Socket> stream = task.get_future();
    std::thread(std::move(task)).detach();
    while (stream.wait_for(stopLatency) != std::future_status::ready) require(!isStopped(stop), "cancelled");
    // This also rethrows whatever `reach` threw on the other thread.
    return stream.get();
}

class Call {
  public:
    Call(const Url& to, const StopToken& token)
        : stop(token), channel(reachUnlessStopped(to, deadline, stop)) {
        try {
            channel.beginTls(*net::TlsContext::client(), to.host);
        } catch (const std::runtime_error&) {
            fail("CA TLS setup failed");
        }
        while (!advanced(channel.handshake())) {}
        // The peer's certificate is known only after the handshake. Only a clear verdict of
        // revoked ends the call; any other status lets it go on.
        const net::RevocationResult verdict = net::checkPeerRevocation(channel.session(), revocationLimitMs);
        require(verdict.status != net::RevocationStatus::Revoked, "CA certificate revoked");
    }

    void send(ByteView rest) {
        // A write may take only part of the bytes, so the rest is offered again until nothing is
        // left.
        while (!rest.empty())
            if (const Transfer sent = channel.write(rest); advanced(sent.status))
                rest = rest.subspan(sent.bytes);
    }

    // Only the peer's TLS goodbye ends the answer. Anybody on the way could end the stream beneath it.
    std::string receiveAll() {
        std::string bytes;
        for (std::array<std::uint8_t, 8192> block;;) {
            const Transfer got = channel.read(block);
            // This must come before `advanced`, which treats an ended stream as a failure. An end
            // without the goodbye falls through to it and throws.
            if (got.status == Transfer::Ended &&
                (SSL_get_shutdown(channel.session()) & SSL_RECEIVED_SHUTDOWN))
                return bytes;
            if (advanced(got.status)) bytes.append(reinterpret_cast<const char*>(block.data()), got.bytes);
            require(bytes.size() <= largestHead + largestBody, "CA response too large");
        }
    }

  private:
    // Members are initialised in this order: connecting the channel needs the deadline and the
    // token, and the look-up already counts towards the 30 seconds.
    const Deadline deadline = after(callLimit);
    const StopToken stop;
    net::Channel channel;

    // Judges one step of the channel. After one that would block, it waits a little and returns false.
    bool advanced(Transfer::Status step) const {
        // Both checks come before success is reported, so a peer that keeps sending tiny pieces
        // cannot outlast the deadline.
        require(!isStopped(stop), "cancelled");
        require(std::chrono::steady_clock::now() < deadline, "network timeout");
        if (step == Transfer::Moved) return true;
        // A failed verification is looked for first, since it explains more than the general
        // message below.
        if (const long verdict = SSL_get_verify_result(channel.session()); verdict != X509_V_OK)
            fail(std::string("CA certificate verification failed: ") +
                 X509_verify_cert_error_string(verdict));
        require(step == Transfer::WouldBlock, "CA TLS request failed");
        // TLS may have to write in order to read and the reverse, so the channel says what to wait
        // for. The step is repeated after the wait, whatever ended it.
        const auto awaited = channel.wantWrite() ? platform::Interest::Write : platform::Interest::Read;
        platform::waitFor(channel.socket(), awaited, after(stopLatency));
        return false;
    }
};

}  // namespace

Response https(const std::string& address, Method method, std::string_view body, const StopToken& stop) {
    const Url to = url(address);
    Call call(to, stop);
    call.send(viewOf(requestText(to, method, body)));
    return parseResponse(call.receiveAll(), method);
}

}  // namespace vh::srv::acme
