/*
 * Stages a battle on one stretch of map and saves it as a picture. The tables say what is there;
 * drawBattle builds each unit's model, adapts it in pose and hands it to a Field, then adds the
 * bursts as sprites. Nothing is painted until field.draw(), which sorts everything by depth, so
 * the order within the tables counts only between entries of equal depth.
 */
#include "demo/content/effects.h"
#include "demo/content/maps.h"
#include "demo/models/remains.h"
#include "demo/sheets/field.h"
#include "demo/sheets/units.h"

#include <algorithm>

namespace vh::demo {
namespace {

// The part of Alder Brook round its northern ford. Places below are map units from its corner.
constexpr Frame frame{640, 380, 1020, 520};
// Actor place (348, 104) becomes map place (988, 484). The 1.0 makes each sum a double, since
// braces refuse to narrow a variable int.
constexpr Spot onMap(int x, int z) { return {x + 1.0 * frame.left, z + 1.0 * frame.top}; }

enum class Does { Stand, Fire, Fly, Lie };

struct Actor {
    std::string_view unit;
    int x, z, heading;  // degrees; 0 looks south, 90 east
    Does does = Does::Stand;
    int aim = 0;  // of the turret, from the unit's own heading
};
constexpr Actor actors[] = {
    // TARN: the base behind the wood, guns along the road, planes over the river.
    {"tarfac", 348, 104, 0},
    {"tarmex", 69, 182, 0},
    {"tarwnd", 198, 64, 0},
    {"tarwnd", 238, 88, 0},
    {"tarsol", 66, 392, 0},
    {"tarrad", 452, 66, 0},
    {"tareng", 222, 262, 70},
    {"tarcmd", 452, 262, 105},
    {"tarlit", 560, 262, 0, Does::Fire, 82},
    {"tarart", 432, 170, 100, Does::Fire, 8},
    {"tarart", 474, 124, 95},
    {"tartnk", 596, 160, 100, Does::Fire, 12},
    {"tartnk", 548, 206, 95, Does::Fire, 5},
    {"tartnk", 630, 208, 115, Does::Fire, -10},
    {"tartnk", 520, 150, 90, Does::Stand, 20},
    {"taraac", 505, 236, 85, Does::Stand, 30},
    {"tarwlk", 600, 232, 100},
    {"tarwlk", 655, 172, 120, Does::Fire},
    {"tarwlk", 572, 122, 105},
    {"tarsct", 690, 140, 130},
    {"tartnk", 664, 236, 140, Does::Lie},
    {"tarftr", 800, 190, 110, Does::Fly},
    {"tarftr", 756, 150, 110, Does::Fly},
    {"tarbmr", 470, 400, 75, Does::Fly},
    // SCREE: through the ford, with hovercraft on the water beside it.
    {"scrtnk", 728, 248, 285, Does::Fire, 10},
    {"scrtnk", 774, 286, 280, Does::Fire, -8},
    {"scrtnk", 896, 318, 290, Does::Stand, -12},
    {"scrtnk", 824, 318, 300, Does::Stand, 14},
    {"scrsct", 700, 284, 275},
    {"scrwlk", 742, 290, 290, Does::Fire},
    {"scrwlk", 832, 276, 285},
    {"scrtnk", 808, 262, 250, Does::Lie},
    {"scrhov", 560, 372, 320, Does::Fire, -6},
    {"scrhov", 640, 440, 315},
    {"scraac", 864, 362, 315, Does::Stand, -30},
    {"scrart", 900, 416, 300, Does::Fire},
    {"scrart", 960, 318, 290},
    {"scrcmd", 850, 462, 330},
    {"screng", 930, 470, 325},
    {"scrlit", 985, 424, 0, Does::Stand, -70},
    {"scrftr", 930, 160, 280, Does::Fly},
};

struct Burst {
    std::string_view sequence;
    int x, z;
    std::size_t frame;
};
constexpr Burst bursts[] = {{"explode3", 676, 226, 4}, {"explode2", 616, 186, 3},
                            {"explode4", 800, 250, 6}, {"explode2", 756, 262, 4},
                            {"h2oboom2", 706, 312, 7}, {"h2oboom2", 596, 408, 8},
                            {"bigsmoke", 660, 206, 7}, {"bigsmoke", 668, 190, 10},
                            {"bigsmoke", 814, 236, 9}, {"flame medium", 810, 254, 3}};

// Takes the first sequence of that name in any file. The frame counts from 0, and at() throws when
// the sequence is too short.
const GafFrame& frameOf(const Burst& burst) {
    for (const EffectFile& file : effectFiles())
        for (const GafSequence& sequence : file.sequences)
            if (sequence.name == burst.sequence) return sequence.frames.at(burst.frame);
    throw std::logic_error("no effect " + std::string(burst.sequence));
}

// Turns a whole subtree about the origin of its top piece. Turning the points alone would leave
// the children where they were, so each child's offset is turned as well, as the only point of a
// makeshift piece. The offset of the top piece stays.
void turnAll(Piece& piece, double angle) {
    turnShape(piece, 0, angle, 0);
    for (Piece& child : piece.children) {
        Piece at;
        at.points = {child.offset};
        turnShape(at, 0, angle, 0);
        child.offset = at.points[0];
        turnAll(child, angle);
    }
}

// Changes the model in place, from the root down. Whatever hangs on a turret turns with it, and
// the aim comes on top of the heading that Look carries for the whole model.
void pose(Piece& piece, const Actor& actor) {
    if (piece.name.starts_with("turret")) turnAll(piece, -actor.aim);
    // Drawings leave out what is called a flare.
    if (piece.name.starts_with("flare") && actor.does == Does::Fire) piece.name = "shot";
    for (Piece& child : piece.children) pose(child, actor);
}

}  // namespace

void drawBattle(const std::filesystem::path& file) {
    std::vector<Plan> plans = maps();
    const MapFile map = buildMap(*std::ranges::find(plans, "alderbrook", &Plan::file));
    // Field keeps a reference to the map, so the map has to outlive it.
    Field field(map, frame);
    for (const Actor& actor : actors) {
        const auto [unit, side] = unitNamed(actor.unit);
        const Machine machine = makeUnit(unit, side);
        Piece model = actor.does == Does::Lie ? makeWreck(machine) : machine.model;
        // Comes before stand or fly, because they store a copy of the model as it is at that
        // moment.
        pose(model, actor);
        const Look look{.heading = static_cast<double>(actor.heading),
                        .seat = static_cast<int>(side),
                        .lit = unit.speed == 0};
        const Spot at = onMap(actor.x, actor.z);
        actor.does == Does::Fly ? field.fly(at, model, look) : field.stand(at, model, look);
    }
    // The 12 sorts a burst as if it were farther south: the one at z 226 counts as 238 and so
    // covers the wreck at 236. The lambda runs only in field.draw(), after this loop, and its
    // reference still holds then because it names an element of a static array.
    for (const Burst& burst : bursts)
        field.stand(onMap(burst.x, burst.z), 12,
                    [&](Board& board, int x, int y) { board.draw(frameOf(burst), x, y); });
    field.draw().save(file);
}

}  // namespace vh::demo
