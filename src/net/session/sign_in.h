#pragma once

#include "net/link/auth.h"
#include "net/session/server_line.h"
#include "net/session/session_token.h"
#include "net/wire/serializer.h"

namespace vh::net {

enum class AuthState : std::uint8_t { None, Pending, SignedIn, Registered, Failed };

// Proves to a server with accounts that we know the password, and has the server prove that it knows the
// account. A name that the server does not know is registered on the spot. Every failure closes the session.
class SignIn {
  public:
    enum class Purpose : std::uint8_t { NewSession, Resume };

    AuthState authState = AuthState::None;
    std::string accountName;  // once signed in
    bool serverOpen = false;  // The server has no accounts.

    explicit SignIn(ServerLine& serverLine);
    ~SignIn();

    // Both come before `connect`. The password is wiped as soon as it has served. The token must outlive us.
    void setLogin(std::string user, Secret secret);
    void setSessionToken(SessionToken* record, bool signInWithIt);

    // Whether a new connection could sign in although the password is gone.
    bool canSignInAgain() const;

    // The rest is for MpClient.
    void restart(Purpose next);
    void forgetKeys() { held.reset(); }
    void onRequired();
    void onChallenge(Reader& reader);
    void onResult(Reader& reader);
    // False when the server has let us in without the sign-in that we came for.
    bool onWelcome(bool isOpenServer);
    // Sends the proof once the keys are there.
    void pumpDerive();

  private:
    enum class Step : std::uint8_t { Unasked, AwaitChallenge, Deriving, AwaitResult, Over };
    struct Derivation;

    // The keys for one salt and work factor.
    struct Stretched {
        Bytes salt;
        std::uint32_t workFactor = 0;
        auth::Keys keys;
    };

    struct Attempt {
        Step step = Step::Unasked;
        bool byToken = false;
        bool registering = false;
        Bytes clientNonce, serverNonce;
        Stretched stretched;
    };

    ServerLine& line;
    std::string userName;
    Secret password;
    SessionToken* token = nullptr;
    bool useToken = false;
    Purpose purpose = Purpose::NewSession;
    Attempt attempt;
    std::unique_ptr<Derivation> derivation;
    std::optional<Stretched> held;  // from the last sign-in by password, for a resume

    bool canResumeByToken() const;
    void beginWithPassword();
    void beginWithToken();
    void answerFromHeldKeys();
    void sendProof();
    Bytes signedMessage() const;
    void accept(bool isNewAccount, ByteView signature, const Secret& nextToken);
    void keepToken(const Secret& next);
    void fail(std::string_view reason);
};

}  // namespace vh::net
