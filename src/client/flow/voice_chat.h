#pragma once

#include <SDL_events.h>
#include <string>

namespace vh {
class Hotkeys;
class VoiceEngine;
struct Settings;
}  // namespace vh
namespace vh::net {
class MpClient;
}

namespace vh::client {

struct Viewer;

// Joins the voice engine to a session: it decides when the player listens and talks, and carries the packets
// both ways. When it dies the engine lets go of its devices.
class VoiceChat {
  public:
    struct Parts {
        VoiceEngine& engine;
        net::MpClient& session;
        const Viewer& viewer;
        const Settings& settings;
        const Hotkeys& hotkeys;
    };

    explicit VoiceChat(const Parts& borrowed) : parts(borrowed) {}
    ~VoiceChat();
    VoiceChat(const VoiceChat&) = delete;
    VoiceChat& operator=(const VoiceChat&) = delete;

    // Returns whether the event belongs to push to talk. `keysTaken` says that a text field or the like has
    // the keyboard.
    bool key(const SDL_Event& event, bool keysTaken);
    // Once a frame. A release can get lost, so push to talk lasts only while `keyStillDown`.
    void pump(bool keyStillDown);

    // Whether voice is switched on, and we are in a room or a match with other people.
    bool listening() const;
    // Whether the player holds the key although the microphone is switched off.
    bool talksInVain() const;
    // Whether the player of a running match has chosen nobody who would hear him, and the key that leads to
    // that choice.
    bool talksToNobody() const;
    std::string recipientsKey() const;
    const VoiceEngine& engine() const { return parts.engine; }

  private:
    bool inRoom() const;
    bool mayTalk() const;
    void receive();

    Parts parts;
    bool pushToTalkHeld = false;
};

}  // namespace vh::client
