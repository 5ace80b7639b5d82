#include "demo/content/missions.h"

namespace vh::demo {
namespace {

// Places in orders are map units, 16 to a cell. After & and a letter a word is red, green, blue or yellow.
// The player can select his unit only when it has done what stands here, so it is handed over ("s") before
// that. Whoever builds or has towers needs power from the start: without a commander nothing else makes any.

Mission drySeason() {
    Relief land(96, 96, 1, 54);
    land.roll(4, 24, 11);
    land.channel({{28, 66}, {46, 50}, {68, 34}}, 9, 12, 36);
    land.ridge({{8, 40}, {22, 34}, {34, 22}}, 2, 3.5, 40);
    land.ridge({{62, 78}, {80, 66}}, 3, 3.5, 36);
    return {.plan = {.file = "tarn01",
                     .title = "Dry Season",
                     .description = "The lake has gone. Somebody has to know where to.",
                     .relief = std::move(land),
                     .seaLevel = 20,
                     .starts = {{18, 78}, {75, 19}},
                     .deposits = {{10, 70}, {28, 84}, {12, 88}, {40, 56}, {66, 12}, {84, 10}, {84, 28}},
                     .tracks = {{{18, 78}, {36, 64}, {56, 42}, {75, 19}}},
                     .woods = 0.35},
            // Without the towers among them he could run past everybody in a minute.
            .goals =
                "BuildUnitType=tarrad;KillAllOfType=scrlit;MoveUnitToRadius=tarcmd, 1200, 300, 160;"
                "CommanderKilled=1;",
            .allowed = "mex sol wnd rad lit",
            .units = {{0, 1, "tarcmd", 18, 78, "", "reeve"},
                      {0, 1, "tartnk", 21, 75, "s, g reeve"},
                      {0, 1, "tartnk", 15, 75, "s, g reeve"},
                      {0, 2, "scrsct", 60, 40, "p 900 560, p 560 880"},
                      {0, 2, "scrlit", 72, 24},
                      {0, 2, "scrsol", 82, 18},
                      {0, 2, "scrtnk", 74, 27, "o 2 0"},
                      {1, 2, "scrsct", 62, 42, "p 1000 700, p 640 480"},
                      {1, 2, "scrlit", 56, 50},
                      {1, 2, "scrlit", 64, 42},
                      {1, 2, "scrtnk", 60, 46, "o 2 0"},
                      {1, 2, "scrtnk", 66, 36, "o 2 0"},
                      {1, 2, "scrtnk", 68, 22, "w 60, ma 288 1248"},
                      {2, 2, "scrlit", 66, 18},
                      {2, 2, "scrtnk", 70, 20, "wa, ma 288 1248"}},
            .briefing = R"(Reeve,

yesterday there was a lake here.

This morning there is mud, a great many
surprised fish, and a trail of flat stones
that leads to the north-east. We know only
one guild that lays its roads with slate.

Put up a &Ylantern& so that we can see what
moves on the lake bed. Then walk across and
look at the old sluice in the &Ynorth-east&
with your own eyes.

Their &YCairns& watch the way. A Cairn does
not only watch: leave none standing. Your
&YD-gun& needs one shot for each.

&RDo not get yourself killed.& You are the
only one who can read the drawings.

Two Otters go with you. They are good at
waiting and better at not waiting.
)",
            .pitch = 196};
}

Mission upperLock() {
    Relief land(128, 128, 1, 44);
    land.roll(5, 28, 12);
    land.channel({{-6, 40}, {34, 54}, {70, 60}, {100, 86}, {136, 96}}, 4, 8, 8);
    land.ford({58, 74}, {62, 44}, 4, 26);
    land.ridge({{84, 18}, {100, 34}}, 3, 3.5, 44);
    land.ridge({{14, 84}, {34, 88}}, 3, 3.5, 40);
    return {.plan = {.file = "tarn02",
                     .title = "The Upper Lock",
                     .description = "One ford, and three great guns that know its range.",
                     .relief = std::move(land),
                     .seaLevel = 30,
                     .starts = {{26, 108}, {74, 20}},
                     .deposits = {{16, 100}, {36, 114}, {44, 96}, {64, 12}, {86, 12}, {60, 28}},
                     .vents = {{18, 114}},
                     .tracks = {{{26, 108}, {50, 88}, {58, 74}, {62, 44}, {74, 20}}},
                     .woods = 0.5,
                     .leastWind = 500,
                     .mostWind = 3000},
            .goals = "KillAllOfType=scrhvy;DeathTimerRunsOut=2400;UnitTypeKilled=tarwri, 1;",
            .allowed = "eng sct wlk tnk art aac fac mex mak sol wnd geo sto lit aat rad",
            .units = {{0, 1, "tarwri", 26, 106, "", "wright"},
                      {0, 1, "tarfac", 30, 114, "s, b tartnk 2"},
                      {0, 1, "targeo", 18, 114},
                      {0, 1, "tarmex", 16.5, 100.5},
                      {0, 1, "tareng", 22, 102, "s, b tarlit 0 480 1500"},
                      {0, 1, "tarart", 32, 102, "s, g wright"},
                      {0, 1, "tartnk", 30, 98, "s, g wright"},
                      {0, 2, "scrhvy", 56, 36},
                      {0, 2, "scrhvy", 68, 36},
                      {0, 2, "scrhvy", 62, 30},
                      {0, 2, "scrfac", 76, 18, "b scrwlk 3"},
                      {0, 2, "scrsol", 70, 10},
                      {0, 2, "scrmex", 64.5, 12.5},
                      {0, 2, "scrwlk", 62, 34, "p 900 420, p 1200 520"},
                      {1, 2, "scrsol", 78, 9},
                      {1, 2, "scrtnk", 70, 30, "w 120, ma 416 1700"},
                      {1, 2, "scrtrn", 84, 22, "w 240, u 640 1560", "hoist"},
                      {1, 2, "scrtnk", 85, 23, "i hoist"},
                      {2, 2, "scrart", 64, 26, "v 3, a 960 1250"},
                      {2, 2, "scraat", 60, 26}},
            .briefing = R"(Reeve,

the water is behind the &YUpper Lock,& and so
are three Lintels. A Lintel is a gun that
was meant to be a bridge.

Take all of them down. Artillery reaches
farther than they do; small hulls come too
fast for them. Do not send anything large
and slow across the ford to find out.

The &GSluicewright& comes with you to open the
lock. &RIf we lose him, nobody opens it.&

The frost comes in &Yforty minutes.& After
that the gates will not move before spring.
)",
            .pitch = 220};
}

