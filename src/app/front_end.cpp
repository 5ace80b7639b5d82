#include "app/front_end.h"

#include "app/shell.h"
#include "media/audio/gui_sounds.h"
#include "platform/quit.h"
#include "ui/screens/result_screen.h"
#include "ui/settings/settings_store.h"

#include <utility>

namespace vh::app {

namespace {

using Kind = Launch::Kind;

constexpr int menuTrack = 15;

FailureKind screenFor(const Launch& launch) {
    if (launch.remote() || launch.onLan()) return FailureKind::ServerSelect;
    if (launch.kind == Kind::Mission) return FailureKind::CampaignPicker;
    if (launch.kind == Kind::Benchmark) return FailureKind::BenchmarkMenu;
    return launch.kind == Kind::Replay ? FailureKind::ReplayPicker : FailureKind::Notice;
}

}  // namespace

std::optional<Launch> FrontEnd::nextLaunch() {
    while (!chosen && !leaving && !platform::quitRequested()) {
        startMusic();
        titlePass();
    }
    return leaving || platform::quitRequested() ? std::nullopt : std::exchange(chosen, std::nullopt);
}

void FrontEnd::startMusic() {
    const std::string named = guisound::Table().fileFor(shell.data, "BGM");
    const std::string loop = "sounds/" + (named.empty() ? "drone2.wav" : named);
    shell.music.masterVolume = shell.settings.value.masterVol;
    shell.music.musicVolume = shell.settings.value.bgmVol;
    if (shell.data.has(loop)) return shell.music.startLoop(shell.data, loop);
    shell.music.playTrack(shell.data, menuTrack);
}

void FrontEnd::titlePass() {
    VhFrontEnd title(shell.screens());
    if (const auto failed = std::exchange(failure, std::nullopt))
        title.setFailure(failed->kind, failed->text);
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
        case TitleResult::SinglePlay:
            chosen = Launch{.kind = Kind::SinglePlay};
            break;
        case TitleResult::Connect:
            chosen = {.kind = Kind::Join,
                      .address = address,
                      .account = settings.accountName.empty() ? settings.playerName : settings.accountName};
            break;
        default:
            break;
    }
}

void FrontEnd::afterGame(const Launch& launch, const SessionEnd& end) {
    leaving = end.quit;
    if (leaving) return;
    if (!end.failure.empty()) {
        failure = {screenFor(launch), end.failure};
    } else if (end.stats) {
        showResult(launch, end);
    }
}

void FrontEnd::showResult(const Launch& launch, const SessionEnd& end) {
    ResultScreen::Content content{.victory = end.outcome > 0, .stats = end.stats};
    if (launch.kind == Kind::Skirmish || launch.kind == Kind::SinglePlay) {
        content.offer = ResultChoice::NewGame;
        content.offerLabel = "Play the Machine";
    }
    startMusic();
    if (ResultScreen::run(shell.screens(), std::move(content)) == ResultChoice::NewGame)
        chosen = Launch{.kind = Kind::SinglePlay};
}

}  // namespace vh::app
