/*
 * Runs the client's side of a login as a small state machine, driven by the server's messages and
 * by pumpDerive(). By password it goes from a nonce to a challenge, a key derivation on a thread,
 * a proof and a result; by token it goes straight to awaiting the result. `attempt` holds what
 * belongs to one try, while `held` keeps the derived keys so that a resume needs no password. Each
 * handler checks the step first, and fail() is the common way out: it drops the attempt and closes
 * the line.
 */
#include "net/session/sign_in.h"

#include <future>

namespace vh::net {

namespace {

constexpr std::uint32_t leastWorkFactor = 1000, mostWorkFactor = 5'000'000;

}  // namespace

// Stretching the password takes many frames, so it has a thread. Destroying this waits for it.
struct SignIn::Derivation {
    std::future<auth::Keys> keys;
};

SignIn::SignIn(ServerLine& serverLine) : line(serverLine) {}
// Defined here because Derivation is a complete type only in this file, and the unique_ptr needs
// that to delete it.
SignIn::~SignIn() = default;

void SignIn::setLogin(std::string user, Secret secret) {
    userName = std::move(user);
    password = std::move(secret);
}

void SignIn::setSessionToken(SessionToken* record, bool signInWithIt) {
    token = record;
    useToken = signInWithIt;
}

bool SignIn::canSignInAgain() const {
    return userName.empty() || held || (useToken && token && token->isFor(line.host, line.port));
}

// A resume keeps the held keys and the account name, as it returns to the same session; a new
// session starts without them.
void SignIn::restart(Purpose next) {
    derivation.reset();
    attempt = {};
    purpose = next;
    authState = AuthState::None;
    if (purpose == Purpose::Resume) return;
    accountName.clear();
    serverOpen = false;
    forgetKeys();
}

void SignIn::fail(std::string_view reason) {
    authState = AuthState::Failed;
    // Must come before the attempt is reset, which would lose the fact that a token was used.
    if (attempt.byToken && token) token->secret.clear();
    derivation.reset();
    attempt = {};
    password.clear();
    line.close(reason);
}

void SignIn::onRequired() {
    // Each new beginning would buy a hostile server another derivation.
    if (attempt.step != Step::Unasked) return;
    if (userName.empty()) return fail("this server requires an account -- sign in from the multiplayer menu");
    if (std::string why; !auth::validUsername(userName, &why)) return fail(why);
    authState = AuthState::Pending;
    // The token as first choice is up to the caller. On a resume by password it can still serve
    // later, when onResult() finds the login throttled.
    if (useToken) beginWithToken();
    else beginWithPassword();
}

// Wrong passwords lock an account or an address for minutes, and strangers can cause that. A seat is kept for
// seconds, and only a token gets past the lock. It is not the first choice: a server that has begun anew
// knows no token.
bool SignIn::canResumeByToken() const {
    return purpose == Purpose::Resume && line.conn.isTls() && token && token->isFor(line.host, line.port) &&
           token->user == userName;
}

void SignIn::beginWithPassword() {
    try {
        attempt.clientNonce = crypto::randomVec(loginBlock);
    } catch (const std::runtime_error& fault) {
        return fail(std::string("cannot sign in: ") + fault.what());
    }
    line.send(Msg::AuthBegin, written(LoginRequest{userName, attempt.clientNonce}));
    attempt.step = Step::AwaitChallenge;
}

void SignIn::beginWithToken() {
    // The frame carries the secret itself and not a proof of it, so it goes out only over TLS and
    // only to the server and user that it was issued for.
    if (!line.conn.isTls() || !token || !token->isFor(line.host, line.port) || token->user != userName)
        return fail("sign in with your password");
    sendToken(line.conn, Msg::TokenSignIn, *token);
    attempt.byToken = true;
    attempt.step = Step::AwaitResult;
}

void SignIn::onChallenge(Reader& reader) {
    if (authState != AuthState::Pending || attempt.byToken) return fail("unexpected login challenge");
    if (attempt.step != Step::AwaitChallenge) return fail("the server sent a second login challenge");
    const auto challenge = read<LoginChallenge>(reader);
    Stretched& wanted = attempt.stretched;
    attempt.registering = challenge.isNewAccount;
    wanted.salt = challenge.salt;
    wanted.workFactor = challenge.iterations;
    attempt.serverNonce = challenge.serverNonce;
    if (!reader.ok || wanted.salt.empty()) return fail("malformed login challenge");
    // The server picks this number and we pay for it in computing time, so it is bounded before
    // any work starts.
    if (wanted.workFactor < leastWorkFactor || wanted.workFactor > mostWorkFactor)
        return fail("the server asked for an unreasonable password work factor");
    // The password was wiped after the first proof, so a resume has only the held keys to answer
    // with.
    if (purpose == Purpose::Resume) return answerFromHeldKeys();
    if (std::string why; attempt.registering && !auth::validPassword(password.view(), &why)) return fail(why);

    // The thread gets its own copies and touches no member, so no lock is needed.
    const auto derive = [secret = password, salt = wanted.salt, rounds = wanted.workFactor] {
        return auth::deriveKeys(secret.view(), salt, rounds);
    };
    derivation = std::make_unique<Derivation>(Derivation{std::async(std::launch::async, derive)});
    attempt.step = Step::Deriving;
}

void SignIn::answerFromHeldKeys() {
    // Derived keys fit one salt and one work factor. If the server now names others, or takes the
    // account for a new one, they prove nothing.
    if (!held || attempt.registering || held->salt != attempt.stretched.salt ||
        held->workFactor != attempt.stretched.workFactor)
        return fail("cannot sign in again to reconnect");
    attempt.stretched = *held;
    sendProof();
}

void SignIn::pumpDerive() {
    // A wait of zero only asks whether the thread is done; get() on unfinished keys would stall
    // the frame.
    if (!derivation || derivation->keys.wait_for(std::chrono::seconds(0)) != std::future_status::ready)
        return;
    attempt.stretched.keys = derivation->keys.get();
    derivation.reset();
    sendProof();
}

// Our proof and the server's signature are both computed over this message, so its fields must
// stay unchanged from sendProof() until accept() has checked the signature.
Bytes SignIn::signedMessage() const {
    return auth::authMessage(userName, attempt.clientNonce, attempt.serverNonce, attempt.stretched.salt,
                             attempt.stretched.workFactor);
}

void SignIn::sendProof() {
    password.clear();
    const auth::Keys& keys = attempt.stretched.keys;
    // A new account sends the two keys that the server is to store. A known one sends a proof made
    // for these nonces.
    if (attempt.registering) {
        line.send(Msg::Register, written(Registration{secretOf(keys.storedKey), secretOf(keys.serverKey)}));
    } else {
        const crypto::Hash proof = auth::clientProof(keys, signedMessage());
        line.send(Msg::AuthProof, written(LoginProof{{proof.begin(), proof.end()}}));
    }
    attempt.step = Step::AwaitResult;
}

void SignIn::onResult(Reader& reader) {
    const auto result = read<LoginResult>(reader);
    if (!reader.ok) return fail("malformed login result");
    if (result.status == LoginStatus::SignedIn || result.status == LoginStatus::Created)
        return accept(result.status == LoginStatus::Created, result.signature, result.nextToken);
    // It may still hold there.
    if (result.status == LoginStatus::Throttled && attempt.byToken && token) token->retire();
    // A resume whose password login is locked out turns to the token. This happens once at most,
    // since the second try has `byToken` set.
    if (result.status == LoginStatus::Throttled && !attempt.byToken && canResumeByToken()) {
        attempt = {};
        return beginWithToken();
    }
    // A server that has begun anew knows neither our token nor the match that we want to return to.
    if (attempt.byToken && purpose == Purpose::Resume)
        return fail("the match has ended: the server was started anew");
    fail(result.text.empty() ? "the server refused the login" : result.text);
}

void SignIn::accept(bool isNewAccount, ByteView signature, const Secret& nextToken) {
    // Refuses a result that we did not ask for, and a "created" for an account that we did not
    // mean to register, or the reverse.
    if (attempt.step != Step::AwaitResult || isNewAccount != attempt.registering)
        return fail("the server answered a login we never made -- do not trust this connection");
    if (!attempt.byToken) {
        if (!crypto::equalCT(signature,
                             auth::serverSignature(attempt.stretched.keys.serverKey, signedMessage())))
            return fail("the server failed to prove it knows this account -- do not trust this connection");
        // Kept only after the signature matched, so a resume relies on keys that a server has
        // proved to share.
        held = attempt.stretched;
    }
    accountName = userName;
    authState = isNewAccount ? AuthState::Registered : AuthState::SignedIn;
    // Reads `attempt.byToken`, so it must come before the reset. The step Over then makes
    // onRequired() ignore further requests on this connection.
    if (token) keepToken(nextToken);
    attempt = {};
    attempt.step = Step::Over;
}

void SignIn::keepToken(const Secret& next) {
    // The age counts from the last password login: a token renewed ten hours after it still
    // carries the old time, so a chain of renewals does not extend its life.
    const std::uint64_t issuedAtMs = attempt.byToken ? token->issuedAtMs : line.now;
    // A token that signed us in is spent, so it is cleared and retire() then finds nothing to
    // park. After a password login the earlier token is unspent, and retire() parks it to be
    // revoked.
    if (attempt.byToken) token->secret.clear();
    if (next.empty() || !line.conn.isTls()) return;
    token->retire();
    *token = {line.host, line.port, userName, next, issuedAtMs, std::move(token->retired)};
}

bool SignIn::onWelcome(bool isOpenServer) {
    serverOpen = isOpenServer;
    const bool isSignedIn = authState == AuthState::SignedIn || authState == AuthState::Registered;
    if (!userName.empty() && !isSignedIn) {
        if (!serverOpen) {
            fail("the server let us in without checking the account -- do not trust this connection");
            return false;
        }
        // A server without accounts has nothing to check, so the login is dropped and we go on as
        // a player without one.
        derivation.reset();
        setLogin({}, {});
    }
    if (authState != AuthState::None && !line.playerName.empty()) accountName = line.playerName;
    return true;
}

}  // namespace vh::net
