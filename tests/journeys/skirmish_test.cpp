#include "net/replays/replay_file.h"
#include "tests/journeys/desk.h"
#include "tests/support/foreign_installation.h"
#include "tests/support/rough_installation.h"

#include <fstream>
#include <gtest/gtest.h>
#include <set>
#include <string>
#include <thread>

namespace vh::test {
namespace {

using namespace std::chrono_literals;

void openTheRoom(Desk& desk) {
    desk.reachTheTitle();
    desk.clickUntil(640, 576, "single-player: local server");
    ASSERT_TRUE(desk.awaits("map verified")) << desk.log();
}

// The kernel's line about the one process that the client has started.
std::filesystem::path serverOf(Desk& desk) {
    for (const auto& entry : std::filesystem::directory_iterator("/proc")) {
        std::string id, name, state;
        std::uint32_t parent = 0;
        std::ifstream(entry.path() / "stat") >> id >> name >> state >> parent;
        if (name == "(vhserver)" && parent == desk.client().id()) return entry.path() / "stat";
    }
    throw std::runtime_error("the client has no server");
}

bool runs(const std::filesystem::path& process) {
    std::string id, name, state;
    return std::ifstream(process) >> id >> name >> state && state != "Z";
}

bool hasAMoveOfThePlayer(const net::ReplayFile& replay) {
    for (std::uint32_t tick = 0; tick < replay.bundles.size(); ++tick) {
        const net::Bundle bundle = replay.bundles[tick];
        for (const net::Command& command : bundle.commands)
            if (command.player == 0 && command.type == net::Cmd::Move) return true;
    }
    return false;
}

void startAgainstTheMachine(Desk& desk) {
    desk.clickUntil(130, 128, "host changed the players");
    desk.clickUntil(140, 433, "starting with 2 players");
    ASSERT_TRUE(desk.awaits("hud: ")) << desk.log();
}

void playToAnOrderThatIsRecorded(Desk& desk) {
    ASSERT_NO_FATAL_FAILURE(openTheRoom(desk));
    const auto server = serverOf(desk);
    ASSERT_NO_FATAL_FAILURE(startAgainstTheMachine(desk));

    // The minimap shows the commander, and keeps changing only when he walks: to one side, or back.
    constexpr ScreenArea minimap{1084, 6, 190, 190};
    std::set<std::string> places;
    bool east = false;
    desk.repeatUntil(
        [&] {
            desk.xdotool("mousemove 200 150 sleep 0.3 mousedown 1 mousemove 900 560 sleep 0.3 mouseup 1");
            desk.click((east = !east) ? 880 : 420, 450, 3);
            places.clear();
        },
        [&] { return places.insert(desk.look(minimap)), places.size() > 4; });
    EXPECT_EQ(desk.client().stop(1min), 0) << desk.log();
    EXPECT_FALSE(runs(server));

    net::ReplayFile replay;
    for (const auto& file : std::filesystem::directory_iterator(desk.userFolder()))
        if (file.path().extension() == ".vhrep") net::loadReplayFile(file.path(), replay);
    EXPECT_TRUE(hasAMoveOfThePlayer(replay)) << replay.error << desk.log();
}

TEST(Skirmish, FromTheTitleScreenToAnOrderThatIsRecorded) {
    Desk desk;
    playToAnOrderThatIsRecorded(desk);
}

TEST(Skirmish, NeedsNoNameOfTheDemoAndNoOptionalFile) {
    const TempFolder installation;
    writeForeignInstallation(installation);
    Desk desk(installation.path);
    playToAnOrderThatIsRecorded(desk);
}

TEST(Skirmish, ForgivesWhatManyHandsHaveLeftInTheFiles) {
    const TempFolder installation;
    writeRoughInstallation(installation.path);
    Desk desk(installation.path);
    playToAnOrderThatIsRecorded(desk);
    EXPECT_TRUE(desk.logged("types: 74 types, 36 armed, 12 builders with menus, 8 movement classes"));
    EXPECT_FALSE(desk.logged("is not drawn")) << "a unit or its ghost has no model";
}

// Its keys would otherwise choose on the page with the result, and on the title screen after it.
TEST(Skirmish, ALineThatIsBeingTypedKeepsTheMatchOpenAfterItsEnd) {
    Desk desk;
    ASSERT_NO_FATAL_FAILURE(openTheRoom(desk));
    ASSERT_NO_FATAL_FAILURE(startAgainstTheMachine(desk));
    desk.xdotool("mousemove 540 200 key ctrl+c ctrl+shift+d Return");
    ASSERT_TRUE(desk.awaits("replay: result at tick")) << desk.log();
    desk.xdotool("type --delay 400 WellPlayedEverybodySeeYou");
    EXPECT_FALSE(desk.logged("replay: wrote")) << desk.log();
    desk.xdotool("key Return");
    EXPECT_TRUE(desk.awaits("replay: wrote")) << desk.log();
}

TEST(Campaign, PlaysAMissionOfARoughInstallation) {
    const TempFolder installation;
    writeRoughInstallation(installation.path);
    Desk desk(installation.path);
    desk.reachTheTitle();
    constexpr ScreenArea heading{400, 20, 480, 40};
    desk.clickUntilItChanges(640, 654, heading);
    desk.clickUntilItChanges(968, 608, heading);
    desk.clickUntil(950, 608, "setupVhMission: tarn01 (medium)");
    EXPECT_TRUE(desk.awaits("UseOnly 10 types")) << desk.log();
    EXPECT_TRUE(desk.awaits("hud: ")) << desk.log();
}

TEST(Skirmish, AKilledClientTakesItsServerWithIt) {
    Desk desk;
    ASSERT_NO_FATAL_FAILURE(openTheRoom(desk));
    const auto server = serverOf(desk);
    desk.client().kill();
    const auto killed = std::chrono::steady_clock::now();
    const auto since = [&] { return std::chrono::steady_clock::now() - killed; };
    while (runs(server) && since() < 20s) std::this_thread::sleep_for(5ms);
    EXPECT_FALSE(runs(server));
    RecordProperty("milliseconds", static_cast<int>(since() / 1ms));
}

}  // namespace
}  // namespace vh::test
