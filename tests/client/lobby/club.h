#pragma once

#include "client/lobby/lobby.h"
#include "client/view/game_data.h"
#include "client/view/requests.h"
#include "client/view/viewer.h"
#include "data/archives/installation.h"
#include "data/archives/play_data.h"
#include "platform/socket.h"
#include "tests/support/data_set.h"
#include "tests/support/server/rig.h"
#include "tests/support/ui/surface.h"
#include "ui/settings/settings_store.h"

#include <gtest/gtest.h>
#include <thread>

namespace vh::test {

// One player's lobby on a surface, with a real session.
struct Visitor : Surface {
    Visitor(PixelSize window) : Surface(window.w, window.h) { viewer.hasMainMenu = true; }

    net::MpClient session;
    SettingsStore settings;
    client::GameData data{hpi::mountRetailRoot(demoInstallation(), {}, {}),
                          {},
                          demoInstallation(),
                          {true, true},
                          hpi::findMap(data.vfs, "alderbrook"),
                          {}};
    client::Viewer viewer;
    client::Requests requests;
    client::Lobby lobby{
        {session, settings, data, viewer, requests, [](const auto& change) { change(); }}, gpu, clock, {}};
    client::LobbyState& state = lobby.state;

    const net::RoomView& room() const { return session.room(); }
    void draw() { lobby.draw(size()); }
    void step() {
        session.poll(clock.ms());
        state.step(clock.ms());
    }
    // At a place of the canvas.
    void press(float x, float y, Uint8 button = SDL_BUTTON_LEFT, Uint8 clicks = 1) {
        const Rect at = CanvasLayout::fitted(size()).toWindow({x, y, 0, 0});
        lobby.input(mouseDown(at.x, at.y, button, clicks));
        lobby.input(mouseUp(at.x, at.y, button, clicks));
    }
    // Draws the screen and saves it for a person, if pictures are wanted.
    void picture(const std::string& name) {
        draw();
        show("lobby-" + name + "-" + std::to_string(size().w));
    }
};

// A real server and its visitors, whose time moves only when the test says so.
class Club : public testing::Test {
  protected:
    Rig rig;
    std::list<Visitor> visitors;

    Visitor& arrive(const std::string& name, PixelSize window = {960, 540}) {
        Visitor& visitor = visitors.emplace_back(window);
        visitor.session.folders = {demoInstallation(), rig.folder.path / ("cache of " + name)};
        auto [near, far] = platform::socketPair();
        srv::addPeer(rig.house->peers, net::Conn(std::move(far)), "127.0.0.1", rig.now);
        net::ServerLine& line = visitor.session.line;
        line.conn = net::Conn(std::move(near));
        line.state = net::SessionState::Handshake;
        line.now = line.previousPollMs = line.lastRecvMs = visitor.clock.ms();
        line.send(net::Msg::Hello, net::written(net::Hello{.dataHash = demoData()->hash, .name = name}));
        settle();
        return visitor;
    }

    Visitor& host(const std::string& password = "", const std::string& map = "broadlevels",
                  PixelSize window = {960, 540}) {
        Visitor& visitor = arrive("Host", window);
        visitor.settings.value.mpRoom.map = map;
        visitor.state.opener.createRoomFromPrefs("A room with a rather long name 32", Secret(password));
        settle();
        return visitor;
    }

    Visitor& join(const Visitor& member, const std::string& name, const std::string& password = "") {
        Visitor& visitor = arrive(name);
        visitor.state.entrance.join(member.room().gameId, Secret(password), client::Entrance::As::Player);
        settle();
        return visitor;
    }

    void settle() {
        constexpr int quietRounds = 12;
        for (int round = 0, lastTransfer = 0; round < std::min(lastTransfer + quietRounds, 5000); ++round) {
            for (Visitor& visitor : visitors) {
                visitor.step();
                const net::MapTransfer& map = visitor.session.map;
                for (; map.isPacking(); visitor.step())
                    std::this_thread::sleep_for(std::chrono::milliseconds(1));
                const bool sends = map.isUploading() || visitor.session.line.conn.unsent() > 0;
                if (sends || map.isDownloading() || map.status == "UPLOADING MAP TO SERVER")
                    lastTransfer = round;
            }
            rig.jump(std::chrono::milliseconds(1));
        }
    }

    void pass(std::chrono::milliseconds time) {
        for (Visitor& visitor : visitors) visitor.clock.advance(time);
        rig.jump(time);
        settle();
    }

    // As a person does it: sees the screen, takes a moment, presses, and waits for the server.
    void click(Visitor& visitor, float x, float y, Uint8 button = SDL_BUTTON_LEFT) {
        visitor.draw();
        pass(std::chrono::milliseconds(PressGuard::settleMs));
        visitor.press(x, y, button);
        settle();
        visitor.draw();
    }
};

}  // namespace vh::test
