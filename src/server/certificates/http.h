#pragma once

#include "server/certificates/dates.h"

#include <map>

// The little of HTTP/1.1 that an authority needs, as functions on bytes. They refuse whatever is ambiguous.
namespace vh::srv::acme {

struct Url {
    std::string origin;  // The scheme, the host and the port as they were written.
    std::string host;
    std::string path;
    std::uint16_t port = 443;
};

enum class Method : std::uint8_t { Get, Head, Post };

struct Response {
    int status = 0;
    std::map<std::string, std::string> headers;  // The names are in lower case.
    std::string body;

    // Returns an empty text for a header that is absent.
    std::string header(const std::string& name) const;
};

constexpr std::size_t largestHead = 32 << 10, largestBody = 1 << 20;

// Takes an HTTPS address apart. Throws for any other, and for one with a user or a fragment.
Url url(std::string_view text);

std::string requestText(const Url& to, Method method, std::string_view body);

// Reads all that the peer sent before it closed. Throws unless that is one whole answer, of whatever status.
Response parseResponse(std::string_view bytes, Method asked);

// Returns the wait that the answer asks for, between one second and one week, or else `fallback`.
int retryAfter(const Response& response, int fallback, UnixTime now = unixNow());

}  // namespace vh::srv::acme
