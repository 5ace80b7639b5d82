#include "server/certificates/http.h"

#include <algorithm>
#include <stdexcept>

// The bytes are an authority's answer, whose headers and body then serve as the addresses and dates in one.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace vh::srv::acme;
    try {
        const Response answer = parseResponse({reinterpret_cast<const char*>(data), size}, Method::Get);
        if (answer.body.size() > size || retryAfter(answer, 1, 0) < 1) __builtin_trap();
        if (const auto time = rfc3339(answer.body)) utcText(*time);
        // No address may add a line to the request that is sent to it.
        const std::string request = requestText(url(answer.header("location")), Method::Get, {});
        if (std::ranges::count(request, '\n') != 6) __builtin_trap();
    } catch (const std::runtime_error&) {}
    return 0;
}
