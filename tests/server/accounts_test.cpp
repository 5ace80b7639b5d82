/*
 * Checks accounts from their text file up to the sign-in over the wire. Most sign-in cases drive a
 * server in a rig: a bot sends a login, gets a challenge, and answers with new keys or with a
 * proof, while settle() lets the server work. Time moves by explicit jumps, so locks can be tested
 * without waiting. Below that, the file format, the store, the session tokens and the throttle are
 * tested directly, with times passed in by hand.
 */
#include "base/files.h"
#include "tests/support/server/rig.h"
#include "tests/support/server/server_program.h"

#include <future>
#include <gtest/gtest.h>

namespace vh::srv {
namespace {

namespace fs = std::filesystem;
using namespace test;
using net::Msg;

// The first byte of an AuthResult, as statusOf() returns it.
constexpr U8 signedIn = 0, created = 1, refused = 2, badName = 3, throttled = 4, nameTaken = 5,
             unavailable = 6;

// The server never stretches a password, so these keys need no real work behind them.
auth::Keys keysOf(std::string_view password) { return auth::deriveKeys(password, {}, 1); }

// The salt has a byte above 0x7F and one number is negative, so that writing and reading back
// covers both.
Account someAccount(const std::string& name) {
    return {name, auth::makeCredential(keysOf("secret"), Bytes{1, 2, 0xAB}, 1000), -5, 77, 3};
}

void requireAuth(Options& options) { options.requireAuth = true; }

// Registers or proves, as the challenge asks. Returns the message that the server has to sign.
Bytes answerChallenge(Rig& rig, Bot& bot, const std::string& name, std::string_view password) {
    const Bytes nonce(32, 7);
    // One bot may sign in several times. Without this, last() could return the challenge or the
    // result of an earlier attempt.
    bot.heard.clear();
    bot.say(Msg::AuthBegin, name, nonce);
    rig.settle();
    const std::optional<Bytes> challenge = bot.last(Msg::AuthChallenge);
    // A login that is turned away at once, such as a throttled one, brings no challenge. Its
    // result is then already there for statusOf().
    if (!challenge) return {};
    net::Reader reader(*challenge);
    const bool isNew = reader.u8();
    const Bytes salt = reader.bytes();
    const U32 iterations = reader.u32();
    // The salt and the iterations come earlier in the challenge than the bytes read here. They
    // have names of their own because C++ does not fix the order in which arguments are evaluated.
    const Bytes message = auth::authMessage(name, nonce, reader.bytes(), salt, iterations);
    const auth::Keys keys = keysOf(password);
    // A new name hands over the keys themselves; a known one only proves that it has them, with a
    // proof bound to this message.
    if (isNew) bot.say(Msg::Register, keys.storedKey, keys.serverKey);
    else bot.say(Msg::AuthProof, auth::clientProof(keys, message));
    return message;
}

U8 statusOf(const Bot& bot) { return bot.last(Msg::AuthResult).value().at(0); }

U8 signIn(Rig& rig, Bot& bot, const std::string& name, std::string_view password) {
    answerChallenge(rig, bot, name, password);
    rig.settle();
    return statusOf(bot);
}

TEST(AccountsFile, ReadsWhatItWritesAndWhatPeopleEdit) {
    const AccountMap accounts = {{"pilot", someAccount("Pilot")}, {"zulu", someAccount("Zulu")}};
    EXPECT_EQ(parseAccounts(accountsText(accounts), "f"), accounts);

    // Keys are read in any case and with blanks around them, and lines may end in either way. What
    // stands outside an account block is passed over, as is the line behind the semicolon. Rook
    // and rook are one account, of which the later block wins: its salt is Ff and not 00. The
    // unreadable iters leaves 600000 in place.
    const AccountMap edited = parseAccounts(
        "name = Stray\n[account]\r\nname=Rook\nsalt=00\n[account]\n NAME = rook "
        "\r\n;salt=zz\nSalt=Ff\niters=abc\n"
        "[other]\nname=Nobody\nsalt=00",
        "f");
    ASSERT_EQ(edited.size(), 1U);
    EXPECT_EQ(edited.at("rook").name, "rook");
    EXPECT_EQ(edited.at("rook").credential, (auth::Credential{600000, {0xFF}, {}, {}}));
}

TEST(AccountsFile, NamesItsFaults) {
    // A bad value is reported with its line, counted from 1 with blank lines included. What a
    // block lacks as a whole is reported without one.
    const std::pair<const char*, const char*> cases[] = {
        {"\n[account]\nsalt=abc", " line 3: malformed salt"},
        {"[account]\nsalt=", " line 2: malformed salt"},
        {"[account]\nstoredkey=00", " line 2: malformed storedkey"},
        {"[account]\n[account]", ": an [account] block has no name"},
        {"[account]\nname=Ann", ": account 'Ann' has no salt"},
    };
    for (const auto& [text, fault] : cases) {
        try {
            parseAccounts(text, "f");
            ADD_FAILURE() << text;
        } catch (const std::runtime_error& error) {
            EXPECT_EQ(error.what(), "accounts file 'f'" + std::string(fault));
        }
    }
}

TEST(AccountStore, IsPrivateExclusiveAndNeverMistakesAFaultForAnEmptyFile) {
    TempFolder folder;
    HandRunner runner;
    const fs::path file = folder.path / "accounts", victim = folder.write("victim", "untouched");
    // The link lies where the store puts its temporary file. Were it followed, the nine bytes of
    // "untouched" would be overwritten.
    fs::create_symlink(victim, folder.path / "accounts.tmp");
    {
        AccountStore store(file, runner);
        // The first store still holds the file. It lets go at the end of the block, so that the
        // file can be opened again below.
        EXPECT_THROW(AccountStore(file, runner), std::runtime_error);
        store.create("Ann", someAccount("Ann").credential, 5);
        store.finishWrites();
        runner.runAll();
    }
    EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);
    EXPECT_EQ(fs::file_size(victim), 9U);
    EXPECT_TRUE(AccountStore(file, runner).find("ANN"));

