#include "server/certificates/http.h"

#include "server/certificates/renewal.h"
#include "tests/server/certificates/aids.h"

namespace vh::srv::acme {
namespace {

using test::faultOf;

TEST(Http, ReadsAnAddressOrRefusesIt) {
    EXPECT_TRUE(requestText(url("https://ca.test"), Method::Get, "")
                    .starts_with("GET / HTTP/1.1\r\nHost: ca.test\r\n"));
    EXPECT_EQ(url("https://ca.test/a:1").port, 443);
    const std::pair<const char*, const char*> cases[] = {
        {"http://ca.test/", "invalid HTTPS endpoint"},
        {"https://ca.test@evil.test/", "invalid HTTPS endpoint"},
        {"https://ca.test/\r\nX:y", "invalid HTTPS endpoint"},
        {"https://ca.test:/", "invalid HTTPS port"},
        {"https://ca.test:65537", "invalid HTTPS port"},
        {"https://ca.test:44x", "invalid HTTPS port"},
        {"https://:443", "missing HTTPS hostname"},
    };
    for (const auto& row : cases)
        EXPECT_EQ(faultOf([&] { url(row.first); }), std::string("ACME: ") + row.second);
}

TEST(Http, ReadsWholeAnswers) {
    const Response chunked = parseResponse(
        "HTTP/1.1 201 Created\r\nReplay-Nonce: a\r\nreplay-NONCE:\t b\r\nTransfer-Encoding: chunked\r\n\r\n"
        "4\r\nabcd\r\nA;ext=1\r\nefghi\r\njkl\r\n0\r\nTrailer: x\r\n\r\n",
        Method::Post);
    EXPECT_EQ(chunked.status, 201);
    EXPECT_EQ(chunked.header("replay-nonce"), "b");
    EXPECT_EQ(chunked.body, "abcdefghi\r\njkl");
    EXPECT_EQ(parseResponse("HTTP/1.0 200\r\n\r\nall", Method::Get).body, "all");
    EXPECT_EQ(parseResponse("HTTP/1.1 200 OK\r\nContent-Length: 25\r\n\r\n", Method::Head).body, "");
}

TEST(Http, RefusesBrokenAnswers) {
    const std::string ok = "HTTP/1.1 200 OK\r\n", chunks = ok + "Transfer-Encoding: chunked\r\n\r\n";
    const std::pair<std::string, const char*> cases[] = {
        {ok, "invalid CA HTTP headers"},
        {ok + "X:" + std::string(largestHead, 'x') + "\r\n\r\n", "invalid CA HTTP headers"},
        {"HTTP/2 200\r\n\r\n", "invalid CA HTTP response"},
        {"HTTP/1.1 20\r\n\r\n", "invalid HTTP status"},
        {ok + "no colon\r\n\r\n", "invalid HTTP header"},
        {ok + "Content-Length: 0\r\ncontent-length: 0\r\n\r\n", "duplicate HTTP framing header"},
        {ok + "Content-Length: 3\r\n\r\nab", "truncated HTTP body"},
        {ok + "Content-Length: 1\r\n\r\nab", "truncated HTTP body"},
        {ok + "Content-Length: 5\r\nTransfer-Encoding: chunked\r\n\r\n0\r\n\r\n", "unsupported HTTP framing"},
        {chunks + "1\r\na\r\n", "invalid HTTP chunk"},
        {chunks + "ffffffffffffffff\r\n", "invalid chunk length"},
        {chunks + "4\r\nabcde\r\n0\r\n", "truncated HTTP chunk"},
        {chunks + "4\r\nab", "truncated HTTP chunk"},
        {ok + "\r\n" + std::string(largestBody + 1, 'x'), "CA response too large"},
    };
    for (const auto& row : cases)
        EXPECT_EQ(faultOf([&] { parseResponse(row.first, Method::Get); }),
                  std::string("ACME: ") + row.second);
}

constexpr UnixTime noon = 1740830400;  // of 1 March 2025

TEST(Dates, ReadsWhatAnAuthorityWrites) {
    const std::pair<const char*, std::optional<UnixTime>> times[] = {
        {"2025-03-01t12:00:00z", noon},
        {"2025-03-01T12:00:00.51+01:00", noon - 3600},
        {"2025-03-01T12:00:60-00:30", noon + 1859},
        {"2025-02-31T12:00:00Z", noon + 2 * day},
        {"2025-03-01T12:00:00", {}},
        {"2025-03-01T12:00:00.Z", {}},
        {"2025-13-01T12:00:00Z", {}},
        {"2025-03-01T12:00:00+0100", {}},
        {"2025-03-01T12:00:00Z ", {}},
    };
    for (const auto& [text, time] : times) EXPECT_EQ(rfc3339(text), time) << text;
    EXPECT_EQ(utcText(noon + 62), "2025-03-01 12:01:02 UTC");

    const std::pair<const char*, int> waits[] = {
        {"120", 120},
        {"-5", 1},
        {"999999999", 7 * day},
        {"soon", 77},
        {"", 77},
        {"Sat, 01 Mar 2025 12:00:30 GMT", 30},
        {"Fri, 28 Feb 2025 12:00:30 GMT", 1},
    };
    for (const auto& [text, seconds] : waits)
        EXPECT_EQ(retryAfter({503, {{"retry-after", text}}, ""}, 77, noon), seconds) << text;
}

TEST(Advice, PicksItsOwnMomentInTheWindow) {
    const std::string window =
        R"("suggestedWindow":{"start":"2025-03-01T12:00:00Z","end":"2025-03-02T12:00:00Z"})";
    const std::string body = '{' + window + '}';
    // The digest of "abc" begins with these bytes.
    constexpr std::uint64_t draw = 0xba7816bf8f01cfea;
    EXPECT_EQ(ariTime(body, "abc", noon + 9 * day, 0), noon + UnixTime{draw % (day + 1)});
    EXPECT_EQ(ariTime(body, "abc", noon + 100, 0), noon + UnixTime{draw % 101});
    EXPECT_EQ(ariTime(body, "abc", noon + 9 * day, noon + 2 * day), noon + 2 * day);
    EXPECT_FALSE(ariTime(body, "abc", noon, 0));
    EXPECT_FALSE(ariTime("[]", "abc", noon + day, 0));
    const std::string deep = std::string(40, '[') + std::string(40, ']');
    EXPECT_FALSE(ariTime('{' + window + ",\"x\":" + deep + '}', "abc", noon + day, 0));
}

}  // namespace
}  // namespace vh::srv::acme
