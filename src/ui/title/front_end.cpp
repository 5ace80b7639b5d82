/*
 * Runs the title screen as one loop of polling, input and drawing until a page yields a result or
 * the program is asked to quit. Each run moves what the last launch or mission left behind (start
 * page, notice, scores) into a new visit, whose pages work on the caller's setup and campaign
 * records. A failure only sets the start page and the notice for that run, while the end of a
 * mission notes its outcome and then runs at once. The glamour picture has a loop of its own and
 * touches neither record.
 */
#include "ui/title/front_end.h"

#include "base/report.h"
#include "data/archives/optional_file.h"
#include "platform/quit.h"
#include "platform/wall_clock.h"
#include "ui/screens/screen_loop.h"
#include "ui/settings/settings_store.h"
#include "ui/title/pages.h"

namespace vh {
namespace {

using namespace std::chrono_literals;

// Text input left on would take printable keys away from the match that follows.
struct TextInput {
    TextInput() { SDL_StartTextInput(); }
    ~TextInput() { SDL_StopTextInput(); }
};

Sprite pictureOrNone(const ScreenContext& context, const std::string& path) {
    const auto picture =
        hpi::readOptional(context.data, path, [&](const Bytes& file) { return gaf::loadPcx(file, path); });
    return picture ? Sprite(context.gpu, *picture) : Sprite();
}

}  // namespace

void VhFrontEnd::setFailure(FailureKind kind, std::string message) {
    // In the order of FailureKind, whose value is the index. A value past the end is logged as a
    // notice and opens the main menu.
    constexpr const char* names[] = {"exit",          "notice",         "server select",
                                     "replay picker", "benchmark menu", "campaign picker"};
    const auto index = static_cast<std::size_t>(kind);
    logLine("menu: launch failed -> %s: %s", index < std::size(names) ? names[index] : "notice",
            message.c_str());
    startPage = kind == FailureKind::ServerSelect     ? TitlePage::Connection
                : kind == FailureKind::CampaignPicker ? TitlePage::NewCampaign
                                                      : TitlePage::MainMenu;
    notice = std::move(message);
}

TitleResult VhFrontEnd::run(SkirmishSetup& setup, VhCampaign& campaign) {
    ScreenLoop loop(context);
    logLine("front end: VH cursors %s", loop.hasCursors() ? "loaded" : "unavailable (system pointer)");
    const TextInput typing;
    title::Visit visit(context, setup, campaign, address);
    visit.missionWon = missionWon;
    visit.scores = std::move(scores);
    // The notice goes in before the pages are made, because their constructor adds to it when the
    // first page cannot be opened.
    visit.notice = std::exchange(notice, {});
    title::Pages pages(visit, std::exchange(startPage, TitlePage::MainMenu));
    while (!platform::quitRequested()) {
        for (SDL_Event event; loop.poll(event);)
            if (const std::optional<TitleResult> result = pages.input(event, context.gpu.outputSize()))
                return *result;
        pages.page().draw(loop.beginFrame(), readHeld());
        loop.endFrame(10ms);
    }
    return TitleResult::Quit;
}

TitleResult VhFrontEnd::endMission(SkirmishSetup& setup, VhCampaign& campaign, int result,
                                   std::vector<ResultStats::Player> players) {
    missionWon = result > 0;
    scores = std::move(players);
    // An index outside the outcomes leaves them as they are, but the mission is still logged,
    // counted from 1, and its end page opened.
    if (campaign.mission >= 0 && campaign.mission < std::ssize(campaign.outcomes))
        campaign.outcomes[campaign.mission] = missionWon ? VhCampaign::won : VhCampaign::lost;
    logLine("front end: ENDMSN -- %s mission %d %s", campaign.name.c_str(), campaign.mission + 1,
            missionWon ? "won" : "lost");
    startPage = TitlePage::MissionEnd;
    return run(setup, campaign);
}

void VhFrontEnd::showGlamour(const std::string& picture, const std::string& narration) {
    const Sprite still = pictureOrNone(context, "bitmaps/glamour/" + picture + ".pcx");
    if (picture.empty() || !still) return;
    ScreenLoop loop(context);
    WavClip voice;
    if (!narration.empty())
        voice.play(context.data, "camps/briefs/" + narration + ".wav", context.settings.value);
    // With headless video the deadline is reached at once, so the loop draws one frame and ends.
    const std::uint64_t deadline = context.clock.ms() + (headlessVideo() ? 0 : 60'000);
    do {
        for (SDL_Event event; loop.poll(event);)
            if (event.type == SDL_QUIT || event.type == SDL_KEYDOWN || event.type == SDL_MOUSEBUTTONDOWN)
                return;
        still.stretch(context.gpu, GuiLayout::fitted(loop.beginFrame()), Rect(0, 0, guiWidth, guiHeight));
        loop.endFrame(15ms);
    } while (context.clock.ms() < deadline && !platform::quitRequested());
}

}  // namespace vh
