#include "server/peers/sign_in.h"

#include "base/report.h"
#include "server/peers/hello.h"

#include <algorithm>
#include <ctime>
#include <utility>

namespace vh::srv {

namespace {

using Awaits = Challenge::Awaits;
using net::LoginStatus, net::Msg;

constexpr std::uint64_t messagesOfSignIn = 3, messagesPerAddress = 64, messagesPerServer = 256;
// Registrations and sign-ins are counted together, and registrations stop first. What comes while the file is
// being written goes into it at once, so a whole class costs no more than one pupil.
constexpr std::uint64_t writesForRegistering = 32, writesForSigningIn = 64, writesOfOneAccount = 2;
constexpr std::size_t saltSize = 16;

constexpr const char* registrationRefused = "registration unavailable; retry later";

Bytes signedMessage(const Challenge& challenge) {
    return auth::authMessage(challenge.name, challenge.clientNonce, challenge.serverNonce, challenge.salt,
                             challenge.iterations);
}

// One step of one peer's sign-in.
struct Exchange {
    Accounts& accounts;
    Peer& peer;
    const Options& options;
    Time now;

    void begin(ByteView payload);
    void checkProof(ByteView payload);
    void registerAccount(ByteView payload);
    void finishRegistration(const std::string& error);
    void useToken(ByteView payload, Msg type);