Mission looseGround() {
    Relief land(96, 96, 1, 44);
    land.roll(7, 20, 13);
    land.ridge({{20, 62}, {44, 58}, {58, 44}, {60, 24}}, 5, 10, 44);
    land.ridge({{6, 28}, {24, 20}}, 3, 3.5, 40);
    land.ridge({{74, 74}, {88, 62}}, 3, 3.5, 40);
    return {.plan = {.file = "scree01",
                     .title = "Loose Ground",
                     .description = "Wheels slide here. Legs do not.",
                     .planet = "Red Planet",
                     .relief = std::move(land),
                     .seaLevel = 10,
                     .starts = {{76, 22}, {20, 80}},
                     .deposits = {{84, 14}, {66, 14}, {84, 36}, {12, 72}, {30, 86}, {10, 86}},
                     .tracks = {{{76, 22}, {72, 52}, {46, 74}, {20, 80}}},
                     .woods = 0.3},
            .goals = "DestroyAllUnits=1;AllUnitsKilled=1;",
            .allowed = "eng sct wlk fac mex sol wnd lit rad",
            .units = {{0, 1, "scrcmd", 76, 22, "", "gaffer"},
                      {0, 1, "scrwlk", 72, 24, "s, m 1120 560"},
                      {0, 1, "scrwlk", 74, 27, "s, m 1150 600"},
                      {0, 1, "scrwlk", 78, 27},
                      {0, 2, "tarlit", 24, 74},
                      {0, 2, "tarsol", 16, 80},
                      {0, 2, "tarmex", 10.5, 86.5},
                      {0, 2, "tarsct", 40, 70, "p 700 1100, p 420 1200"},
                      {0, 2, "tartnk", 26, 78, "wa, a gaffer"},
                      {1, 2, "tarlit", 30, 80},
                      {1, 2, "tarwlk", 28, 76, "w 90, a scrmex"},
                      {1, 2, "tarkam", 44, 62, "wa, a gaffer"},
                      {2, 2, "tartnk", 22, 72, "w 30, ma 1216 352"},
                      {2, 2, "tartnk", 18, 74, "w 45, ma 1216 352"}},
            .briefing = R"(Gaffer,

they call this a lake country. We call it
a quarry that somebody left the tap on in.

TARN has set up a camp at the foot of the
&Yscree,& and their vehicles are very pretty.
Vehicles cannot climb what you can climb.

Bring your Ibexes over the ridge, not round
it, and leave &Rnothing& standing down there.

Mind the little one that fizzes. It is not
a drink.

The slope is loose. So is their screen of
scouts: go through where it is thinnest.
)",
            .pitch = 147};
}

