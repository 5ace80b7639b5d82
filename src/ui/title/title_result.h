#pragma once

namespace vh {

enum class TitlePage {
    MainMenu,
    SinglePlayer,
    Skirmish,
    Connection = 4,
    NewCampaign,
    Briefing,
    MissionEnd,
    CampaignSelect
};

// What the shell is to do when the title screen returns. The screen never starts a game itself.
enum class TitleResult {
    Quit,
    StartSkirmish,  // with the setup that the screen was given
    Connect,        // to `VhFrontEnd::address`
    PlayMission,    // the current one of the campaign
    Options,
    Restart,      // show a fresh title screen
    SinglePlay,   // open the room for a game against the computer
    Multiplayer,  // open the connect page of the menu
    Intro
};

}  // namespace vh
