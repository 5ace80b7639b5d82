/*
 * Builds the gadget lists of nine front end screens and puts each into the file map as a written
 * .gui file. The helpers at the top turn a position and a few words into a Gadget and assemble its
 * attributes as a run of `key=value;` pairs. The screen functions string such gadgets together,
 * and `addLayouts` pairs each list with its file name and hands it to `writeGui`. Gadgets refer to
 * one another by name only, so a name in crdefault, escdefault, defaultfocus or link has to be
 * spelled exactly like the gadget that it means.
 */
#include "demo/screens/parts.h"
#include "demo/writers/gui.h"

#include <algorithm>

// The gadgets of the front end. The panels that they stand on are painted into the backdrops.
namespace vh::demo {
namespace {

using Gadgets = std::vector<Gadget>;
using Kind = GadgetKind;

// Both arguments are names of gadgets in the same list: `screen("START", "PREVMENU")` gives
// "crdefault=START;escdefault=PREVMENU;". An empty name still writes its key, with nothing after
// the equals sign.
Gadget screen(const std::string& enter, const std::string& escape) {
    return {Kind::Screen, "HEADER", 0, 0, 640, 480, "crdefault=" + enter + ";escdefault=" + escape + ";"};
}

// Unlike `screen`, this sets no defaults, so the caller has to name them in `more`.
Gadget dialog(int width, int height, const std::string& more) {
    return {Kind::Screen, "HEADER", -1, -1, width, height, more};
}

// `more` is joined on as it stands and needs its own closing semicolon. Nothing is escaped here,
// so a semicolon inside `text` or `help` would end the value early.
Gadget button(const char* name, int x, int y, const std::string& text, const std::string& help,
              const std::string& more = {}, int width = 120) {
    return {Kind::Button, name, x, y, width, 20, "text=" + text + ";help=" + help + ";" + more};
}

// The labels double as the button's text, and the number of stages is counted from them so that
// the two cannot disagree: "Easy|Medium|Hard" has two bars and gives "stages=3;".
Gadget stages(const char* name, int x, int y, const std::string& labels, const std::string& help) {
    return button(name, x, y, labels, help,
                  "stages=" + std::to_string(std::ranges::count(labels, '|') + 1) + ";");
}

Gadget label(const char* name, int x, int y, int width, const std::string& more = {}) {
    return {Kind::Label, name, x, y, width, 16, more};
}

// The item height is fixed, so the caller's height decides how many items fit: 90 holds six
// exactly, 46 holds three with one to spare.
Gadget list(const char* name, int x, int y, int width, int height, const std::string& help) {
    return {Kind::List, name, x, y, width, height, "itemheight=15;help=" + help + ";"};
}

// Callers line it up with a list by hand. The campaign list begins at 34 and is 318 wide, so it
// ends at 352, and its knob stands at 354 with the same y and height. Move or resize both
// together.
Gadget knob(const char* name, int x, int y, int height) { return {Kind::ScrollBar, name, x, y, 8, height}; }
// Screens that use this pass the same name, PREVMENU, to their escdefault; renaming it here alone
// would cut that tie.
Gadget back(int x, int y) { return button("PREVMENU", x, y, "BACK", "Go back"); }
Gadget difficulty(int x, int y) {
    return stages("Difficulty", x, y, "Easy|Medium|Hard", "How strong the enemy is");
}

// The game adds two more buttons below the first two.
Gadgets mainMenu() {
    // There is no screen to go back to, so escape gets no gadget. In the bottom row CREDITS ends
    // at 180 and EXIT begins at 546, which leaves the column under MULTI free.
    return {screen("SINGLE", ""),
            button("SINGLE", 260, 374, "SINGLE", "Play against the computer", "quickkey=S;"),
            button("MULTI", 260, 400, "MULTIPLAYER", "Play against other people", "quickkey=M;"),
            button("INTRO", 14, 452, "INTRO", "Watch the opening", "quickkey=I;", 80),
            button("CREDITS", 100, 452, "CREDITS", "Who made this", "grayedout=1;", 80),
            button("EXIT", 546, 452, "EXIT", "Leave the game", "", 80)};
}

Gadgets single() {
    return {screen("SKIRMISH", "PREVMENU"),
            button("NEWCAMP", 260, 160, "NEW CAMPAIGN", "Begin a campaign", "quickkey=N;"),
            button("SKIRMISH", 260, 188, "SKIRMISH", "One battle against the computer", "quickkey=S;"),
            button("ANYMSN", 260, 216, "ANY MISSION", "Play one mission", "grayedout=1;"),
            button("LOADGAME", 260, 244, "LOAD GAME", "Go on with a saved game", "grayedout=1;"),
            button("OPTIONS", 260, 272, "OPTIONS", "Change the settings", "quickkey=O;"),
            back(260, 312)};
}

Gadgets skirmish() {
    return {screen("START", "PREVMENU"),
            stages("CommanderDeath", 454, 80, "Ends game|Continues", "What the loss of a commander means"),
            stages("StartLocation", 454, 124, "Fixed|Random", "Who starts where"),
            stages("Mapping", 454, 168, "Unmapped|Mapped", "Whether the land is known from the start"),
            stages("LineOfSight", 454, 212, "Full view|Line of sight",
                   "Whether units must see a thing to show it"),
            difficulty(454, 256),
            label("MapName", 90, 308, 340),
            button("SELECTMAP", 454, 306, "SELECT MAP", "Choose the battlefield", "quickkey=M;"),
            back(30, 440),
            button("START", 490, 440, "START", "Begin the battle")};
}

Gadgets selectMap() {
    // Spelled out because neither helper fits: `screen` fixes the whole rectangle and `dialog`
    // fixes both coordinates at -1, while this one needs a y of 50.
    return {{Kind::Screen, "HEADER", -1, 50, 600, 420, "crdefault=LOAD;escdefault=PREVMENU;"},
            list("MAPNAMES", 20, 48, 260, 280, "The maps of this installation"),
            {Kind::Surface, "MAPPIC", 300, 48, 280, 280, "help=The map from above;"},
            label("SIZE", 54, 336, 200),
            label("DESCRIPTION", 20, 354, 560, "fontnumber=1;"),
            back(20, 384),
            button("LOAD", 460, 384, "CHOOSE", "Play on this map")};
}

Gadgets connection() {
    // The three buttons share the width of the list above: 170 to 290, 300 to 380 and 390 to 470,
    // where the list ends too.
    return {screen("SELECT", "PREVMENU"),
            list("DPLAY", 170, 180, 300, 90, "Ways to reach other players"),
            label("SERVICEX", 170, 274, 300),
            back(170, 294),
            button("SETTINGS", 300, 294, "SETTINGS", "This way has none", "grayedout=1;", 80),
            button("SELECT", 390, 294, "SELECT", "Name a server", "", 80)};
}

// No letter is a quick key here, or typing an address would press it.
Gadgets address() {
    // ADDRESS is named three times, as the focus, as the link of the prompt and as the field
    // itself, and the three have to agree. Escape goes to PREV here, since the dialog has its own
    // cancel button in place of `back`.
    return {dialog(340, 180, "panel=Plate;crdefault=OK;escdefault=PREV;defaultfocus=ADDRESS;"),
            label("PROMPT", 20, 14, 300, "text=Address of the server;link=ADDRESS;"),
            {Kind::Picture, "Rule", 20, 34, 300, 1},
            {Kind::TextField, "ADDRESS", 20, 72, 300, 20, "maxchars=46;help=A name or a number;"},
            button("PREV", 20, 144, "CANCEL", "Go back", "", 96),
            button("OK", 224, 144, "CONNECT", "Connect to this server", "", 96)};
}

Gadgets newGame() {
    // Shared by the two side buttons, so that a change reaches both.
    const std::string oneOfTwo = "attribs=18;assoc=1;";
    return {screen("START", "PREVMENU"),
            {Kind::Surface, "SIDE0", 34, 62, 272, 172, "help=Play TARN;"},
            {Kind::Surface, "SIDE1", 334, 62, 272, 172, "help=Play SCREE;"},
            button("Arm", 110, 242, "TARN", "Light and quick", oneOfTwo),
            button("Core", 410, 242, "SCREE", "Slow and hard", oneOfTwo),
            label("SIDENAME", 484, 300, 110),
            list("Campaign", 34, 307, 318, 46, "The campaigns of this side"),
            knob("CampaignKnob", 354, 307, 46),
            list("Missions", 34, 387, 318, 62, "The missions of this campaign"),
            knob("MissionsKnob", 354, 387, 62),
            difficulty(480, 328),
            button("START", 480, 396, "START", "Read the briefing"),
            back(480, 426)};
}

Gadgets briefing() {
    return {screen("START", "PREVMENU"),
            stages("SHUTUP", 468, 288, "Signal on|Signal off", "Whether the briefing is heard"),
            {Kind::Surface, "MOREBAR", 45, 438, 370, 16, "help=The wheel shows more;"},
            button("START", 468, 396, "START", "Begin the mission"),
            back(468, 426)};
}

Gadgets missionEnd() {
    // The names are in mixed case here, and the defaults follow that spelling. Escape presses
    // MainMenu, as this list has no PREVMENU. The label's link relies on the name that
    // `difficulty` gives its button.
    return {screen("Start", "MainMenu"),
            list("Missions", 44, 290, 340, 150, "The missions of this campaign"),
            knob("KNOB", 386, 290, 150),
            label("AdjustDiff", 470, 276, 120, "text=Difficulty;link=Difficulty;"),
            difficulty(470, 294),
            button("LoadGame", 470, 326, "LOAD GAME", "Go on with a saved game"),
            button("SaveGame", 470, 350, "SAVE GAME", "Keep this game"),
            button("Start", 470, 390, "START", "Read the briefing"),
            button("MainMenu", 470, 416, "LEAVE", "Leave the campaign")};
}

}  // namespace

// The key carries the folder, as in "guis/tcp.gui", but `writeGui` is given the bare "tcp.gui". An
// entry that is already under the key is replaced. A new screen needs a row in this table besides
// its function.
void addLayouts(Files& files) {
    const std::pair<std::string, Gadgets> screens[] = {
        {"mainmenu", mainMenu()}, {"single", single()},      {"skirmish", skirmish()},
        {"selmap", selectMap()},  {"selprov", connection()}, {"tcp", address()},
        {"newgame", newGame()},   {"msnbrief", briefing()},  {"endmsn", missionEnd()}};
    for (const auto& [name, gadgets] : screens)
        files["guis/" + name + ".gui"] = writeGui(name + ".gui", gadgets);
}

}  // namespace vh::demo
