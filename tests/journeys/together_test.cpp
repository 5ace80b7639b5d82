#include "data/archives/installation.h"
#include "data/archives/pack.h"
#include "platform/socket.h"
#include "tests/journeys/desk.h"
#include "tests/support/server/server_program.h"

#include <gtest/gtest.h>
#include <string>
#include <vector>

namespace vh::test {
namespace {

namespace fs = std::filesystem;

constexpr ScreenArea heading{400, 20, 480, 40}, roomChat{770, 520, 480, 120}, gameModCount{1170, 80, 90, 24};
constexpr ScreenArea stateOfSeat(int seat) { return {590, 122 + 32 * seat, 130, 22}; }

void openTheServerList(Desk& desk) {
    desk.reachTheTitle();
    desk.clickUntil(640, 615, "menu: CONNECT");
}

// A seat that is taken looks different from a closed one once the room is drawn.
void getReady(Desk& desk, int seat, Desk& other) {
    desk.repeatUntil([] {}, [&] { return desk.look(stateOfSeat(seat)) != desk.look(stateOfSeat(5)); });
    other.repeatUntil([] {}, [&] { return other.look(stateOfSeat(seat)) != other.look(stateOfSeat(5)); });
    const std::string before = other.look(stateOfSeat(seat));
    desk.repeatUntil([&] { desk.click(139, 470); }, [&] { return other.look(stateOfSeat(seat)) != before; });
}

void startTogether(Desk& host, Desk& guest) {
    getReady(guest, 1, host);
    getReady(host, 0, guest);
    host.clickUntil(329, 470, "replay: recording");
    ASSERT_TRUE(host.awaits("hud: ")) << host.log();
    ASSERT_TRUE(guest.awaits("hud: ")) << guest.log();
}

// The last button of the menu asks to be clicked again.
void surrender(Desk& desk, Desk& host, std::string_view answer) {
    desk.repeatUntil([&] { desk.xdotool("key Escape"), desk.click(640, 638), desk.click(640, 638); },
                     [&] { return host.logged(answer); });
}

TEST(Together, AGameOnTheLanIsFoundByItsAnnouncementAndOutlivesItsHostsDefeat) {
    Desk host, guest;
    openTheServerList(host);
    host.xdotool("key Down a n n a Return");
    ASSERT_TRUE(host.awaits("map verified")) << host.log();

    // A game that has been heard stands third in the list.
    openTheServerList(guest);
    guest.xdotool("key b e r t");
    guest.repeatUntil([&] { guest.xdotool("key Up Up Up Down Down Return"); },
                      [&] { return guest.logged("room: game 1 'anna's Game'"); });
    ASSERT_NO_FATAL_FAILURE(startTogether(host, guest));
    EXPECT_TRUE(host.awaits("client 2 map digest")) << host.log();
    EXPECT_FALSE(host.logged("!= referee")) << host.log();

    surrender(host, host, "client 1 gives up slot 0");
    surrender(guest, host, "client 2 left game 1 (left)");
    EXPECT_TRUE(host.awaits("game 1 ended (all players gone)")) << host.log();
}

// The demo without its mods.
fs::path plainInstallation(const fs::path& folder) {
    fs::create_directories(folder);
    for (const fs::directory_entry& entry : fs::directory_iterator(demoInstallation()))
        if (entry.is_regular_file()) fs::create_symlink(entry.path(), folder / entry.path().filename());
    return folder;
}

// The demo with its mods and one more map, which stands first in the list.
fs::path richInstallation(const TempFolder& folder) {
    const fs::path root = plainInstallation(folder.path / "rich");
    fs::copy(demoInstallation() / "mods", root / "mods", fs::copy_options::recursive);
    const hpi::Vfs demo = hpi::mountRetailRoot(demoInstallation(), {}, {});
    folder.write("rich/acre.ufo", hpi::pack({{"maps/acre.tnt", demo.read("maps/plainfield.tnt")},
                                             {"maps/acre.ota", demo.read("maps/plainfield.ota")}},
                                            0));
    return root;
}

void signIn(Desk& desk, std::uint16_t port, const std::string& name) {
    openTheServerList(desk);
    desk.xdotool("key --repeat 20 Down");
    for (const std::string& field : {":" + std::to_string(port), name}) {
        desk.xdotool("type " + field);
        desk.xdotool("key Tab");
    }
    desk.xdotool("type open-sluice-" + name);
    desk.xdotool("key Return");
    ASSERT_TRUE(desk.awaits("created account '" + name + "' on tls://")) << desk.log();
}

// Clicks a button of the list of games, and answers the window that asks for the password.
void enterWithPassword(Desk& desk, int buttonY, const std::string& firstKeys, std::string_view answer) {
    desk.repeatUntil(
        [&] {
            desk.click(1135, buttonY);
            desk.xdotool("key " + firstKeys + " s e s a m e Return");
        },
        [&] { return desk.logged(answer); });
}

TEST(Together, OnAServerWithAccountsTheGuestGetsMapAndModAndAWatcherFollows) {
    const TempFolder folder;
    makeCertificate(folder.path);
    const std::uint16_t port = platform::portForProgram();
    ServerProgram server(folder.path, port);
    Desk host(richInstallation(folder)), guest(plainInstallation(folder.path / "plain"));

    ASSERT_NO_FATAL_FAILURE(signIn(host, port, "anna"));
    enterWithPassword(host, 116, "Tab", "(password set)");
    host.repeatUntil([] {}, [&] { return server.logged("map verified"); });
    host.clickUntilItChanges(1209, 464, heading);
    host.clickUntilItChanges(800, 165, gameModCount);
    host.repeatUntil([&] { host.click(1180, 686); }, [&] { return server.logged("changed the game mods"); });

    ASSERT_NO_FATAL_FAILURE(signIn(guest, port, "bert"));
    enterWithPassword(guest, 205, "", "room: game 1");
    const std::string silence = host.look(roomChat);
    guest.repeatUntil([&] { guest.click(950, 667), guest.xdotool("key h i Return"); },
                      [&] { return host.look(roomChat) != silence; });
    ASSERT_NO_FATAL_FAILURE(startTogether(host, guest));

    Desk watcher(folder.path / "plain");
    ASSERT_NO_FATAL_FAILURE(signIn(watcher, port, "carl"));
    enterWithPassword(watcher, 205, "", "spectating");
    EXPECT_TRUE(watcher.awaits("hud: ")) << watcher.log();

    for (const char* line : {"on 'acre'", "client 2 map digest", "SPECTATING"})
        EXPECT_TRUE(server.logged(line)) << server.log();
    for (const char* line : {"!= referee", "DESYNCED", "sesame", "open-sluice"})
        EXPECT_FALSE(server.logged(line) || host.logged(line) || guest.logged(line)) << line;
    EXPECT_FALSE(fs::is_empty(guest.userFolder() / "ModCache"));
}

}  // namespace
}  // namespace vh::test
