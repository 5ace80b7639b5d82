#pragma once

#include <memory>

namespace vh {
class Gpu;
class SettingsStore;
class VoiceEngine;
}  // namespace vh
namespace vh::net {
class MpClient;
}

namespace vh::client {

class Benchmark;
class GameSound;
class NetMatch;
class ReplayPlayer;
class SimDriver;
struct Control;
struct GameData;
struct Messages;
struct Pointer;
struct Requests;

// What the panels show and work on. All of it outlives them.
struct PanelLinks {
    Gpu& gpu;
    SettingsStore& settings;
    const GameData& data;
    GameSound& sound;
    VoiceEngine* voice;  // May be null.
    const Pointer& pointer;
    const Messages& messages;
    Requests& requests;
    Control& control;
    SimDriver& driver;
    const net::MpClient* session;  // Null for a replay and for a local World.
    // These are made after the panels, and each is null in a view of another kind.
    const std::unique_ptr<NetMatch>& net;
    const std::unique_ptr<ReplayPlayer>& replay;
    const std::unique_ptr<Benchmark>& benchmark;
};

}  // namespace vh::client
