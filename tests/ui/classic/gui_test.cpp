#include "tests/support/ui/demo_screen.h"
#include "ui/classic/composed_label.h"
#include "ui/classic/gui_view.h"

#include <gtest/gtest.h>

namespace vh {
namespace {

using namespace test;

vhgui::Screen screenOf(std::string_view text) {
    return vhgui::load(dataSet({{"guis/page.gui", text}}), "Some\\Page.GUI");
}

struct Page : DemoScreen {
    explicit Page(std::string_view text)
        : DemoScreen(640, 480), view(gpu, data, screenOf(text), GuiPalette::Interface) {}
    std::string send(const SDL_Event& event) { return view.handle(event, {}); }
    VhGuiView view;
};

TEST(GuiFile, GroupedAndFlatKeysReadAlike) {
    const vhgui::Screen screen = screenOf(
        "[GADGET3]{[COMMON]{id=257;name=NextOne;xpos=65535;}quickkey=q;maxchars=900;}[OTHER]{}[GADGET0]{"
        "quickkey=52685;}");
    ASSERT_EQ(screen.gadgets.size(), 2U);
    const vhgui::Gadget& button = screen.gadgets[1];
    EXPECT_EQ((std::array{button.number, button.xpos, button.quickkey, button.maxchars,
                          screen.gadgets[0].quickkey}),
              (std::array{3, -1, int{'Q'}, 128, 0}));
    EXPECT_EQ(screen.enterDefault(), "NextOne");
    EXPECT_THROW(screenOf("[GADGET1]{}"), std::runtime_error);
}

TEST(GuiView, ButtonsActOnReleaseOverThemselves) {
    Page page(
        "[GADGET0]{xpos=-1;ypos=-100;width=440;height=100;}"
        "[GADGET1]{id=1;name=A;width=96;height=20;attribs=18;assoc=3;status=1;}"
        "[GADGET2]{id=1;name=B;ypos=30;width=96;height=20;attribs=18;assoc=3;}"
        "[GADGET3]{id=1;name=Gray;ypos=60;grayedout=1;quickkey=X;}[GADGET4]{id=1;name=Two;stages=1;ypos=90;"
        "quickkey=X;}");
    page.send(mouseDown(110, 420));
    EXPECT_EQ(page.send(mouseUp(110, 385)), "");
    EXPECT_FALSE(page.view.stc("b")->held);
    page.send(mouseDown(110, 420));
    EXPECT_EQ(page.send(mouseUp(196, 430)), "B");
    EXPECT_TRUE(page.view.pressed("B") && !page.view.pressed("A"));
    EXPECT_EQ(page.send(keyDown(SDLK_x)), "") << "a grayed button keeps its key to itself";
    for (const int stage : {1, 0}) EXPECT_EQ((page.view.activate("two"), page.view.stage("Two")), stage);
}

TEST(GuiView, APlainButtonTakesTheNearestArtAndShowsItsState) {
    Page page("[GADGET0]{}[GADGET1]{id=1;name=Go;width=104;height=20;}");
    std::set<Bytes> looks;
    for (const bool grayed : {false, true})
        for (const bool pressed : {false, true}) {
            page.view.setGrayed("Go", grayed);
            page.view.setPressed("Go", pressed);
            page.view.draw({});
            looks.insert(page.pixels());
        }
    EXPECT_EQ(looks.size(), 4U);
    EXPECT_EQ(page.countOther(opaqueBlack, {0, 10, 200, 1}), 96);
}

TEST(GuiView, AHugeScreenIsTiledOnlyWhereItShows) {
    Page page("[GADGET0]{width=32767;height=32767;panel=missing;}");
    page.view.draw({});
    EXPECT_EQ(page.count(opaqueBlack), 0);
}

TEST(GuiView, LabelsAreComposedFromTheLettersOfTheMoveOrders) {
    Page page("[GADGET0]{}");
    const gaf::Sequence* const letters = page.view.art.rawSequence(commonArt, letterSourceOf("tarONOFF"));
    ASSERT_TRUE(letters);
    gaf::Frame face{.width = 100, .height = 20, .pixels = Bytes(8000)};
    EXPECT_FALSE(stampLabel(face, "BOX", 84, *letters));
    EXPECT_TRUE(stampLabel(face, "AUTO REPAIR", 40, *letters));
    Sprite(page.gpu, face).draw(page.gpu, {}, 0, 0);
    EXPECT_GT(page.countOther(opaqueBlack, {0, 0, 40, 20}), 50);
    EXPECT_EQ(page.countOther(opaqueBlack, {40, 0, 60, 20}), 0);
}

TEST(VhFont, AMissingFontStillWrites) {
    Surface surface(100, 20);
    const VhFont font;
    font.draw(surface.gpu, {}, 4, 0, "SKIRMISH", {200, 100, 0, 255});
    const auto end = static_cast<float>(4 + font.width("SKIRMISH"));
    EXPECT_GT(surface.countOther(opaqueBlack, {4, 0, end - 4, 20}), 60);
    EXPECT_EQ(surface.countOther(opaqueBlack, {end, 0, 100 - end, 20}), 0);
}

TEST(VhFont, RowsOfBitsAreNotPaddedAndAHugeHeightIsRefused) {
    Surface surface(8, 4);
    Bytes file(514);
    setU16(file, 0, 2);
    setU16(file, 4 + 2 * 'A', 514);
    file.insert(file.end(), {3, 0b001'100'00});
    VhFont font;
    ASSERT_TRUE(font.loadFnt(surface.gpu, file));
    font.draw(surface.gpu, {}, 0, 0, "AA");
    EXPECT_EQ(surface.count(pureWhite), 4);
    EXPECT_EQ(surface.pixel(4, 1), pureWhite);
    setU16(file, 0, 65535);
    EXPECT_FALSE(font.loadFnt(surface.gpu, file));
    EXPECT_EQ(font.height(), 2);
}

}  // namespace
}  // namespace vh