    std::string guessKey(const std::string& name) const { return addressKey(peer) + " " + userKey(name); }
    bool awaits(Awaits what) const { return peer.challenge && peer.challenge->awaits == what; }
    void log(const std::string& what) const {
        logBy(peer, formatted("client %u (%s) %s", peer.id, peer.address.c_str(), what.c_str()));
    }
    void violation(const char* text) { rejectAndClose(peer, text, "bad auth"); }
    void answer(LoginStatus status, const std::string& text, ByteView signature = {}, Secret token = {});
    bool isLockedOut(const std::string& name);
    bool acceptsName(const std::string& name);
    void countFailure(const Account* account);
    void forgetFailures(const std::string& name);
    void signedIn(const Account& account, ByteView signature, std::optional<SessionTokens::Chain> chain);
    Secret nextToken(const Account& account, std::optional<SessionTokens::Chain> chain);
};

void Exchange::answer(LoginStatus status, const std::string& text, ByteView signature, Secret token) {
    Bytes message =
        written(net::LoginResult{status, {signature.begin(), signature.end()}, text, std::move(token)});
    peer.send(Msg::AuthResult, message);
    crypto::wipe(message);
}

// Tells the peer if it has to wait.
bool Exchange::isLockedOut(const std::string& name) {
    Micros wait{};
    for (const std::string& key : {addressKey(peer), userKey(name), guessKey(name)})
        wait = std::max(wait, accounts.throttle.lockedFor(key, now));
    if (wait == Micros()) return false;
    answer(LoginStatus::Throttled,
           formatted("too many failed sign-ins -- try again in %llds", secondsBegun(wait)));
    log(formatted("login throttled (%lldms left)", wholeMillis(wait)));
    return true;
}

bool Exchange::acceptsName(const std::string& name) {
    std::string why;
    if (auth::validUsername(name, &why)) return true;
    countFailure(nullptr);
    answer(LoginStatus::BadName, why);
    return false;
}

void Exchange::countFailure(const Account* account) {
    accounts.throttle.count(addressKey(peer), now, failuresOfAddress);
    if (!account) return;
    accounts.throttle.count(userKey(account->name), now, failuresOfAccount);
    accounts.throttle.count(guessKey(account->name), now, guessesAtAccount);
}

// A lock stays although the owner has come in with a token: it holds off those who guess at his password.
void Exchange::forgetFailures(const std::string& name) {
    for (const std::string& key : {userKey(name), guessKey(name)})
        if (accounts.throttle.lockedFor(key, now) == Micros()) accounts.throttle.forget(key);
}

// A token is as good as the password, so it travels only encrypted.
Secret Exchange::nextToken(const Account& account, std::optional<SessionTokens::Chain> chain) try {
    if (!peer.conn.isTls()) return {};
    Bytes issued = accounts.tokens.issue(account, now, chain);
    Secret token = net::secretOf(issued);
    crypto::wipe(issued);
    return token;
} catch (const std::runtime_error& fault) {
    logLine("vhserver: %s", fault.what());
    return {};
}

void Exchange::signedIn(const Account& account, ByteView signature,
                        std::optional<SessionTokens::Chain> chain) {
    forgetFailures(account.name);
    // The file need not know of every sign-in. One who comes and goes without end would keep out all others,
    // also those who want to return to their match.
    if (accounts.writesByAccount.take(userKey(account.name), now, writesOfOneAccount) &&
        accounts.writes.take(now, writesForSigningIn))
        accounts.store.noteLogin(account.name, std::time(nullptr));
    peer.name = peer.account = account.name;
    answer(LoginStatus::SignedIn, "signed in", signature, nextToken(account, chain));
    log("signed in as '" + peer.name + "'");
    welcome(peer, options);
}

void Exchange::begin(ByteView payload) {
    if (peer.challenge) return rejectAndClose(peer, "duplicate login", "dup auth");
    const auto request = net::readWhole<net::LoginRequest>(payload);
    if (!request) return violation("malformed login");
    if (isLockedOut(request->name) || !acceptsName(request->name)) return;
    Challenge challenge;
    challenge.name = request->name;
    challenge.clientNonce = request->clientNonce;

    const Account* const account = accounts.store.find(challenge.name);
    if (!account && isReservedName(challenge.name)) {
        countFailure(nullptr);
        return answer(LoginStatus::BadName, "that name is reserved -- pick another");
    }
    challenge.awaits = account ? Awaits::Proof : Awaits::Registration;
    challenge.iterations = account ? account->credential.iterations : defaultIterations;
    try {
        challenge.serverNonce = crypto::randomVec(net::loginBlock);
        challenge.salt = account ? account->credential.salt : crypto::randomVec(saltSize);
    } catch (const std::runtime_error& fault) {
        logLine("vhserver: %s", fault.what());
        return answer(LoginStatus::Unavailable, "the server cannot sign you in");
    }
    peer.send(Msg::AuthChallenge, written(net::LoginChallenge{account == nullptr, challenge.salt,
                                                              challenge.iterations, challenge.serverNonce}));
    peer.challenge = std::move(challenge);
}

void Exchange::checkProof(ByteView payload) {
    if (!awaits(Awaits::Proof)) return violation("unexpected login proof");
    const auto answered = net::readWhole<net::LoginProof>(payload);
    if (!answered) return violation("malformed login proof");
    const Challenge challenge = *std::exchange(peer.challenge, std::nullopt);
    if (isLockedOut(challenge.name)) return;
    const Account* const account = accounts.store.find(challenge.name);
    if (!account) return answer(LoginStatus::Refused, "that account no longer exists");

    const Bytes message = signedMessage(challenge);
    if (auth::verifyClientProof(account->credential, message, answered->proof))
        return signedIn(*account, auth::serverSignature(account->credential.serverKey, message), {});
    countFailure(account);
    answer(LoginStatus::Refused, "that password is not right");
    log("failed sign-in for '" + account->name + "'");
}

void Exchange::registerAccount(ByteView payload) {
    if (!awaits(Awaits::Registration)) return violation("unexpected registration");
    const auto keys = net::readWhole<net::Registration>(payload);
    if (!keys) return violation("malformed registration");
    Challenge challenge = *std::exchange(peer.challenge, std::nullopt);
    // This is no lock on signing in: the neighbours who have an account need not wait.
    if (const Micros wait = accounts.registrations.lockedFor(networkOf(peer.address), now); wait > Micros())
        return answer(
            LoginStatus::Throttled,
            formatted("too many new accounts from your address -- try again in %llds", secondsBegun(wait)));
    if (!options.openRegistration || accounts.store.size() >= options.limits.accounts ||
        !accounts.writes.take(now, writesForRegistering))
        return answer(LoginStatus::Unavailable, registrationRefused);
    if (accounts.store.find(challenge.name)) {
        log("registration of '" + challenge.name + "' failed: that name is already taken");
        return answer(LoginStatus::NameTaken, "that name was just taken -- pick another");
    }
    auth::Credential credential{challenge.iterations, challenge.salt, {}, {}};
    std::ranges::copy(viewOf(keys->storedKey.view()), credential.storedKey.begin());
    std::ranges::copy(viewOf(keys->serverKey.view()), credential.serverKey.begin());
    accounts.store.create(challenge.name, std::move(credential), std::time(nullptr));
    accounts.registrations.count(networkOf(peer.address), now, accountsOfAddress);
    challenge.awaits = Awaits::Disk;
    peer.challenge = std::move(challenge);
}

void Exchange::finishRegistration(const std::string& error) {
    const Challenge challenge = *std::exchange(peer.challenge, std::nullopt);
    // The error names the accounts file, which is the operator's business.
    if (!error.empty()) return answer(LoginStatus::Unavailable, registrationRefused);
    const Account& account = *accounts.store.find(challenge.name);
    forgetFailures(account.name);
    peer.name = peer.account = account.name;
    answer(LoginStatus::Created, "new account created",
           auth::serverSignature(account.credential.serverKey, signedMessage(challenge)),
           nextToken(account, {}));
    log(formatted("created account '%s' (%zu total)", peer.name.c_str(), accounts.store.size()));
    welcome(peer, options);
}

void Exchange::useToken(ByteView payload, Msg type) {
    if (peer.challenge) return rejectAndClose(peer, "duplicate login", "dup auth");
    const auto login = net::readWhole<net::TokenLogin>(payload);
    if (!login) return violation("malformed login");
    if (!peer.conn.isTls()) return violation("sign-in tokens need an encrypted connection");
    const std::string& name = login->name;
    const ByteView token = viewOf(login->token.view());

    // Nobody can guess a token. So a lock on the account or on the address, which strangers and neighbours
    // can cause, keeps its owner neither out of the lobby nor from the match that he has dropped out of.
    const Account* const account = accounts.store.find(name);
    if (account && type == Msg::TokenSignIn) {
        if (const auto chain = accounts.tokens.spend(*account, token, now))
            return signedIn(*account, {}, chain);
    } else if (account && accounts.tokens.revoke(*account, token)) {
        forgetFailures(name);
        answer(LoginStatus::SignedIn, "signed out");
        return peer.close("signed out");
    }
    if (isLockedOut(name) || !acceptsName(name)) return;
    // A server that has begun anew knows no tokens. Old ones of friends are no guesses at a password.
    if (!account) countFailure(nullptr);
    answer(LoginStatus::Refused, "sign in with your password");
    log("failed token sign-in for '" + name + "'");
}

}  // namespace

void signIn(Accounts& accounts, Peer& peer, const net::Frame& frame, const Options& options, Time now) {
    // Whoever says no more than one sign-in needs is heard although a few others use up the server's second.
    const bool isModest = hasRoomAt(accounts.messagesByAddress, peer.address, now, messagesOfSignIn, 1);
    if (!takeAt(accounts.messagesByAddress, peer.address, now, messagesPerAddress) ||
        !accounts.messages.take(now, isModest ? 2 * messagesPerServer : messagesPerServer))
        return rejectAndClose(peer, "login request rate exceeded; retry later", "login rate");

    Exchange exchange{accounts, peer, options, now};
    switch (frame.type) {
        case Msg::AuthBegin:
            return exchange.begin(frame.payload);
        case Msg::AuthProof:
            return exchange.checkProof(frame.payload);
        case Msg::Register:
            return exchange.registerAccount(frame.payload);
        case Msg::TokenSignIn:
        case Msg::RevokeToken:
            return exchange.useToken(frame.payload, frame.type);
        default:
            return rejectAndClose(peer, "expected a login", "no login");
    }
}

void finishRegistrations(Accounts& accounts, Peers& peers, const Options& options, Time now) {
    for (const auto& [name, error] : accounts.store.finishWrites()) {
        if (!error.empty()) logLine("vhserver: registration of '%s' failed: %s", name.c_str(), error.c_str());
        for (auto& [id, peer] : peers.all) {
            Exchange exchange{accounts, peer, options, now};
            if (exchange.awaits(Awaits::Disk) && peer.challenge->name == name)
                exchange.finishRegistration(error);
        }
    }
}

}  // namespace vh::srv