    // A link to itself can't be opened, yet it is not the same as a file that does not exist.
    // Starting empty here could later replace real accounts.
    fs::create_symlink(folder.path / "loop", folder.path / "loop");
    EXPECT_THROW(AccountStore(folder.path / "loop", runner), std::runtime_error);
}

TEST(SignIn, ARegistrationIsAnsweredOnlyOnceItIsOnTheDisk) {
    Rig rig(requireAuth);
    Bot &ann = rig.guest("x"), &rival = rig.guest("x");
    // The rival begins while the name is still free, and so is asked to register as well. The two
    // spellings differ only in case and mean one account.
    rival.say(Msg::AuthBegin, "ANN", Bytes(32));
    const Bytes message = answerChallenge(rig, ann, "Ann", "secret");
    // With the jobs held, the new account cannot reach the disk, so Ann must not hear of a success
    // yet.
    rig.holdsJobs = true;
    rig.settle();
    EXPECT_FALSE(ann.last(Msg::AuthResult));
    rival.say(Msg::Register, Bytes(32), Bytes(32));
    rig.holdsJobs = false;
    rig.settle();
    EXPECT_EQ(statusOf(rival), nameTaken);
    // No token follows, since the connection is not encrypted.
    EXPECT_EQ(
        ann.last(Msg::AuthResult),
        payload(created, auth::serverSignature(keysOf("secret").serverKey, message), "new account created"));

    EXPECT_EQ(signIn(rig, rival, "ann", "wrong"), refused);
    EXPECT_EQ(signIn(rig, rival, "ann", "secret"), signedIn);
    // The welcome gives the name as it was registered, not as it was typed now.
    EXPECT_EQ(rival.lastText(Msg::Welcome, 4), "Ann");
    const Bytes text = readFile(rig.options.accountsFile);
    // The registration and the one good sign-in make two. The refused one does not count.
    EXPECT_EQ(parseAccounts(std::string(text.begin(), text.end()), "").at("ann").logins, 2U);
}

TEST(SignIn, AnAccountThatCannotBeWrittenDoesNotExist) {
    Rig rig(requireAuth);
    // This makes a folder, and one that is not empty, where the temporary file has to go, so the
    // write fails.
    rig.folder.write("accounts.conf.tmp/in the way", "");
    Bot& bot = rig.guest("x");
    EXPECT_EQ(signIn(rig, bot, "Ann", "secret"), unavailable);
    EXPECT_EQ(bot.lastText(Msg::AuthResult, 3), "registration unavailable; retry later");
    EXPECT_EQ(signIn(rig, bot, "System", "secret"), badName);
    fs::remove_all(rig.folder.path / "accounts.conf.tmp");
    EXPECT_EQ(signIn(rig, bot, "Bob", "secret"), created);
    const Bytes text = readFile(rig.options.accountsFile);
    // Only Bob is in the file. Ann, whose write failed, must not slip in with the next one that
    // succeeds.
    EXPECT_EQ(parseAccounts(std::string(text.begin(), text.end()), "").size(), 1U);
    EXPECT_FALSE(rig.house->accounts->store.find("Ann"));
}

TEST(SignIn, GuessingLocksTheAccountForThatAddressAlone) {
    Rig rig(requireAuth);
    signIn(rig, rig.guest("x"), "Ann", "secret");
    Bot& thief = rig.guest("x", "10.0.0.9");
    // The sixth wrong password sets the lock, but is itself still answered as refused.
    for (int i = 0; i < 6; ++i) EXPECT_EQ(signIn(rig, thief, "Ann", "guess"), refused);
    // Half a second of the 30 has passed; the message rounds the rest up to whole seconds.
    rig.jump(500ms);
    EXPECT_EQ(signIn(rig, thief, "Ann", "secret"), throttled);
    EXPECT_EQ(thief.lastText(Msg::AuthResult, 3), "too many failed sign-ins -- try again in 30s");
    EXPECT_EQ(signIn(rig, rig.guest("x"), "Ann", "secret"), signedIn);

    // Five guesses leave each of these accounts just short of its own lock. Together with the six
    // at Ann they are 31 failures, and those lock the address: Fred is throttled even with the
    // right password.
    for (const char* const name : {"Bob", "Carl", "Dora", "Emil", "Fred"}) {
        rig.jump(1s);
        signIn(rig, rig.guest("x"), name, "secret");
        for (int i = 0; i < 5; ++i) EXPECT_EQ(signIn(rig, thief, name, "guess"), refused);
    }
    EXPECT_EQ(signIn(rig, thief, "Fred", "secret"), throttled)
        << "or he would try one account after the other";
}

TEST(SignIn, AClassRegistersAndSignsInBehindOneAddress) {
    Rig rig(requireAuth);
    const char* const school = "10.0.0.1";
    const auto nameOf = [](int pupil) { return "Pupil" + std::to_string(pupil); };
    // Each arrival is a new connection from the same address, 200 ms after the one before.
    const auto arrives = [&](int pupil, const char* password) {
        rig.jump(200ms);
        return signIn(rig, rig.guest("x", school), nameOf(pupil), password);
    };
    for (int pupil = 0; pupil < 32; ++pupil) EXPECT_EQ(arrives(pupil, "secret"), created);
    // The 33rd account from one address is the last that is accepted in this time.
    EXPECT_EQ(arrives(32, "secret"), created);
    EXPECT_EQ(arrives(33, "secret"), throttled) << "one address must not fill the file";
    EXPECT_EQ(rig.bots.back().lastText(Msg::AuthResult, 3),
              "too many new accounts from your address -- try again in 60s");
    // Seven pupils mistype once each. That may lock neither their accounts nor the address they
    // share with the others.
    for (int pupil = 0; pupil < 7; ++pupil) EXPECT_EQ(arrives(pupil, "secert"), refused);
    for (int pupil = 0; pupil < 32; ++pupil) EXPECT_EQ(arrives(pupil, "secret"), signedIn);
}

TEST(SignIn, OneWhoComesWithoutEndKeepsNobodyOut) {
    Rig rig(requireAuth);
    for (const char* const name : {"Ann", "Bob"}) signIn(rig, rig.guest("x"), name, "secret");
    // These twenty connections stay open and all belong to Bob. They must use up neither the
    // places for players nor the room for new accounts.
    for (int i = 0; i < 20; ++i) signIn(rig, rig.guest("x", "10.0.0.9"), "Bob", "secret");
    Bot& ann = rig.guest("x");
    signIn(rig, ann, "Ann", "secret");
    EXPECT_EQ(ann.lastText(Msg::Welcome, 4), "Ann");
    EXPECT_EQ(signIn(rig, rig.guest("x"), "Carl", "secret"), created) << "the file still takes new accounts";
}

TEST(SignIn, ABrokenExchangeEndsTheConnection) {
    // Each message is the first on a new connection. The nonce of 31 bytes is one short, and the
    // proof and the registration answer a challenge that was never sent.
    const std::tuple<Msg, Bytes, const char*> cases[] = {
        {Msg::ListGames, {}, "expected a login"},
        {Msg::AuthBegin, payload("Ann", Bytes(31)), "malformed login"},
        {Msg::AuthProof, payload(Bytes(32)), "unexpected login proof"},
        {Msg::Register, payload(Bytes(32), Bytes(32)), "unexpected registration"},
        {Msg::TokenSignIn, payload("Ann", Bytes(32)), "sign-in tokens need an encrypted connection"},
    };
    Rig rig([](Options& o) { o.requireAuth = true, o.openRegistration = false; });
    for (const auto& [type, bytes, text] : cases) {
        Bot& bot = rig.guest("x");
        bot.sendRaw(type, bytes);
        rig.settle();
        EXPECT_EQ(bot.lastText(Msg::Reject), text);
        EXPECT_NE(rig.dropReason(bot.id), "");
    }
    // With registration closed, a name without an account cannot be created.
    EXPECT_EQ(signIn(rig, rig.guest("x"), "Ann", "secret"), unavailable);
}

TEST(SignIn, TokensRotateOverTls) {
    Rig rig(requireAuth);
    makeCertificate(rig.folder.path);
    const auto tls =
        net::TlsContext::server(utf8(rig.folder.path / "cert.pem"), utf8(rig.folder.path / "key.pem"));
    std::string error;
    // Port 0 lets the system choose a free one, which the clients then dial.
    rig.house->listener.socket = platform::listenOn(0, error, platform::Reach::ThisMachine);
    rig.house->listener.tls = tls;
    const U16 port = rig.house->listener.socket.localPort();
    // Stops at a closed connection too, or a refused client would keep the loop running forever.
    // The missing message then shows as an exception from value().
    const auto await = [&](Bot& bot, Msg type) {
        while (!bot.last(type) && !bot.conn.peerClosed) rig.settle();
    };
    const auto dial = [&]() -> Bot& {
        net::Conn conn;
        // The handshake needs both ends at once, and the server only works inside settle(). So the
        // client connects on a thread of its own, and conn is left alone here until that thread is
        // done.
        auto connected =
            std::async(std::launch::async, [&] { return conn.connect("tls://127.0.0.1", port, 600000); });
        while (connected.wait_for(1ms) != std::future_status::ready) rig.settle();
        if (!connected.get()) throw std::runtime_error(conn.error);
        Bot& bot = rig.bots.emplace_back();
        bot.conn = std::move(conn);
        bot.say(Msg::Hello, net::protocolNumber, "", demoData()->hash, "");
        await(bot, Msg::SignInRequired);
        return bot;
    };
    // Returns the next token, or nothing.
    const auto tokenOf = [&](Bot& bot) {
        await(bot, Msg::AuthResult);
        const Bytes result = bot.last(Msg::AuthResult).value();
        net::Reader reader(result);
        // Skips the status, the signature and the text. The comma operator keeps these reads in
        // order.
        reader.u8(), reader.bytes(), reader.str();
        return reader.bytes();
    };
    const auto present = [&](Msg type, const Bytes& token) {
        Bot& bot = dial();
        bot.say(type, "ann", token);
        return tokenOf(bot);
    };

    Bot& ann = dial();
    ann.say(Msg::AuthBegin, "Ann", Bytes(32));
    ann.say(Msg::Register, Bytes(32), Bytes(32));
    const Bytes first = tokenOf(ann);
    // Strangers have locked the account, and a neighbour the address. That holds them off, and not its owner.
    Throttle& throttle = rig.house->accounts->throttle;
    for (int i = 0; i < 51; ++i) throttle.count("user:ann", rig.now, failuresOfAccount);
    for (int i = 0; i < 31; ++i) throttle.count("ip:127.0.0.1", rig.now, failuresOfAddress);
    // Both locks are in force, and the token must still be accepted and replaced by a new one.
    const Bytes second = present(Msg::TokenSignIn, first);
    ASSERT_EQ(second.size(), 32U);
    // A sign-in by token leaves the lock against password guesses as it was.
    EXPECT_GT(throttle.lockedFor("user:ann", rig.now), 0s);
    present(Msg::RevokeToken, second);
    EXPECT_EQ(rig.bots.back().lastText(Msg::AuthResult, 3), "signed out");
    // Clears the 31 failures from above, so that only the presentations of the revoked token could
    // lock the address.
    throttle.forget("ip:127.0.0.1");
    for (int friends = 0; friends < 6; ++friends) EXPECT_EQ(present(Msg::TokenSignIn, second), Bytes());
    EXPECT_EQ(throttle.lockedFor("ip:127.0.0.1", rig.now), 0s) << "they are no guesses at a password";
    EXPECT_FALSE(rig.logged(crypto::toHex(second)));
}

TEST(SessionTokens, AReplayedTokenEndsItsChain) {
    const Account ann = someAccount("Ann");
    const Time start(1h);
    SessionTokens tokens;
    // Spends a token and issues its successor in the same chain, as a sign-in does. Empty bytes
    // mean that the token was refused.
    const auto rotate = [&](const Bytes& token, Millis after) {
        const auto chain = tokens.spend(ann, token, start + after);
        return chain ? tokens.issue(ann, start + after, chain) : Bytes();
    };

    Bytes first = tokens.issue(ann, start);
    // A client whose answer got lost may present its old token again for a short while, here after
    // 29 s, and gets another successor.
    const Bytes lost = rotate(first, 0s), repeated = rotate(first, 29s);
    ASSERT_FALSE(repeated.empty());
    // That second successor replaced the first. Whoever now uses the first one ends the chain, and
    // so the other token is refused too.
    EXPECT_TRUE(rotate(lost, 29s).empty());
    EXPECT_TRUE(rotate(repeated, 29s).empty());

    // An old token is refused either because 30 s have passed, or, even after 2 s, because its
    // successor was used and so must have arrived. Both ways the newest token dies with it.
    for (const bool successorUsed : {false, true}) {
        first = tokens.issue(ann, start);
        Bytes newest = rotate(first, 0s);
        if (successorUsed) newest = rotate(newest, 1s);
        EXPECT_TRUE(rotate(first, successorUsed ? 2s : 30s).empty());
        EXPECT_TRUE(rotate(newest, 30s).empty());
    }

    // The twelve hours count from the first token of a chain. Rotating after 11 h does not prolong
    // them.
    EXPECT_TRUE(rotate(rotate(tokens.issue(ann, start), 11h), 12h).empty());
    first = tokens.issue(ann, start);
    // An account keeps eight tokens at most, so the eight new ones push out the first.
    for (int i = 0; i < 8; ++i) tokens.issue(ann, start);
    EXPECT_FALSE(tokens.spend(ann, first, start));
    tokens.expire(start + 12h);
    EXPECT_EQ(tokens.size(), 0U);
}

TEST(Throttle, LocksDoubleUpToTheirCeilingAndAreForgotten) {
    Throttle throttle;
    const Time now(2h);
    // The wait after each failure in turn: five are free, the sixth costs 30 s, and each further
    // one doubles that. The eleventh would reach 960 s and is held at 900.
    for (const int seconds : {0, 0, 0, 0, 0, 30, 60, 120, 240, 480, 900, 900}) {
        throttle.count("a", now, guessesAtAccount);
        EXPECT_EQ(throttle.lockedFor("a", now), std::chrono::seconds(seconds));
    }
    throttle.count("b", now, guessesAtAccount);
    // More than an hour after its last failure, "a" starts from nothing, and its next failure is
    // free again.
    const Time later = now + 1h + 1ms;
    throttle.count("a", later, guessesAtAccount);
    EXPECT_EQ(throttle.lockedFor("a", later), 0s);
    throttle.expire(later);
    // Only "b" has expired, since "a" was counted again just now.
    EXPECT_EQ(throttle.size(), 1U);
}

}  // namespace
}  // namespace vh::srv
