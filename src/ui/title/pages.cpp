#include "ui/title/pages.h"

namespace vh::title {

Pages::Pages(Visit& shared, TitlePage first) : visit(shared) {
    visit.enteredForCampaign = first == TitlePage::Briefing || first == TitlePage::MissionEnd;
    open(first == TitlePage::NewCampaign && visit.campaign.fromPicker ? TitlePage::CampaignSelect : first);
}

void Pages::open(TitlePage next) {
    number = next;
    switch (next) {
        case TitlePage::MainMenu:
            current = mainMenuPage(visit);
            break;
        case TitlePage::SinglePlayer:
            current = singlePlayerPage(visit);
            break;
        case TitlePage::Skirmish:
            current = skirmishPage(visit);
            break;
        case TitlePage::Connection:
            current = connectionPage(visit);
            break;
        case TitlePage::NewCampaign:
            current = newCampaignPage(visit);
            break;
        case TitlePage::Briefing:
            current = briefingPage(visit);
            break;
        case TitlePage::MissionEnd:
            current = missionEndPage(visit);
            break;
        case TitlePage::CampaignSelect:
            current = campaignSelectPage(visit);
            break;
    }
}

std::optional<TitleResult> Pages::input(const SDL_Event& event, PixelSize window) {
    if (event.type == SDL_QUIT) return TitleResult::Quit;
    const Next next = current->input(event, window);
    if (const TitleResult* result = std::get_if<TitleResult>(&next)) return *result;
    if (const TitlePage* other = std::get_if<TitlePage>(&next)) open(*other);
    return std::nullopt;
}

}  // namespace vh::title
