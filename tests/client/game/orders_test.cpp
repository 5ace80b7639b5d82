/*
 * Plays orders given in the world with mouse and keys, and follows each from the cursor shown
 * before the click to the order that the simulated unit holds. Input puts commands into the
 * outbox, and deliver brings them to the world, so units are read after it and the outbox before
 * it. Build orders, wrecks, boxes, queues and a watcher's view each have their own scene, while
 * plain clicks share a table.
 */
#include "client/hud/unit_words.h"
#include "sim/units/units.h"
#include "tests/client/game/player.h"

namespace vh::test {
namespace {

using client::ArmedOrder;
using sim::Order;

// One row of the table: a selected unit, a way to click and a target, with the cursor and the
// order that must follow. The state comes last and has a default, so that most rows can leave it
// out.
struct ClickCase {
    const char* name;
    const char* selected;
    SDL_Keycode key;     // That arms the order; with 0 it is a right click.
    const char* target;  // Null for the ground.
    int owner;
    CursorId cursor;
    // A plain function pointer, so a test must not capture anything. It gets 0 as the target when
    // the click goes to the ground.
    bool (*holds)(const sim::Unit& unit, const Order& order, std::int32_t target);
    enum { Whole, Damaged, Unfinished } state = Whole;
};

// Wraps a condition on u, o and id in a lambda that captures nothing and so converts to the
// pointer in ClickCase. The parameters may go unused because a row looks at few of them. A comma
// outside parentheses would split the condition into two macro arguments.
#define HOLDS(test)                                                          \
    []([[maybe_unused]] const sim::Unit& u, [[maybe_unused]] const Order& o, \
       [[maybe_unused]] std::int32_t id) -> bool { return test; }
// clang-format off
const ClickCase clickCases[] = {
    {"move", "tartnk", 0, nullptr, 0, CursorId::Normal, HOLDS(o.base && !o.fight && std::abs(o.moveGoalX.floorInt() - 640) < 3)},
    {"attack", "tartnk", 0, "scrsol", 1, CursorId::Attack, HOLDS(o.targetId == id && !o.guard && !o.autoAttack)},
    {"bomb", "tarbmr", 0, "scrsol", 1, CursorId::AirStrike, HOLDS(o.targetId == id)},
    {"guard", "tartnk", 0, "tareng", 0, CursorId::Select, HOLDS(o.guard && o.targetId == id)},
    {"repair", "tareng", 0, "tartnk", 0, CursorId::Repair, HOLDS(o.repairTarget == id), ClickCase::Damaged},
    {"assist", "tareng", 0, "tarsol", 0, CursorId::Repair, HOLDS(o.helpTarget == id), ClickCase::Unfinished},
    {"reclaim an enemy", "tareng", 0, "scrsol", 1, CursorId::Reclaim, HOLDS(o.workTarget == id && !o.capture)},
    {"load", "tartrn", 0, "tartnk", 0, CursorId::Load, HOLDS(o.load && o.targetId == id)},
    {"land", "tarftr", 0, "tarpad", 0, CursorId::Unload, HOLDS(o.carrierId == id)},
    {"rally", "tarfac", SDLK_m, nullptr, 0, CursorId::Move, HOLDS(u.standing.rallyOrders.size() == 1)},
    {"fight", "tartnk", SDLK_f, nullptr, 0, CursorId::Move, HOLDS(o.fight)},
    {"patrol", "tartnk", SDLK_p, nullptr, 0, CursorId::Patrol, HOLDS(o.patrol)},
    {"suppress", "tartnk", SDLK_a, nullptr, 0, CursorId::Attack, HOLDS(o.suppress)},
    {"capture", "tarcmd", SDLK_c, "scrsol", 1, CursorId::Capture, HOLDS(o.capture && o.workTarget == id)},
    {"d-gun", "tarcmd", SDLK_d, "scrsol", 1, CursorId::Attack, HOLDS(o.dgun && o.targetId == id)},
    {"reclaim one's own", "tareng", SDLK_e, "tarsol", 0, CursorId::Reclaim, HOLDS(o.workTarget == id)},
    {"flak cannot shoot at the ground", "taraac", SDLK_a, "scrsol", 1, CursorId::TooFar, HOLDS(o.targetId != id)},
};
// clang-format on

TEST(Click, GivesTheOrderThatItsCursorPromises) {
    // Each row gets a fresh match, so that no order or armed state carries over from the row
    // before.
    for (const ClickCase& c : clickCases) {
        SCOPED_TRACE(c.name);
        Player p;
        const std::int32_t unit = p.add(c.selected, 400, 480);
        const std::int32_t target =
            c.target ? p.add(c.target, 640, 480, c.owner, c.state != ClickCase::Unfinished) : 0;
        if (c.state == ClickCase::Damaged) p.unit(target).health = sim::Fixed::fromInt(100);
        p.select({unit});
        const WindowPoint where = c.target ? p.at(target) : p.at(640, 480);
        if (c.key != 0) p.key(c.key);
        // The cursor must be read before the click, because a click that is accepted disarms the
        // order and changes what the cursor shows.
        EXPECT_EQ(p.cursorAt(where), c.cursor);
        c.key != 0 ? p.click(where) : p.rightClick(where);
        p.deliver();
        EXPECT_TRUE(c.holds(p.unit(unit), p.order(unit), target));
        // A refused click leaves its order armed so that the player can aim again. The row with
        // the TooFar cursor is the one where that happens.
        EXPECT_EQ(p.control.armedOrder != ArmedOrder::None, c.cursor == CursorId::TooFar);
    }
}

TEST(Click, PromisesNoAttackThatWaterPrevents) {
    // The answer depends on the pair and not on one side: tarsub may attack scrsub but not scrhov,
    // and tarbmr the other way round.
    const struct {
        const char *attacker, *target;
        bool attacks;
    } cases[] = {{"tarshp", "scrshp", true}, {"tarshp", "scrsub", false}, {"tarbmr", "scrsub", false},
                 {"tarsub", "scrsub", true}, {"tarsub", "scrhov", false}, {"tarhov", "scrhov", true},
                 {"tarbmr", "scrhov", true}};
    for (const auto& [attacker, target, attacks] : cases) {
        SCOPED_TRACE(std::string(attacker) + " at " + target);
        Player p(openMatch(), {}, {1280, 720}, "alderbrook");
        p.local.lookAt({1000, 1000});
        const std::int32_t unit = p.add(attacker, 900, 1000), enemy = p.add(target, 1080, 1000, 1);
        p.select({unit});
        const CursorId cursor = p.cursorAt(p.at(enemy));
        // Either cursor promises an attack, since aircraft show their own.
        EXPECT_EQ(cursor == CursorId::Attack || cursor == CursorId::AirStrike, attacks);
        p.rightClick(p.at(enemy));
        p.deliver();
        // Where no attack is possible, the right click may still give another order, but it must
        // have no target.
        EXPECT_EQ(p.order(unit).targetId, attacks ? enemy : 0);
    }
}

TEST(Click, ReclaimsOrRaisesAWreck) {
    Player p;
    const std::int32_t engineer = p.add("tareng", 400, 440), raiser = p.add("tarrez", 400, 520);
    const std::int32_t victim = p.add("scrtnk", 600, 480, 1);
    // One point of health lets the first hit kill, so that the 240 ticks below are enough to leave
    // a wreck.
    p.unit(victim).health = sim::Fixed::fromInt(1);
    const std::int32_t gun = p.add("tarlit", 720, 480);
    p.unit(gun).standing.fireOrder = 2;
    p.wait(240);
    // A destroyed unit stays in the frame under its id while its wreck lies there. The rest of the
    // test depends on that.
    ASSERT_TRUE(p.local.frame().unit(victim) && p.local.frame().unit(victim)->corpseShown);

    const auto card = p.hud.hoverCard.cardOf(p.view.moment(), {.unit = victim});
    EXPECT_TRUE(card && card->sprite) << "a wreck has only a model, of which its card shows a picture";

    p.select({engineer});
    EXPECT_EQ(p.cursorAt(p.at(600, 480)), CursorId::Reclaim);
    // A single unit that can raise the wreck changes the cursor for the whole selection. The one
    // click then gives each unit the work it can do.
    p.select({engineer, raiser});
    EXPECT_EQ(p.cursorAt(p.at(600, 480)), CursorId::Revive);
    p.rightClick(p.at(600, 480));
    p.deliver();
    // A wreck is named by the negative of its unit's id, which keeps it apart from a living
    // target.
    EXPECT_EQ(p.order(engineer).reclaimTarget, -victim);
    EXPECT_TRUE(p.order(raiser).resurrect);
    p.wait(5);
    const client::Frame& frame = p.local.frame();
    EXPECT_EQ(client::activityOf(frame, *frame.unit(engineer)).text, "RECLAIMING");
    EXPECT_EQ(client::activityOf(frame, *frame.unit(raiser)).text, "RESURRECTING");
}

TEST(Click, WithShiftQueuesKeepsTheOrderArmedAndTakesBack) {
    Player p;
    const std::int32_t tank = p.add("tartnk", 400, 480);
    // Counts the orders that carry the base flag. It fetches the unit again on every call, so it
    // sees the queue as it is after each delivery.
    const auto commanded = [&] { return std::ranges::count_if(p.unit(tank).orders, &Order::base); };
    p.select({tank});
    p.key(SDLK_m);
    p.held.shift = true;
    p.click(p.at(600, 400));
    // The minimap must take an armed order as the world does. Its pixels are coarse, hence the
    // tolerance of 8 below.
    p.click(p.onMinimap(600, 600));
    p.deliver();
    ASSERT_EQ(commanded(), 2);
    EXPECT_NEAR(p.unit(tank).orders.back().moveGoalZ.toFloat(), 600, 8);
    // A click on the place of a queued order takes that order back, which leaves one of two.
    p.click(p.at(600, 400));
    p.deliver();
    EXPECT_EQ(commanded(), 1);

    EXPECT_EQ(p.control.armedOrder, ArmedOrder::Move);
    p.held.shift = false;
    // Shift is what kept the order armed. Disarming hangs on the key event, so it is sent as well
    // as changing the held state.
    p.send(keyUp(SDLK_LSHIFT));
    EXPECT_EQ(p.control.armedOrder, ArmedOrder::None);
}

TEST(Box, AttacksNearestFirstAndLetsBuildersClear) {
    Player p;
    const std::int32_t tank = p.add("tartnk", 300, 480), engineer = p.add("tareng", 300, 540);
    // The far enemy is added first, so an attack in order of ids would get the sequence wrong.
    const std::int32_t far = p.add("scrsol", 720, 480, 1), near = p.add("scrsol", 600, 480, 1);
    // One of the player's own units inside the box, which must not become a target.
    p.add("tarsol", 660, 580);
    for (const bool inFront : {false, true}) {
        p.select({tank, engineer});
        p.key(SDLK_s);
        // Both ways of giving the orders must end with the near enemy first. Putting them in front
        // one after the other as they come would turn the sequence round.
        p.held.ctrl = inFront;
        p.drag(p.at(540, 400), p.at(780, 640), SDL_BUTTON_RIGHT);
        p.deliver();
        Ids targets;
        for (const Order& order : p.unit(tank).orders) targets.push_back(order.targetId);
        EXPECT_EQ(targets, (Ids{near, far}));
        EXPECT_EQ(p.view.messages.notice, "CLEAR AREA");
    }
}

TEST(Build, PlacesOneOrALineAndAllOfItGetsBuilt) {
    sim::MatchConfig rich = openMatch();
    // Enough for everything below, so that a lack of resources cannot stop the building.
    rich.startMetal = rich.startEnergy = 10000;
    Player p(rich);
    const std::int32_t builder = p.add("tarcmd", 400, 440);
    p.select({builder});
    p.click(p.icon("tarwnd"));
    p.click(p.at(8, 300));  // Nothing stands on the border of the map.
    // A refused site keeps the building armed for another try, and an accepted one disarms it.
    EXPECT_NE(p.control.armedBuild, nullptr);
    p.click(p.at(480, 384));
    EXPECT_EQ(p.control.armedBuild, nullptr);

    p.click(p.icon("tarwal"));
    p.held.shift = true;
    p.drag(p.at(352, 512), p.at(480, 512));
    p.drag(p.at(416, 448), p.at(416, 576));  // Across the first, before that has reached the World.
    // Counted before deliver, while the commands still wait in the outbox. The number includes the
    // tarwnd placed above, which is why the count of finished buildings includes that type too.
    const auto ordered =
        std::ranges::count(p.view.outbox.pendingCommands, net::Cmd::Build, &net::Command::type);
    EXPECT_GE(ordered, 9);
    p.deliver();
    // Runs the world alone, without drawing, until the builder has no orders left. The limit keeps
    // a builder that gets stuck from holding up the test for good.
    for (int tick = 0; tick < 6000 && !p.unit(builder).orders.empty(); ++tick) p.local.world().tick();
    const auto built = std::ranges::count_if(p.local.world().roster.units, [](const sim::Unit& unit) {
        return (unit.type->name == "tarwal" || unit.type->name == "tarwnd") && !unit.underConstruction;
    });
    EXPECT_GE(built, ordered - 1);  // The lines share one site.
}

TEST(Build, AnExtractorSnapsToItsSpotAndReplacesALesserOneWithAnyKeys) {
    for (const Held keys : {Held{}, Held{.shift = true}, Held{.ctrl = true}}) {
        Player p;
        // spawn gets the address of this local copy. It is declared after p and so destroyed
        // before it, which is why each round ends by clearing the world.
        sim::UnitType lesser = *p.view.data.registry.find("tarmex");
        lesser.extractsMetal /= 2;
        const std::int32_t old = sim::units::spawn(p.local.world(), &lesser, 360, 200, 0.0f, 0, true);
        const std::int32_t builder = p.add("tareng", 460, 300);
        p.select({builder});
        // Gives the builder an order to begin with. It is also the one command expected in the
        // outbox after the click that misses.
        p.rightClick(p.at(600, 500));
        p.click(p.icon("tarmex"));
        // 140 units from the spot is too far to snap and must send nothing, while 100 units below
        // still snaps to x = 360.
        p.click(p.at(360 + 140, 200));
        EXPECT_EQ(p.view.outbox.pendingCommands.size(), 1u);
        p.held = keys;
        p.click(p.at(360 + 100, 200));
        p.deliver();

        const auto& orders = p.unit(builder).orders;
        const auto reclaim = std::ranges::find(orders, old, &Order::workTarget);
        // Makes sure that an order follows the reclaim before reclaim[1] is read. If the search
        // finds nothing, the left side is the size plus one and the check fails as well.
        ASSERT_LT(reclaim + 1 - orders.begin(), std::ssize(orders));
        EXPECT_EQ(reclaim[1].buildType, p.view.data.registry.find("tarmex"));
        EXPECT_EQ(reclaim[1].siteX.floorInt(), 360);
        EXPECT_EQ(p.view.messages.notice, "UPGRADING EXTRACTOR");
        p.local.world().resetForMatch();  // It must not outlive the type.
    }
}

TEST(Watcher, GivesNoOrderAndFollowsTheOwnerOfHisSelection) {
    Player p;
    const std::int32_t mine = p.add("tartnk", 400, 480), theirs = p.add("scrtnk", 700, 480, 1);
    p.wait(2);
    p.view.viewer.spectator = p.view.viewer.revealAll = true;
    p.click(p.at(mine));
    p.rightClick(p.at(500, 600));
    // None of these keys may give an order, arm one or open the diplomacy panel for a watcher.
    // Ctrl with 1 still works, as it stores a group and sends nothing.
    for (const SDL_Keycode key : {SDLK_s, SDLK_m, SDLK_v, SDLK_F2}) p.key(key);
    p.key(SDLK_d, KMOD_LCTRL | KMOD_LSHIFT);
    p.key(SDLK_1, KMOD_LCTRL);
    EXPECT_TRUE(p.view.outbox.pendingCommands.empty());
    EXPECT_EQ(p.control.armedOrder, ArmedOrder::None);
    EXPECT_FALSE(p.control.diplomacyOpen);

    p.held.shift = true;
    // Shift would normally add to the selection. A unit of another owner replaces it instead, so
    // that a selection belongs to one player.
    p.click(p.at(theirs));
    EXPECT_EQ(p.control.selection, Ids{theirs});
    p.key(SDLK_1);
    // The stored group brings back the first owner's unit, although the selection had passed to
    // the other side.
    EXPECT_EQ(p.control.selection, Ids{mine});
}

}  // namespace
}  // namespace vh::test