Mission undermined() {
    Relief land(128, 128, 1, 5);
    land.roll(3, 16, 14);
    land.raise({{24, 26}, {40, 24}, {34, 44}}, 11, 9, 62);
    land.raise({{96, 96}, {106, 84}, {84, 104}}, 13, 9, 62);
    land.raise({{34, 44}, {52, 66}, {84, 90}}, 4, 8, 61);
    land.raise({{40, 24}, {80, 28}, {102, 50}, {106, 84}}, 3.5, 8, 61);
    return {.plan = {.file = "scree02",
                     .title = "Undermined",
                     .description = "Under the mountain, the heat belongs to whoever takes it.",
                     .planet = "Lava",
                     .relief = std::move(land),
                     .seaLevel = 20,
                     .starts = {{30, 30}, {98, 96}},
                     .deposits = {{20, 24}, {42, 20}, {36, 42}, {88, 104}, {108, 90}, {102, 108}},
                     .vents = {{106, 82}, {82, 110}},
                     .tracks = {{{30, 30}, {52, 66}, {98, 96}}},
                     .woods = 0.3,
                     .more = "lavaworld=1;waterdoesdamage=1;waterdamage=60;"},
            // Only the Gaffer can take a bell, and only one that is whole. The Reeve has to die, too, and may
            // stand beside a bell when he does: so there are two, too far apart for one blast.
            .goals =
                "KillEnemyCommander=1;CaptureUnitType=targeo;CommanderKilled=1;AllUnitsKilledOfType=targeo;"
                "nomovie=1;",
            .allowed =
                "eng sct wlk tnk art aac jam kam rez hov fac air ftr bmr trn mex mak sol sto lit aat rad pad",
            .units = {{0, 1, "scrcmd", 30, 30},
                      {0, 1, "scrair", 40, 26},
                      {0, 1, "scrftr", 45, 27},
                      {0, 1, "scrftr", 45, 30},
                      {0, 1, "scrtnk", 34, 38},
                      {0, 2, "targeo", 106, 82},
                      {0, 2, "targeo", 82, 110},
                      {0, 2, "tarcmd", 96, 98, "c", "reeve"},
                      {0, 2, "tarlit", 84, 92},
                      {0, 2, "tarftr", 92, 100, "p 1200 600, p 800 1100"},
                      {0, 2, "tarkam", 52, 66, "w 600, d"},  // holds the causeway, then gives up on it
                      {1, 2, "taraat", 98, 88},
                      {1, 2, "tartnk", 90, 94, "g reeve"},
                      {1, 2, "tarbmr", 98, 102, "w 300, a scrair"},
                      {2, 2, "tarhvy", 90, 100},
                      {2, 2, "tarart", 94, 92, "o 2 0, v 2"}},
            .briefing = R"(Gaffer,

the mountain is hollow, and the hollow is
on fire. TARN boils water with it.

Two &YSteam bells& stand on the far shore.
We want one &Gwhole:& walk up to it yourself
and take it. Anybody can break a bell, and
our own people will: whoever comes near one
has to &YHOLD FIRE,& and so have you.

Their &RReeve& is down there, too, and will
hide. It costs a lot of power to hide. If
the bells are ours, the hiding is over. He
ends with a bang: what stands beside him
ends as well, bells and Gaffers included.

There are two ways across. Both are narrow,
and one is watched by something that
fizzes. Fly, if you can afford to.

The floor is lava.
)",
            .pitch = 131};
}

}  // namespace

std::vector<Mission> missions() { return {drySeason(), upperLock(), looseGround(), undermined()}; }

}  // namespace vh::demo
