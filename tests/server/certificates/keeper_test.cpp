#include "server/certificates/acme_certificates.h"
#include "server/certificates/renewal.h"
#include "tests/server/certificates/scripted_authority.h"

namespace vh::srv::acme {
namespace {

using namespace test;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;
namespace fs = std::filesystem;

std::string problem(int status, const std::string& type, const std::string& headers = "") {
    return httpAnswer(status, R"({"type":"urn:ietf:params:acme:error:)" + type + "\"}", headers);
}

std::string window(UnixTime start, UnixTime end) {
    const auto quoted = [](UnixTime time) {
        return '"' + utcText(time).replace(10, 1, "T").replace(19, 4, "Z") + '"';
    };
    return R"({"explanationURL":"why\n","suggestedWindow":{"start":)" + quoted(start) + R"(,"end":)" +
           quoted(end) + "}}";
}

struct Keeping : testing::Test {
    ScriptedAuthority authority;
    const TempFolder& folder = authority.folder;
    AcmeOptions options = acmeOptions(folder, authority.url("/dir"));
    const fs::path state = folder.path / "state";
    const UnixTime now = unixNow();
    std::optional<Keeper> keeper;

    std::string restart() {
        return loggedBy([&] { keeper.emplace(options); });
    }
    std::string pass(UnixTime later = 0) {
        return loggedBy([&] { keeper->pass(now + later); });
    }
    void obtainFirst() {
        restart();
        ASSERT_THAT(pass(), HasSubstr("certificate installed"));
    }
    std::size_t orders() { return authority.asked("/new").size(); }
    std::string refusalToStart() {
        return faultOf([&] { Keeper{options}; });
    }
};

TEST(Domain, IsOnePublicName) {
    const std::string label(63, 'a'), longest = label + '.' + label + '.' + label + '.' + label.substr(2);
    for (const std::string& name : {std::string("a-1.b"), longest}) EXPECT_TRUE(validDomain(name)) << name;
    for (const std::string& name :
         std::vector<std::string>{"", "host", "A.b", "*.a.b", "a.b.", ".a.b", "a..b", "-a.b", "a-.b",
                                  "10.0.0.1", "a.b,DNS:c.d", label + "a.b", longest + 'a'})
        EXPECT_FALSE(validDomain(name)) << name;
}

TEST_F(Keeping, KeepsItsFolderToItself) {
    obtainFirst();
    EXPECT_THAT(refusalToStart(), HasSubstr("already in use by another running vhserver"));
    keeper.reset();
    for (const fs::path& path : {state, state / "current.pem"}) fs::permissions(path, fs::perms::all);
    restart();
    EXPECT_EQ(fs::status(state).permissions(), fs::perms::owner_all);
    for (const fs::directory_entry& file : fs::directory_iterator(state))
        EXPECT_EQ(file.status().permissions(), fs::perms::owner_read | fs::perms::owner_write) << file.path();

    keeper.reset();
    options.domain = "other.test";
    EXPECT_THAT(refusalToStart(), HasSubstr("belongs to another hostname or CA"));
    options.domain = gameHost;
    folder.write("state/retry.json", "[]");
    EXPECT_THAT(refusalToStart(), HasSubstr("retry.json"));
    // A file that cannot be read must not pass for a missing one, and be replaced.
    fs::remove(state / "identity.json");
    fs::create_symlink("identity.json", state / "identity.json");
    EXPECT_THAT(refusalToStart(), HasSubstr("cannot read state file"));
    fs::create_hard_link(state / "acme.service-lock", state / "alias");
    EXPECT_THAT(refusalToStart(), HasSubstr("without aliases"));
}

TEST_F(Keeping, ReplacesADamagedCertificateButNeverTheAccountKey) {
    folder.write("state/current.pem", "damaged");
    folder.write("state/account.pem", "damaged");
    EXPECT_THAT(restart(), HasSubstr("stored certificate unavailable"));
    EXPECT_THAT(pass(), HasSubstr("cannot load/create account key"));
    EXPECT_EQ(textIn(state / "account.pem"), "damaged");
    fs::remove(state / "account.pem");
    pass(hour);
    EXPECT_TRUE(keeper->context());
    EXPECT_EQ(textIn(state / "retry.json"), R"({"failures":0,"next":0})");
}

TEST_F(Keeping, AnAuthorityThatLiesCostsALineAndNothingElse) {
    obtainFirst();
    const auto first = keeper->context();
    const std::string stored = textIn(state / "current.pem");
    const std::string at = "Location: " + authority.url("/order") + "\r\n";
    const std::string ours = R"({"identifier":{"type":"dns","value":"game.test"},)";
    const struct {
        std::string path, answer, fault;
    } cases[] = {
        {"/account", ScriptedAuthority::cut, "CA TLS request failed"},
        {"/account", httpAnswer(200, std::string(2 << 20, ' ')), "CA response too large"},
        {"/account", httpAnswer(200, "{}"), "CA omitted account URL"},
        {"/account", httpAnswer(200, R"({"status":"revoked"})", at), "ACME account not valid"},
        {"/account", httpAnswer(400, "<html>"), "CA rejected request (HTTP 400)"},
        {"/account", problem(400, "invalidContact"), "acme:error:invalidContact"},
        {"/nonce", "HTTP/1.1 200 OK\r\n\r\n", "CA did not supply a nonce"},
        {"/new", httpAnswer(201, R"({"authorizations":["a","b"]})", at), "unexpected authorization count"},
        {"/new", httpAnswer(201, R"({"authorizations":["https://127.0.0.1:1/"]})", at),
         "CA endpoint changed origin"},
        {"/authz", httpAnswer(200, ours + R"("wildcard":true})"), "identifier mismatch"},
        {"/authz", httpAnswer(200, ours + R"("status":"pending","challenges":[{"type":"dns-01"}]})"),
         "does not offer HTTP-01"},
        {"/order", httpAnswer(200, R"({"status":"pending"})", "Retry-After: 900\r\n"),
         "CA requested a later retry"},
        {"/order", httpAnswer(200, R"({"status":"invalid"})"), "order not ready"},
        {"/finalize", httpAnswer(200, R"({"status":"invalid"})"), "certificate order failed"},
        {"/chain", httpAnswer(200, textIn(folder.path / "leaf.pem")), "certificate identity/key mismatch"},
    };
    UnixTime later = 61 * day;
    for (const auto& [path, answer, fault] : cases) {
        // Only a directory without a nonce makes the client ask for one. The poll for advice reads it first.
        if (path == "/nonce")
            for (int i = 0; i < 2; ++i)
                authority.script("/dir", "HTTP/1.1 200 OK\r\n\r\n{\"newAccount\":\"x\",\"newNonce\":\"" +
                                             authority.url(path) + "\"}");
        authority.script(path, answer);
        EXPECT_THAT(pass(later += 2 * day), HasSubstr(fault));
    }
    authority.certifiedName = "other.test";
    EXPECT_THAT(pass(later + 2 * day), HasSubstr("certificate identity/key mismatch"));
    EXPECT_EQ(keeper->context(), first);
    EXPECT_EQ(textIn(state / "current.pem"), stored);
}

TEST_F(Keeping, WaitsLongerAfterEachFailureAndAcrossARestart) {
    UnixTime later = 0;
    const std::pair<int, int> waits[] = {{7200, 7200}, {1, 600}, {1, 6000}, {1, day}, {1, day}};
    restart();
    for (const auto& [asked, wait] : waits) {
        authority.script("/new",
                         problem(429, "rateLimited", "Retry-After: " + std::to_string(asked) + "\r\n"));
        EXPECT_THAT(pass(later), HasSubstr("HTTP 429"));
        EXPECT_THAT(restart(), HasSubstr("to try at once, remove"));
        EXPECT_EQ(pass(later + wait - 1), "");
        later += wait + wait / 10 + 300;
    }
    EXPECT_THAT(pass(later), HasSubstr("certificate installed"));
}

TEST_F(Keeping, GivesUpOnEndlessBadNonces) {
    for (int i = 0; i < 16 + 15; ++i) authority.script("/new", problem(400, "badNonce"));
    restart();
    EXPECT_THAT(pass(), HasSubstr("CA repeatedly rejected fresh nonces"));
    EXPECT_THAT(pass(hour), HasSubstr("certificate installed"));
}

TEST_F(Keeping, RenewsByTheLifetimeWithoutAdvice) {
    obtainFirst();
    authority.days = 6;
    pass(60 * day - 1);
    EXPECT_EQ(orders(), 1U);
    pass(60 * day + hour);
    pass(3 * day - 1);
    EXPECT_EQ(orders(), 2U);
    pass(3 * day + hour);
    EXPECT_EQ(orders(), 3U);
    EXPECT_THAT(authority.asked("/new").back(), Not(HasSubstr("replaces")));
}

TEST_F(Keeping, FollowsAdviceAndNamesWhatItReplaces) {
    obtainFirst();
    authority.script("/advice", httpAnswer(200, window(now + day, now + day + 9), "Retry-After: 1\r\n"));
    EXPECT_THAT(pass(), HasSubstr("; CA explanation: why\\x0a\n"));
    EXPECT_EQ(pass(59), "");
    EXPECT_THAT(pass(60), HasSubstr("unusable (HTTP 404); keeping current schedule"));
    authority.script("/dir", httpAnswer(200, R"({"renewalInfo":"https://127.0.0.1:1/"})"));
    EXPECT_THAT(pass(day - 1), HasSubstr("unavailable: ACME: CA endpoint changed origin"));
    EXPECT_EQ(orders(), 1U);

    authority.script("/new", problem(409, "alreadyReplaced"));
    EXPECT_THAT(pass(day + 9), HasSubstr("certificate installed"));
    const std::string id = authority.asked("/advice").at(0);
    EXPECT_TRUE(id.ends_with(".AIc")) << id;  // The serial number 0x87 needs a zero byte before it.
    const std::string plain = R"({"identifiers":[{"type":"dns","value":"game.test"}])";
    EXPECT_THAT(authority.asked("/new"),
                ElementsAre(plain + '}', plain + R"(,"replaces":")" + id + "\"}", plain + '}'));
}

TEST_F(Keeping, RenewsARevokedCertificateAtOnce) {
    obtainFirst();
    authority.revokeFirst();
    EXPECT_THAT(pass(), HasSubstr("current certificate is revoked"));
    pass();
    EXPECT_EQ(orders(), 2U);
}

TEST_F(Keeping, TellsAnUnverifiedAuthorityNothing) {
    const TempFolder other;
    makeCertificate(other.path);
    restart();
    EXPECT_THAT(pass(), HasSubstr("CA certificate verification failed"));
    EXPECT_TRUE(authority.asked("/dir").empty());
}

TEST_F(Keeping, AStopIsNoFailure) {
    authority.script("/order", ScriptedAuthority::stall);
    const std::string log = loggedBy([&] {
        const AcmeCertificates certificates(options);
        await([&] { return !authority.asked("/order").empty(); });
        EXPECT_FALSE(certificates.context());
    });
    EXPECT_EQ(log, "ACME: obtaining certificate for game.test\n");
    EXPECT_FALSE(fs::exists(state / "retry.json"));
}

}  // namespace
}  // namespace vh::srv::acme
