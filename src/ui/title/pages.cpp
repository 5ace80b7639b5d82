#include "ui/title/pages.h"

#include <stdexcept>

namespace vh::title {
namespace {

std::unique_ptr<Page> makePage(TitlePage page, Visit& visit) {
    switch (page) {
        case TitlePage::MainMenu:
            break;
        case TitlePage::SinglePlayer:
            return singlePlayerPage(visit);
        case TitlePage::Skirmish:
            return skirmishPage(visit);
        case TitlePage::Connection:
            return connectionPage(visit);
        case TitlePage::NewCampaign:
            return newCampaignPage(visit);
        case TitlePage::Briefing:
            return briefingPage(visit);
        case TitlePage::MissionEnd:
            return missionEndPage(visit);
        case TitlePage::CampaignSelect:
            return campaignSelectPage(visit);
    }
    // The main menu also serves for a value outside the enum.
    return mainMenuPage(visit);
}

}  // namespace

Pages::Pages(Visit& shared, TitlePage first) : visit(shared) {
    // Set before the first page is made, so that its constructor can already read it.
    visit.enteredForCampaign = first == TitlePage::MissionEnd;
    try {
        open(first == TitlePage::NewCampaign && visit.campaign.fromPicker ? TitlePage::CampaignSelect
                                                                          : first);
    } catch (const std::runtime_error& fault) {
        visit.reportScreen(fault.what());
        open(TitlePage::MainMenu);
    }
}

void Pages::open(TitlePage next) {
    // If this throws, the old page and its number stay. The old page is destroyed only here, after
    // its input has returned.
    current = makePage(next, visit);
    number = next;
}

std::optional<TitleResult> Pages::input(const SDL_Event& event, PixelSize window) try {
    if (event.type == SDL_QUIT) return TitleResult::Quit;
    const Next next = current->input(event, window);
    if (const TitleResult* result = std::get_if<TitleResult>(&next)) return *result;
    if (const TitlePage* other = std::get_if<TitlePage>(&next)) open(*other);
    return std::nullopt;
} catch (const std::runtime_error& fault) {
    visit.reportScreen(fault.what());
    // The page that is missing may have been the only way back from this one.
    open(TitlePage::MainMenu);
    return std::nullopt;
}

}  // namespace vh::title
