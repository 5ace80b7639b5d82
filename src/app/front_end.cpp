/*
 * Leads the player from one game to the next as a small state machine. `nextLaunch` shows one
 * screen after another, and each of them leaves its result in `chosen`, `leaving` or `next`, which
 * the loop looks at before it goes on. `afterGame` sets the same members from the way a game has
 * ended, so the following `nextLaunch` opens on the right screen, or returns a game at once.
 * `notice` and `failure` carry a text to the screen that shows it and are emptied on the way.
 */
#include "app/front_end.h"

#include "app/mission_end.h"
#include "app/movies.h"
#include "app/shell.h"
#include "base/report.h"
#include "media/audio/gui_sounds.h"
#include "net/link/server_address.h"
#include "platform/quit.h"
#include "ui/gfx/render_driver.h"
#include "ui/menu/main_menu.h"
#include "ui/screens/result_screen.h"
#include "ui/settings/settings_store.h"

#include <utility>

namespace vh::app {

namespace {

using Kind = Launch::Kind;

constexpr int menuTrack = 15;

Launch launchOf(const menu::Connection& connection) {
    using To = menu::Connection::Kind;
    // Whatever is not one of the three LAN kinds counts as a server with an account.
    const Kind kind = connection.kind == To::HostLan    ? Kind::HostLan
                      : connection.kind == To::JoinLan  ? Kind::JoinLan
                      : connection.kind == To::WatchLan ? Kind::WatchLan
                                                        : Kind::Join;
    return {.kind = kind,
            .address = connection.address,
            .account = connection.account,
            .password = connection.password};
}

// The campaign must have a current mission, since `current()` is dereferenced here; the caller
// checks it. The mission with index 0 becomes chapter 1.
Launch launchOf(const hpi::Vfs& data, const VhCampaign& campaign) {
    return {.kind = Kind::Mission,
            .map = campaign.mapName(),
            .missionSpec = campaign.spec(),
            .missionTitle = campaign.current()->name,
            .chapter = campaign.mission + 1,
            .side = playedSide(data, campaign)};
}

}  // namespace

std::optional<Launch> FrontEnd::nextLaunch() {
    // A game that `afterGame` has already chosen, such as the next mission, ends the loop before
    // any screen is shown.
    while (!chosen && !leaving && !platform::quitRequested()) {
        startMusic();
        // `next` falls back to the title as it is read, so a screen that asks for nothing leads
        // there.
        const Screen screen = std::exchange(next, Screen::Title);
        if (screen == Screen::Title) titlePass(FailureKind::Notice);
        else if (screen == Screen::Campaigns) titlePass(FailureKind::CampaignPicker);
        else menuPass(screen);
    }
    // Leaving wins over a choice. The choice is taken out as it is returned; left in place, it
    // would start the same game again on the next call.
    return leaving || platform::quitRequested() ? std::nullopt : std::exchange(chosen, std::nullopt);
}

// The loop that the sound table names comes first, or `drone2.wav` when it names none; data
// without that file gets a music track instead. The volumes are set anew before each screen of
// `nextLaunch`, so a changed setting is taken up by the next one.
void FrontEnd::startMusic() {
    const std::string named = guisound::Table().fileFor(shell.data, "BGM");
    const std::string loop = "sounds/" + (named.empty() ? "drone2.wav" : named);
    shell.music.masterVolume = shell.settings.value.masterVol;
    shell.music.musicVolume = shell.settings.value.bgmVol;
    if (shell.data.has(loop)) return shell.music.startLoop(shell.data, loop);
    shell.music.playTrack(shell.data, menuTrack);
}

void FrontEnd::titlePass(FailureKind where) {
    VhFrontEnd title(shell.screens());
    title.notice = std::exchange(notice, {});
    // `where` matters only with a failure. Both texts are moved out, so that each is shown once.
    if (!failure.empty()) title.setFailure(where, std::exchange(failure, {}));
    const TitleResult result = title.run(skirmish, campaign);
    follow(result, title.address);
}

void FrontEnd::follow(TitleResult result, const std::string& address) {
    const Settings& settings = shell.settings.value;
    switch (result) {
        case TitleResult::Quit:
            leaving = true;
            break;
        case TitleResult::StartSkirmish:
            chosen = {.kind = Kind::Skirmish, .map = skirmish.mapName, .skirmish = skirmish};
            break;
        case TitleResult::PlayMission:
            // Without a current mission nothing is chosen, and `nextLaunch` shows the title again.
            if (campaign.current()) chosen = launchOf(shell.data, campaign);
            break;
        case TitleResult::SinglePlay:
            chosen = Launch{.kind = Kind::SinglePlay};
            break;
        case TitleResult::Connect:
            // The player's name stands in for an account name that has not been set.
            chosen = {.kind = Kind::Join,
                      .address = address,
                      .account = settings.accountName.empty() ? settings.playerName : settings.accountName};
            break;
        case TitleResult::Multiplayer:
            // While the token for the last server holds, the player goes straight back there;
            // otherwise the connect page has to ask.
            chosen = wayBack();
            if (!chosen) next = Screen::Connect;
            break;
        case TitleResult::Options:
            next = Screen::Settings;
            break;
        case TitleResult::Intro:
            logLine("front end: INTRO plays 2.zrb");
            playMovies(shell, {"2.zrb"});
            break;
        case TitleResult::Restart:
            break;  // The title screen comes next anyway.
    }
}

void FrontEnd::menuPass(Screen page) {
    // Without a failure only the connect and settings pages are asked for: `afterGame` asks for
    // the benchmark and replay pages just when such a launch has failed.
    if (failure.empty()) {
        logLine("menu: %s from VH's title screen", page == Screen::Connect ? "CONNECT" : "SETTINGS");
    } else {
        logLine("menu: launch failed -> %s: %s",
                page == Screen::Connect     ? "server select"
                : page == Screen::Benchmark ? "benchmark menu"
                                            : "replay picker",
                failure.c_str());
    }
    MainMenu mainMenu(shell.screens(),
                      {{shell.folder.path, shell.folder.lockedNote()}, &shell.music, &shell.voice});
    if (page == Screen::Connect) mainMenu.openConnect(lastConnection, failure);
    if (page == Screen::Settings) mainMenu.openSettings();
    if (page == Screen::Benchmark) mainMenu.openBenchmark(failure);
    if (page == Screen::Replays) mainMenu.openReplays(failure);
    // Left in place, the text would be shown once more by the next title screen.
    failure.clear();
    follow(mainMenu.run());
    renderdriver::active().noticeShown = true;
}

void FrontEnd::follow(menu::Choice choice) {
    using Chose = menu::Choice::Kind;
    // A restart is a way of leaving too: `nextLaunch` returns nothing for both, and `restartAsked`
    // tells them apart.
    restart = choice.kind == Chose::Restart;
    leaving = restart || choice.kind == Chose::Quit;
    if (choice.kind == Chose::Replay) chosen = {.kind = Kind::Replay, .replayPath = choice.replayPath};
    if (choice.kind == Chose::Benchmark)
        chosen = {.kind = Kind::Benchmark, .benchmarkLevel = choice.benchmarkLevel};
    if (choice.kind != Chose::Connect) return;
    chosen = launchOf(choice.connection);
    // The launch has its copy of the password by now, so this one can go before the connection is
    // kept to fill in the connect page next time.
    choice.connection.password.clear();
    lastConnection = std::move(choice.connection);
}

void FrontEnd::afterGame(const Launch& launch, const SessionEnd& end) {
    leaving = end.quit;
    if (leaving) return;
    // This is settled before any result is shown, because `showResult` asks `wayBack`, which reads
    // `lastServer`.
    if (launch.withAccount()) lastServer = launch.address;
    if (launch.onLan()) lastServer.clear();  // These friends find their next game in the list of LAN games.
    failure = end.failure;
    if (!failure.empty()) {
        // A token that did not bring the player back is given up; otherwise `wayBack` could choose
        // the same failing launch again.
        if (launch.kind == Kind::Rejoin) shell.identity.token.retire();
        // The kinds not named here, such as a skirmish, leave `next` on the title, which shows the
        // failure as a notice.
        if (launch.withAccount() || launch.onLan()) next = Screen::Connect;
        if (launch.kind == Kind::Benchmark) next = Screen::Benchmark;
        if (launch.kind == Kind::Replay) next = Screen::Replays;
        if (launch.kind == Kind::Mission) next = Screen::Campaigns;
    } else if (launch.kind == Kind::Mission && end.outcome != 0) {
        // A mission that was won or lost has its own ending, even when there are statistics for
        // the result screen. With an outcome of 0 it falls through to the cases below.
        startMusic();
        follow(endMission(shell, skirmish, campaign, end), {});
    } else if (end.stats) {
        showResult(launch, end);
    } else if (launch.onLan() || (launch.withAccount() && (end.cancelled || end.fromLobby))) {
        // Also the only way to another server while the title screen leads back to the last one.
        next = Screen::Connect;
    }
}

std::optional<Launch> FrontEnd::wayBack() const {
    const auto server = net::parseServerAddress(lastServer);
    const net::SessionToken& token = shell.identity.token;
    // The token must belong to this very host and port. The launch carries no password, only the
    // token's user.
    if (!server || !token.isFor(server->host(), server->port)) return std::nullopt;
    return Launch{.kind = Kind::Rejoin, .address = lastServer, .account = token.user};
}

void FrontEnd::showResult(const Launch& launch, const SessionEnd& end) {
    // Only an outcome above 0 is a victory; 0 is shown like a defeat.
    ResultScreen::Content content{.victory = end.outcome > 0, .stats = end.stats};
    if (launch.kind == Kind::Skirmish || launch.kind == Kind::SinglePlay) {
        content.offer = ResultChoice::NewGame;
        content.offerLabel = "Play the Machine";
    } else if (launch.withAccount() || launch.onLan()) {
        content.offer = ResultChoice::GameSelect;
        content.offerLabel = launch.withAccount() && wayBack() ? "Game List" : "Connect to Server";
    }
    startMusic();
    const ResultChoice choice = ResultScreen::run(shell.screens(), std::move(content));
    if (choice == ResultChoice::NewGame) chosen = Launch{.kind = Kind::SinglePlay};
    if (choice != ResultChoice::GameSelect) return;
    // The way back is asked for again, not remembered from the label. After a LAN game, or when
    // there is no way back, the connect page comes next.
    if (launch.withAccount()) chosen = wayBack();
    if (!chosen) next = Screen::Connect;
}

}  // namespace vh::app
