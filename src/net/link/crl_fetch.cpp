/*
 * Fetches one file over HTTP with a single request on a fresh connection. The URL is split and
 * checked, the host reached, the request sent, and the answer read until the server closes; only
 * then are its head and body examined. Each step throws on failure, and `fetchCrl` turns that into
 * its error text. One deadline, fixed at the start, is handed to all the network steps, so time
 * lost in one is missing in the next.
 */
#include "net/link/crl_fetch.h"

#include "base/ascii.h"
#include "platform/poll_set.h"

#include <algorithm>
#include <charconv>

namespace vh::net {

namespace {

using platform::Deadline;
using platform::Interest;
using platform::Socket;
using platform::Transfer;

constexpr std::size_t longestUrl = 1024;
constexpr std::size_t largestHead = 16384;
constexpr std::size_t largestCrl = 10 << 20;

struct Address {
    std::string host, path;
    std::uint16_t port = 80;
};

void require(bool holds, const char* fault) {
    if (!holds) throw std::runtime_error(fault);
}

Address parseUrl(std::string_view url) {
    constexpr std::string_view scheme = "http://";
    constexpr const char* fault = "unsupported CRL URL";
    const std::size_t slash = url.find('/', scheme.size());
    require(url.size() <= longestUrl && url.starts_with(scheme) && slash != url.npos &&
                url.find_first_of("\t\n\r #?@") == url.npos,
            fault);
    Address address;
    address.path = url.substr(slash);
    std::string_view host = url.substr(scheme.size(), slash - scheme.size());
    if (const std::size_t colon = host.rfind(':'); colon != host.npos && host.find(']') == host.npos) {
        const char* const end = host.data() + host.size();
        const auto read = std::from_chars(host.data() + colon + 1, end, address.port);
        // The number must fill the rest of the host: "80x", an empty port, 0 and 70000 are all
        // refused.
        require(read.ec == std::errc() && read.ptr == end && address.port != 0, fault);
        host = host.substr(0, colon);
    }
    // Brackets belong to the URL's way of writing an IPv6 address: "[::1]" is looked up as "::1".
    if (host.size() >= 3 && host.front() == '[' && host.back() == ']') host = host.substr(1, host.size() - 2);
    require(!host.empty(), fault);
    address.host = host;
    return address;
}

// Tries the addresses in the order given and keeps the first that connects. A slow one uses up
// time of those after it.
Socket reach(const Address& address, Deadline deadline) {
    const auto candidates = platform::resolve(address.host, address.port, deadline);
    require(!candidates.empty(), "cannot resolve CRL host");
    for (const platform::SocketAddress& candidate : candidates)
        if (Socket stream = platform::connectTo(candidate, deadline)) return stream;
    throw std::runtime_error("cannot connect to CRL host");
}

void ask(const Socket& stream, const Address& address, Deadline deadline) {
    // HTTP/1.0 with "Connection: close" lets the end of the stream mark the end of the body, which
    // `readToEnd` relies on.
    const std::string request = "GET " + address.path + " HTTP/1.0\r\nHost: " + address.host +
                                "\r\nUser-Agent: VH-CRL/1\r\nAccept: application/pkix-crl\r\n"
                                "Connection: close\r\n\r\n";
    for (ByteView rest = viewOf(request); !rest.empty();) {
        const Transfer sent = stream.send(rest);
        rest = rest.subspan(sent.bytes);
        // A send may take only part of the request, and the loop goes on with the rest. Sending
        // nothing is tolerated only when the socket was full and becomes writable before the
        // deadline.
        require(sent.bytes > 0 || (sent.status == Transfer::WouldBlock &&
                                   platform::waitFor(stream, Interest::Write, deadline)),
                "CRL request failed");
    }
}

std::string readToEnd(const Socket& stream, Deadline deadline) {
    std::string response;
    std::array<std::uint8_t, 16384> block;
    for (;;) {
        require(platform::waitFor(stream, Interest::Read, deadline), "CRL fetch timed out");
        const Transfer got = stream.receive(block);
        if (got.status == Transfer::Ended) return response;
        require(got.status != Transfer::Failed, "CRL receive failed");
        response.append(reinterpret_cast<const char*>(block.data()), got.bytes);
        // Checked after every block, so an endless answer is cut off early. `bodyOf` later applies
        // the separate limits to head and body.
        require(response.size() <= largestCrl + largestHead, "CRL too large");
    }
}

bool agreesOnLength(std::string_view head, std::size_t bodySize) {
    // The line break in front keeps the search from matching the tail of a longer field name. The
    // head must already be in lower case.
    constexpr std::string_view field = "\r\ncontent-length:";
    const std::size_t at = head.find(field);
    if (at == head.npos) return true;
    // With nothing behind the colon the search gives `npos`; the minimum turns that into an empty
    // range, which fails to parse and counts as a mismatch.
    const std::size_t digits = std::min(head.find_first_not_of(" \t", at + field.size()), head.size());
    std::uint64_t length = 0;
    return std::from_chars(head.data() + digits, head.data() + head.size(), length).ec == std::errc() &&
           length == bodySize;
}

std::string bodyOf(std::string_view response) {
    constexpr std::string_view blankLine = "\r\n\r\n";
    const std::size_t headSize = response.find(blankLine);
    // Without a blank line `headSize` is `npos`, which this limit refuses too, so the `substr` for
    // the body starts within the response.
    require(headSize <= largestHead &&
                (response.starts_with("HTTP/1.1 200") || response.starts_with("HTTP/1.0 200")),
            "CRL server did not return HTTP 200");
    const std::string head = lowered(response.substr(0, headSize));
    const std::string_view body = response.substr(headSize + blankLine.size());
    // A chunked body would have chunk sizes mixed into the data, and nothing here takes them out.
    require(head.find("\r\ntransfer-encoding:") == head.npos, "unsupported CRL HTTP framing");
    require(agreesOnLength(head, body.size()), "truncated CRL");
    require(!body.empty() && body.size() <= largestCrl, "invalid CRL size");
    return std::string(body);
}

}  // namespace

bool fetchCrl(const std::string& url, int timeoutMs, std::string& crlDer, std::string& error) {
    const Deadline deadline = std::chrono::steady_clock::now() + std::chrono::milliseconds(timeoutMs);
    try {
        const Address address = parseUrl(url);
        const Socket stream = reach(address, deadline);
        ask(stream, address, deadline);
        // Assigned only after all checks have passed, so a failed fetch leaves `crlDer` as it was.
        crlDer = bodyOf(readToEnd(stream, deadline));
        return true;
    } catch (const std::runtime_error& fault) {
        error = fault.what();
        return false;
    }
}

}  // namespace vh::net
