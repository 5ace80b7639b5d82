/*
 * Turns requests into bytes and bytes into answers, without touching the network. An address is
 * split by url, and requestText builds the request from its parts. parseResponse expects
 * everything the connection delivered: it cuts the head off at the blank line, reads the status
 * and the headers from it, and lets these decide how the body is framed. Malformed input ends in
 * an exception, while retryAfter falls back to a given wait.
 */
#include "server/certificates/http.h"

#include "base/ascii.h"
#include "server/certificates/fault.h"

#include <algorithm>
#include <charconv>

namespace vh::srv::acme {

namespace {

constexpr std::string_view scheme = "https://", lineEnd = "\r\n";
constexpr std::size_t none = std::string_view::npos;

// Returns nothing unless the whole text is one number that fits the type.
template <class Number>
std::optional<Number> numberIn(std::string_view text, int base = 10) {
    // from_chars takes neither leading blanks nor a plus sign, and an empty text is an error to
    // it. Comparing the end refuses trailing characters, such as those in "12a".
    Number number = 0;
    const char* const end = text.data() + text.size();
    const auto read = std::from_chars(text.data(), end, number, base);
    if (read.ec != std::errc() || read.ptr != end) return {};
    return number;
}

// Takes the first line and its end off the text.
std::string_view takeLine(std::string_view& text) {
    // Without a line end the whole text is the line, and the minimum keeps the removal within the
    // text.
    const std::string_view line = text.substr(0, text.find(lineEnd));
    text.remove_prefix(std::min(text.size(), line.size() + lineEnd.size()));
    return line;
}

int statusIn(std::string_view line) {
    constexpr std::size_t versionSize = 9, statusSize = 3;
    require(line.starts_with("HTTP/1.1 ") || line.starts_with("HTTP/1.0 "), "invalid CA HTTP response");
    // The check above guarantees nine characters, so substr cannot throw here. It may return fewer
    // than three, which the size check below refuses.
    const std::string_view digits = line.substr(versionSize, statusSize);
    const std::optional<int> status = numberIn<int>(digits);
    require(status && digits.size() == statusSize, "invalid HTTP status");
    return *status;
}

void addHeader(Response& response, std::string_view line) {
    const std::size_t colon = line.find(':');
    require(colon != none, "invalid HTTP header");
    const std::string name = lowered(line.substr(0, colon));
    // These two headers decide where the body ends, so a second one would leave that open. For
    // other names the last value wins.
    const bool frames = name == "content-length" || name == "transfer-encoding";
    require(!frames || !response.headers.contains(name), "duplicate HTTP framing header");
    // A value that is missing or all blanks finds no position, and the minimum turns that into an
    // empty text.
    response.headers[name] = line.substr(std::min(line.find_first_not_of(" \t", colon + 1), line.size()));
}

// Joins the chunks until one of size zero: "5", "hello" and "0", each on its own line, give
// "hello".
std::string joinChunks(std::string_view rest) {
    for (std::string body;;) {
        require(rest.find(lineEnd) != none, "invalid HTTP chunk");
        const std::string_view line = takeLine(rest);
        // Whatever follows a semicolon is an extension and is ignored. An unreadable size becomes
        // the largest possible number, so the limit below refuses it too. That limit also keeps
        // the later addition from overflowing.
        const std::size_t size = numberIn<std::size_t>(line.substr(0, line.find(';')), 16).value_or(none);
        require(size <= largestBody, "invalid chunk length");
        if (size == 0) return body;
        // The size is compared first, because substr throws for a start past the end.
        require(rest.size() >= size && rest.substr(size).starts_with(lineEnd), "truncated HTTP chunk");
        body += rest.substr(0, size);
        rest.remove_prefix(size + lineEnd.size());
    }
}

std::string bodyOf(const Response& head, std::string_view rest) {
    const bool hasLength = head.headers.contains("content-length");
    if (head.headers.contains("transfer-encoding")) {
        require(head.header("transfer-encoding") == "chunked" && !hasLength, "unsupported HTTP framing");
        return joinChunks(rest);
    }
    // Without a length the body is all that came before the close, which requestText asks for. An
    // unreadable length equals no size and is refused as well.
    require(!hasLength || numberIn<std::size_t>(head.header("content-length")) == rest.size(),
            "truncated HTTP body");
    return std::string(rest);
}

}  // namespace

std::string Response::header(const std::string& name) const {
    const auto found = headers.find(name);
    return found == headers.end() ? std::string() : found->second;
}

Url url(std::string_view text) {
    // The path and the host go into the request as they stand, so a blank or a line break in them
    // would change its structure.
    require(text.starts_with(scheme) && text.find_first_of("\t\n\r #@") == none, "invalid HTTPS endpoint");
    const std::size_t slash = text.find('/', scheme.size());
    const std::string_view origin = text.substr(0, slash), authority = origin.substr(scheme.size());
    const std::size_t colon = authority.find(':');
    Url parts{std::string(origin), std::string(authority.substr(0, colon)),
              std::string(slash == none ? "/" : text.substr(slash))};
    // An unreadable port becomes 0 and fails the next check. So does a bracketed IPv6 address,
    // because its first colon is taken for the start of the port.
    if (colon != none) parts.port = numberIn<std::uint16_t>(authority.substr(colon + 1)).value_or(0);
    require(parts.port != 0, "invalid HTTPS port");
    require(!parts.host.empty(), "missing HTTPS hostname");
    return parts;
}

// The names are indexed by the value of Method and must keep its order. Only a POST announces the
// length of its body, so other methods should be given none.
std::string requestText(const Url& to, Method method, std::string_view body) {
    constexpr const char* names[] = {"GET ", "HEAD ", "POST "};
    std::string text = names[static_cast<int>(method)] + to.path +
                       " HTTP/1.1\r\nHost: " + to.origin.substr(scheme.size()) +
                       "\r\nUser-Agent: VH-ACME/1\r\nConnection: close\r\n"
                       "Accept: application/json, application/pem-certificate-chain\r\n";
    if (method == Method::Post)
        text +=
            "Content-Type: application/jose+json\r\nContent-Length: " + std::to_string(body.size()) + "\r\n";
    return text.append(lineEnd).append(body);
}

Response parseResponse(std::string_view bytes, Method asked) {
    constexpr std::string_view headEnd = "\r\n\r\n";
    const std::size_t headSize = bytes.find(headEnd);
    // A missing end of the head gives the largest possible position, which this one comparison
    // refuses along with a head that is too long.
    require(headSize <= largestHead, "invalid CA HTTP headers");
    std::string_view head = bytes.substr(0, headSize);
    Response response;
    response.status = statusIn(takeLine(head));
    while (!head.empty()) addHeader(response, takeLine(head));
    // An answer to HEAD may state the length of a body that it does not carry, so its framing is
    // not checked.
    if (asked != Method::Head) response.body = bodyOf(response, bytes.substr(headSize + headEnd.size()));
    require(response.body.size() <= largestBody, "CA response too large");
    return response;
}

int retryAfter(const Response& response, int fallback, UnixTime now) {
    constexpr UnixTime week = 7 * 86400;
    const auto bounded = [&](UnixTime seconds) {
        // The bounds apply before the cast, so a date far ahead cannot overflow the int. A date
        // that has passed gives 1 second.
        return static_cast<int>(std::clamp(seconds, UnixTime{1}, +week));
    };
    const std::string value = response.header("retry-after");
    if (const auto seconds = numberIn<std::int32_t>(value)) return bounded(*seconds);
    if (const auto date = httpDate(value)) return bounded(*date - now);
    return fallback;
}

}  // namespace vh::srv::acme
