#include "tests/client/game/player.h"

namespace vh::test {
namespace {

struct Selecting : testing::Test {
    Selecting() { p.wait(2); }

    Player p;
    const std::int32_t tank = p.add("tartnk", 400, 400), tank2 = p.add("tartnk", 480, 400),
                       scout = p.add("tarsct", 560, 400);
    const std::int32_t engineer = p.add("tareng", 400, 500), factory = p.add("tarfac", 560, 560);
    const std::int32_t enemy = p.add("scrsol", 760, 400, 1);
    const Ids& selection = p.control.selection;
};

TEST_F(Selecting, ByClicks) {
    const struct {
        std::int32_t unit;
        Held keys;
        Ids after;
    } steps[] = {{tank, {}, {tank}},
                 {scout, {.shift = true}, {tank, scout}},
                 {0, {.shift = true}, {tank, scout}},
                 {tank, {.shift = true}, {scout}},
                 {enemy, {}, {}},
                 {enemy, {}, {enemy}},
                 {factory, {}, {factory}},
                 {factory, {.ctrl = true}, {}}};
    for (const auto& [unit, keys, after] : steps) {
        p.held = keys;
        p.click(unit != 0 ? p.at(unit) : p.at(700, 640));
        EXPECT_EQ(selection, after) << "on " << unit;
    }
    p.held = {};
    p.click(p.at(tank2));
    p.click(p.at(tank2), 2);
    EXPECT_EQ(selection, (Ids{tank2, tank}));
}

TEST_F(Selecting, ABoxTakesFightersFirstAndMayEndOverTheColumn) {
    p.drag(p.at(360, 360), p.at(p.hud.ordersPanel.rect()));
    EXPECT_EQ(selection, (Ids{tank, tank2, scout}));
    p.drag(p.at(360, 460), p.at(700, 640));
    EXPECT_EQ(selection, (Ids{engineer, factory}));
}

TEST_F(Selecting, PortraitsKeepOrDropAType) {
    p.select({tank, scout, tank2});
    p.click(p.at(p.hud.portraits.icons(), "tartnk"));
    EXPECT_EQ(selection, (Ids{tank, tank2}));
    p.select({tank, scout, tank2});
    p.held.shift = true;
    p.click(p.at(p.hud.portraits.icons(), "tartnk"));
    EXPECT_EQ(selection, Ids{scout});
}

TEST_F(Selecting, IdleBuildersAreVisitedInTurn) {
    const std::int32_t second = p.add("tareng", 300, 600), busy = p.add("tareng", 300, 660);
    p.select({busy});
    p.rightClick(p.at(800, 560));
    p.wait();
    const WindowPoint button = p.at(p.hud.idleBuilders.icons(), "tareng");
    for (const std::int32_t expected : {engineer, second, engineer}) {
        p.click(button);
        EXPECT_EQ(selection, Ids{expected});
    }
    const Rect first = p.hud.idleBuilders.icons().front().rect;
    ASSERT_GT(p.hud.idleBuilders.icons().size(), 1U);
    p.click({first.x + 4, first.bottom() + 1});
    EXPECT_EQ(selection, Ids{engineer}) << "between two buttons";
    p.held.shift = true;
    p.click(button);
    EXPECT_EQ(selection, (Ids{engineer, second}));

    p.unit(second).carrierId = p.unit(engineer).carrierId = tank;
    p.unit(second).carrierPiece = p.unit(engineer).carrierPiece = 0;
    p.wait();
    const auto icons = p.hud.idleBuilders.icons();
    EXPECT_TRUE(std::ranges::none_of(icons, [](const auto& icon) { return icon.type->name == "tareng"; }));
    EXPECT_EQ(icons.front().rect.y, first.y) << "the others stay where they are";
}

TEST_F(Selecting, WhatIsInFrontWinsButNotAFactorysProduct) {
    const std::int32_t works = p.add("tarfac", 784, 544);  // No tree stands in its yard.
    p.select({works});
    p.click(p.icon("tartnk"));
    p.wait(120);
    ASSERT_NE(p.local.frame().unit(works)->buildTarget, 0);
    p.control.selection.clear();
    p.click(p.at(works));
    EXPECT_EQ(selection, Ids{works});

    const std::int32_t beside = p.add("tartnk", 560, 496);  // Partly under the factory's roof.
    p.wait(2);
    p.click(p.at(beside));
    EXPECT_EQ(selection, Ids{beside});
}

TEST_F(Selecting, SquadsLiveInTheWorld) {
    p.select({tank, scout, factory});
    p.key(SDLK_3, KMOD_LCTRL);
    p.select({tank2});
    p.key(SDLK_3, KMOD_LALT | KMOD_LSHIFT);
    p.select({});
    EXPECT_EQ(p.local.frame().unit(tank)->squad, -3);
    p.key(SDLK_3);
    EXPECT_EQ(selection, (Ids{tank, tank2, scout}));
    EXPECT_FALSE(p.view.camera.cameraFollow);
    p.key(SDLK_3);
    EXPECT_TRUE(p.view.camera.cameraFollow);

    p.select({scout});
    p.key(SDLK_3, KMOD_LCTRL);
    p.wait();
    p.key(SDLK_3);
    EXPECT_EQ(selection, Ids{scout});
}

TEST_F(Selecting, TheCameraFollowsUntilTheNextClickOrTurnOfTheWheel) {
    const WindowPoint ground = p.at(700, 300);
    const std::function<void()> deeds[] = {[&] { p.click(ground); }, [&] { p.rightClick(ground); },
                                           [&] { p.send(wheel(1)); }};
    for (const auto& deed : deeds) {
        p.select({tank});
        p.key(SDLK_t);
        ASSERT_TRUE(p.view.camera.cameraFollow);
        p.moveTo(ground);
        deed();
        EXPECT_FALSE(p.view.camera.cameraFollow);
    }
}

TEST_F(Selecting, WhateverCoversTheWorldDropsWhatIsDragged) {
    const std::function<void()> covers[] = {[&] { p.local.stage().panels.openMenu(); },
                                            [&] { client::coverWorld(p.view); },
                                            [&] { p.local.stage().hud.diplomacy.open(); }};
    for (const auto& cover : covers)
        for (const Uint8 button : {SDL_BUTTON_LEFT, SDL_BUTTON_RIGHT}) {
            p.select({tank});
            const WindowPoint from = p.at(700, 300);
            p.send(mouseDown(from.x, from.y, button, 1));
            ASSERT_TRUE(p.control.pressPending || p.control.rightPress);
            cover();
            EXPECT_FALSE(p.control.pressPending || p.control.rightPress);
            p.key(SDLK_ESCAPE);
        }
}

TEST_F(Selecting, ByKeys) {
    p.select({tank2});
    p.key(SDLK_z, KMOD_LCTRL);
    EXPECT_EQ(selection, (Ids{tank, tank2}));
    p.key(SDLK_w, KMOD_LCTRL);
    EXPECT_EQ(selection, (Ids{tank, tank2, scout}));
    p.key(SDLK_f, KMOD_LCTRL);
    EXPECT_EQ(selection, Ids{factory});
    p.key(SDLK_c, KMOD_LCTRL);
    EXPECT_EQ(selection, Ids{p.control.commanderId});
    p.key(SDLK_n);
    EXPECT_EQ(selection, Ids{tank});
}

TEST_F(Selecting, EscapeUndoesOneThingAtATime) {
    p.select({tank});
    p.key(SDLK_p);
    p.key(SDLK_ESCAPE);
    EXPECT_EQ(p.control.armedOrder, client::ArmedOrder::None);
    EXPECT_EQ(selection, Ids{tank});
    p.key(SDLK_ESCAPE);
    EXPECT_TRUE(selection.empty());
}

TEST_F(Selecting, SelfDestructionIsCancelledBeforeItIsStarted) {
    p.select({tank});
    p.key(SDLK_d, KMOD_LCTRL | KMOD_LSHIFT);
    EXPECT_EQ(p.view.messages.notice, "SELF-DESTRUCT IN 5...");
    p.select({tank, scout});
    p.key(SDLK_d, KMOD_LCTRL | KMOD_LSHIFT);
    p.wait();
    EXPECT_EQ(p.view.messages.notice, "SELF-DESTRUCT CANCELLED");
    EXPECT_LT(p.local.frame().unit(tank)->selfDestructSeconds, 0);
    EXPECT_LT(p.local.frame().unit(scout)->selfDestructSeconds, 0);
}

}  // namespace
}  // namespace vh::test
