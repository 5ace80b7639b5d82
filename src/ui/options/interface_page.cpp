#include "ui/options/pages.h"
#include "ui/text/cursor_set.h"

#include <cstdio>

namespace vh::options {
namespace {

std::string speedText(float value) {
    char text[32];
    std::snprintf(text, sizeof text, "%.2fX", value);
    return text;
}

float toTenths(float value) { return rounded(value * 10) / 10.0F; }

void addHudRows(Rows& rows, Settings& s) {
    const auto scale = [&](const char* label, float& field, float largest = 4) {
        rows.slider(label, field, 0.5F, largest, factorAsPercent);
    };
    Control& font = rows.add(Control::Kind::Toggle, "MODERN UI FONT");
    font.get = [&s] { return s.uiFont == 0; };
    font.set = [&s](float on) { s.uiFont = on > 0.5F ? 0 : Settings::classicFont; };
    scale("SCORE TABLE SCALE", s.scorecardScale, 2);
    scale("UI SCALE", s.uiScale, 2);
    rows.choice("HEALTH BARS", s.healthBars, {"Off", "Damaged", "Always"});
    rows.toggle("STATS PANEL", s.statsPanel);
    rows.toggle("HOVER CARD", s.hoverCard)
        .withHelp({"REST THE POINTER ON A UNIT, YOURS OR NOT, TO SEE ITS CARD BESIDE IT: AS MUCH AS YOU "
                   "KNOW OF IT. AN ENEMY'S METAL AND ENERGY STAY HIDDEN; A RADAR BLIP SHOWS NOTHING."});
    rows.choice("BUILD MENU", s.buildBarAlign, {"Left", "Center", "Right"});
    scale("BUILD MENU SCALE", s.buildBarScale);
    rows.choice("RESOURCE BAR", s.resourceBarAlign, {"Left", "Center", "Right"});
    scale("RESOURCE BAR SCALE", s.resourceBarScale);
    rows.choice("SIDE PANEL", s.hudSide, {"Left", "Right"})
        .withHelp({"WHICH SIDE OF THE SCREEN THE PANEL WITH THE MINIMAP, THE STATS AND THE ORDER BUTTONS "
                   "STANDS ON. LEFT IS VARNHOLT'S OWN LAYOUT."});
    scale("MINIMAP SCALE", s.minimapScale);
    scale("STATS SCALE", s.statsScale);
    scale("ORDERS SCALE", s.ordersScale);
    rows.choice("IDLE BUILDERS", s.idleBuilders, {"Off", "Top", "Middle", "Bottom"})
        .withHelp({"A PORTRAIT FOR EACH KIND OF BUILDER OR FACTORY OF YOURS WITH NOTHING TO DO, NEXT TO THE "
                   "SIDE PANEL. CLICK ONE TO SELECT THE NEXT AND GO TO IT; SHIFT+CLICK SELECTS THEM ALL."});
    scale("IDLE BUILDERS SCALE", s.idleBuildersScale);
    rows.choice("CHAT POSITION", s.chatAlign, {"Left", "Centered"});
    rows.slider("CHAT SCALE", s.chatScale, 0.5F, 3,
                [](float value) { return factorAsPercent(toTenths(value)); })
        .set = [&s](float value) { s.chatScale = toTenths(value); };
    rows.choice("UNIT CHAT TEXT", s.unitChatText, {"Off", "Medium", "Full"}, Settings::speechStep);
}

void addTacticalDots(Rows& rows, Settings& s) {
    const auto shown = [&s] { return s.tacticalDots && s.mouseZoom; };
    const auto whyOff = [&s]() -> Lines {
        if (s.mouseZoom) return {};
        return {
            "OFF WHILE MOUSE ZOOM IS OFF: DOTS SHOW ONLY WHEN THE MAP IS ZOOMED OUT, "
            "AND WITHOUT MOUSE ZOOM IT STAYS AT ITS OWN SIZE. YOUR CHOICE COMES BACK WITH MOUSE ZOOM."};
    };
    Control& dots = rows.toggle("TACTICAL DOTS", s.tacticalDots).onlyWhile(s.mouseZoom);
    dots.get = shown;
    dots.help = whyOff;
    Control& zoom = rows.slider("TACTICAL DOTS ZOOM", s.tacticalDotsZoom, 0, 100,
                                [&s](float value) { return s.mouseZoom ? percent(value) : "OFF"; });
    zoom.enabled = shown;
    zoom.help = whyOff;
}

std::string hardwareCursorNote(const Settings& s) {
    const HardwareCursorStatus& status = hardwareCursorStatus();
    if (!s.hardwareCursor || !status.attempted) return {};
    if (status.fellBack) return "UNAVAILABLE - SOFTWARE";
    return "OS CURSOR " + std::to_string(status.width) + "X" + std::to_string(status.height);
}

}  // namespace

void addInterfaceRows(Rows& rows, Settings& s) {
    rows.heading("INTERFACE");
    addHudRows(rows, s);

    rows.heading("CAMERA");
    rows.toggle("MOUSE ZOOM", s.mouseZoom)
        .withHelp(
            {"THE MOUSE WHEEL ZOOMS THE MAP IN AND OUT.",
             "OFF KEEPS THE ORIGINAL GAME'S VIEW, THE MAP AT ITS OWN SIZE (ZOOMED IN JUST ENOUGH TO FILL "
             "THE SCREEN ON A MAP TOO SMALL FOR IT)."});
    rows.slider("MOUSE ZOOM SPEED", s.mouseZoomSpeed, 0.25F, 4, speedText).onlyWhile(s.mouseZoom);
    rows.toggle("EDGE SCROLLING", s.edgeScroll);
    rows.slider("EDGE SCROLL SPEED", s.edgeScrollSpeed, 0.25F, 4, speedText);
    addTacticalDots(rows, s);
    rows.toggle("SCREEN SHAKE", s.screenShake);

    rows.heading("CURSOR");
    rows.toggle("HARDWARE CURSOR", s.hardwareCursor).note = [&s] { return hardwareCursorNote(s); };
    rows.slider("CURSOR SIZE", s.cursorScale, 1, 8, [](float value) { return plainNumber(value) + "X"; });
}

}  // namespace vh::options
