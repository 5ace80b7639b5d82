#include "platform/wall_clock.h"
#include "tests/net/link/authority.h"
#include "tests/net/session/scripted_server.h"

namespace vh::net {
namespace {

struct SigningIn : ScriptedServer {
    static constexpr std::uint32_t rounds = 1000;
    const Bytes serverNonce = Bytes(32, 9), firstToken = Bytes(32, 'a'), secondToken = Bytes(32, 'b');
    Bytes salt = Bytes(16, 1);
    const auth::Credential account =
        auth::makeCredential(auth::deriveKeys("correct horse", salt, rounds), salt, rounds);
    Bytes message;

    void begin() {
        session.signIn.setLogin("Ann", Secret("correct horse"));
        connect();
    }

    // Returns the session's answer.
    Bytes challenge(bool isNewName = false) {
        say(Msg::SignInRequired);
        const Bytes opening = take(Msg::AuthBegin).value();
        Reader reader(opening);
        const std::string name = reader.str();
        message = auth::authMessage(name, reader.bytes(), serverNonce, salt, rounds);
        say(Msg::AuthChallenge, payloadOf(isNewName, salt, rounds, serverNonce));
        for (; session.line.isOpen(); settle())
            if (const auto answer = take(isNewName ? Msg::Register : Msg::AuthProof)) return *answer;
        return {};
    }

    void signInByPassword() {
        const Bytes proof = challenge();
        ASSERT_TRUE(auth::verifyClientProof(account, message, ByteView(proof).last(32)));
        say(Msg::AuthResult,
            payloadOf(U8{0}, auth::serverSignature(account.serverKey, message), "", firstToken));
        welcome();
    }
};

TEST_F(SigningIn, RegistersANewName) {
    begin();
    EXPECT_EQ(challenge(true), payloadOf(account.storedKey, account.serverKey));
    say(Msg::AuthResult, payloadOf(U8{1}, auth::serverSignature(account.serverKey, message), ""));
    welcome();
    EXPECT_TRUE(session.signIn.authState == AuthState::Registered && session.state() == SessionState::Lobby);
}

TEST_F(SigningIn, DistrustsAServerThatSkipsOrBendsAStep) {
    const Frame sound = {Msg::AuthChallenge, payloadOf(false, salt, rounds, serverNonce)};
    const std::pair<std::vector<Frame>, std::string_view> cases[] = {
        {{{Msg::Welcome, payloadOf(ownId, "Ann", U8{0})}}, "the server let us in without checking"},
        {{{Msg::AuthResult, payloadOf(U8{0}, "", "")}}, "the server answered a login we never made"},
        {{{Msg::AuthResult, payloadOf(U8{2}, "", "")}}, "the server refused the login"},
        {{{Msg::AuthChallenge, payloadOf(false, salt, 999U, serverNonce)}},
         "the server asked for an unreasonable"},
        {{{Msg::AuthChallenge, payloadOf(false, salt, 5000001U, serverNonce)}},
         "the server asked for an unreasonable"},
        {{{Msg::AuthChallenge, payloadOf(false, salt, rounds, Bytes(31))}}, "malformed login challenge"},
        {{sound, {Msg::SignInRequired, {}}, sound}, "the server sent a second login challenge"},
    };
    for (const auto& [frames, error] : cases) {
        begin();
        say(Msg::SignInRequired);
        for (const Frame& frame : frames) say(frame.type, frame.payload);
        EXPECT_TRUE(session.state() == SessionState::Closed && session.error().starts_with(error))
            << session.error();
    }
    begin();
    challenge();
    say(Msg::AuthResult, payloadOf(U8{0}, Bytes(32), ""));
    EXPECT_TRUE(session.error().starts_with("the server failed to prove it knows this account"));
}

TEST_F(SigningIn, ResumesWithoutThePasswordButOnlyForTheSameAccount) {
    SessionToken token;
    session.signIn.setSessionToken(&token, false);
    begin();
    signInByPassword();
    EXPECT_TRUE(token.secret.empty()) << "a token that came in the clear is not kept";
    play();
    hangUp();
    meet([&] { session.reconnect(session.redial().get(), now); });
    signInByPassword();
    EXPECT_TRUE(take(Msg::ResumeSeat));

    hangUp();
    meet([&] { session.reconnect(session.redial().get(), now); });
    salt[0] ^= 1;
    challenge();
    EXPECT_EQ(session.error(), "cannot sign in again to reconnect");
    EXPECT_FALSE(session.canReconnect());
}

TEST_F(SigningIn, ResumesByTokenWhenStrangersHaveLockedTheAccount) {
    test::Authority authority;
    tls = authority.contextFor(authority.serverCertificate("IP:127.0.0.1"));
    SessionToken token;
    session.signIn.setSessionToken(&token, false);
    begin();
    signInByPassword();
    play();
    hangUp();
    meet([&] { session.reconnect(session.redial().get(), now); });
    say(Msg::SignInRequired);
    EXPECT_FALSE(take(Msg::TokenSignIn)) << "a server that was started anew does not know it";
    say(Msg::AuthResult, payloadOf(U8{4}, "", "try again in 30s"));
    EXPECT_EQ(take(Msg::TokenSignIn), payloadOf("Ann", firstToken));
    say(Msg::AuthResult, payloadOf(U8{0}, "", "", secondToken));
    welcome();
    EXPECT_TRUE(take(Msg::ResumeSeat));

    hangUp();
    meet([&] { session.reconnect(session.redial().get(), now); });
    say(Msg::SignInRequired);
    say(Msg::AuthResult, payloadOf(U8{4}, "", "try again in 30s"));
    say(Msg::AuthResult, payloadOf(U8{2}, "", "sign in with your password"));
    EXPECT_EQ(session.error(), "the match has ended: the server was started anew");
}

TEST_F(SigningIn, ATokenIsSpentOnceAndNeverSentInTheClear) {
    test::Authority authority;
    tls = authority.contextFor(authority.serverCertificate("IP:127.0.0.1"));
    SessionToken token;
    session.signIn.setSessionToken(&token, false);
    begin();
    signInByPassword();

    now += 5000;
    session.signIn.setSessionToken(&token, true);
    connect();
    say(Msg::SignInRequired);
    EXPECT_EQ(take(Msg::TokenSignIn), payloadOf("Ann", firstToken));
    say(Msg::AuthResult, payloadOf(U8{0}, "", "", secondToken));
    EXPECT_TRUE(token.secret.view() == std::string(32, 'b') && token.retired.empty() &&
                token.issuedAtMs == 1000);

    connect();
    say(Msg::SignInRequired);
    say(Msg::AuthResult, payloadOf(U8{4}, "", "try again in 2s"));
    ASSERT_TRUE(token.secret.empty() && token.retired.size() == 1);

    SteadyClock clock;
    token.retired[0].issuedAtMs = clock.ms();
    const auto revoking = std::async(std::launch::async, [&] { revokeSessionToken(token, 0, clock); });
    Conn last(listener.accept(), tls);
    Frame frame;
    while (frame.type != Msg::RevokeToken &&
           (last.poll(frame) || (!last.peerClosed && last.recv() && last.error.empty()))) {}
    EXPECT_EQ(frame.payload, payloadOf("Ann", secondToken));
    last.closeNow();
    revoking.wait();

    tls.reset();
    token = {"127.0.0.1", listener.port(), "Ann", Secret(std::string(32, 'c')), now, {}};
    connect();
    say(Msg::SignInRequired);
    EXPECT_EQ(session.error(), "sign in with your password");
}

}  // namespace
}  // namespace vh::net
