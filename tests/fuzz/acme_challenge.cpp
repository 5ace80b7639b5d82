#include "server/certificates/challenge.h"

// The first byte says in what pieces the rest arrives. Only the one right request may be shown the proof.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    using namespace vh::srv::acme;
    if (size == 0) return 0;
    const Proof proof = {"t", "the.proof"};
    const std::string_view request(reinterpret_cast<const char*>(data) + 1, size - 1);
    const std::size_t piece = 1 + data[0] * 8U;
    Exchange exchange;
    for (std::size_t at = 0; at < request.size() && exchange.answer().empty(); at += piece)
        if (!exchange.hear(request.substr(at, piece), proof)) return 0;
    if (exchange.answer().ends_with(proof.keyAuthorization) &&
        !request.starts_with("GET /.well-known/acme-challenge/t HTTP/1."))
        __builtin_trap();
    return 0;
}
