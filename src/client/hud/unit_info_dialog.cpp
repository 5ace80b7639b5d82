#include "client/hud/unit_info_dialog.h"

#include "base/ascii.h"
#include "base/report.h"
#include "client/hud/paint.h"
#include "client/hud/unit_sheet.h"
#include "client/hud/unit_words.h"
#include "client/orders/unit_roles.h"
#include "client/overlays/range_stats.h"
#include "client/sound/game_sound.h"
#include "client/view/game_data.h"
#include "client/view/messages.h"
#include "ui/gfx/art.h"

#include <algorithm>

namespace vh::client {
namespace {

constexpr const char* screenName = "unitinfox";
constexpr SDL_Color panelRings[] = {
    {91, 91, 91, 255}, {155, 155, 155, 255}, {123, 123, 123, 255}, {75, 75, 75, 255}, {7, 15, 0, 255}};
constexpr SDL_Color paper{27, 23, 17, 255};

void report(const std::string& file, const std::exception& error) {
    logLine("unit info: %s: %s", file.c_str(), error.what());
}

vhgui::Gadget labelFor(const unitinfo::Text& text, int sheetWidth, std::size_t number) {
    constexpr int white = 15, leftAligned = 0x411;
    vhgui::Gadget label;
    label.number = static_cast<int>(number);
    label.id = vhgui::Kind::Label;
    label.name = "TEXT";
    label.xpos = text.x;
    label.ypos = text.y;
    label.width = sheetWidth - text.x - 5;
    label.height = 15;
    label.attribs = leftAligned;
    label.colorf = white;
    label.text = text.text;
    return label;
}

}  // namespace

void UnitInfoDialog::open(const Moment& m, const sim::UnitType& type, int elevation) {
    try {
        vhgui::Screen loaded = vhgui::load(links.data.vfs, screenName);
        loaded.gadgets.front().panel.clear();
        view = std::make_unique<VhGuiView>(links.gpu, links.data.vfs, std::move(loaded), GuiPalette::Game);
    } catch (const std::exception& error) {
        return report(screenName, error);
    }
    fillIn(m, type, elevation);
    loadPicture(type);
}

void UnitInfoDialog::close() {
    links.sound.playGuiSound("SMLBUTTON", "unitinfo", "DONE");
    view.reset();
    picture.reset();
}

void UnitInfoDialog::fillIn(const Moment& m, const sim::UnitType& type, int elevation) {
    constexpr std::size_t longestName = 31;
    std::vector<const sim::UnitType*> selected;
    for (const std::int32_t id : links.control.selection)
        if (const UnitR* const unit = ownLivingUnit(m, id);
            unit && std::ranges::count(selected, unit->type) == 0)
            selected.push_back(unit->type);
    const unitinfo::Sheet sheet =
        unitinfo::sheet(type, unitinfo::builderFor(type, selected, links.data.registry),
                        rangeRingStats(m.facts, type, elevation, true),
                        [&](const std::string& text) { return view->textWidth(text, 0); });

    std::vector<vhgui::Gadget>& gadgets = view->screen.gadgets;
    gadgets.front().width = sheet.width;
    gadgets.front().height = sheet.height;
    if (vhgui::Gadget* const done = view->screen.find("DONE")) done->ypos = sheet.doneY;
    for (const unitinfo::Text& text : sheet.texts)
        gadgets.push_back(labelFor(text, sheet.width, gadgets.size()));
    view->setText("NAME", nameOf(type).substr(0, longestName));
}

void UnitInfoDialog::loadPicture(const sim::UnitType& type) {
    const std::string path = "unitpics/" + type.name + ".pcx";
    if (!links.data.vfs.has(path)) return;
    gaf::Image image;
    int texels = 1;  // For one pixel of the picture.
    try {
        image = gaf::loadPcx(links.data.vfs.read(path), path);
        picture = art::makeTexture(links.gpu, image.pixels, image.width, image.height, &texels);
    } catch (const std::exception& error) {
        return report(path, error);
    }
    // The picture keeps its size in the gadget's corner, and is cut where it is larger.
    view->surfacePainter = [this, texels, size = PixelSize{image.width, image.height}](
                               const vhgui::Gadget& gadget, const Rect& area) {
        if (!picture || gadget.width < 1 || gadget.height < 1) return;
        const int w = std::min(size.w, gadget.width), h = std::min(size.h, gadget.height);
        const float k = area.w / static_cast<float>(gadget.width);
        const SDL_Rect from{0, 0, w * texels, h * texels};
        const Rect to{area.x, area.y, static_cast<float>(w) * k, static_cast<float>(h) * k};
        SDL_RenderCopyF(links.gpu.renderer(), picture.get(), &from, &to);
    };
}

Rect UnitInfoDialog::rect(const Moment& m) const {
    if (!view) return {};
    const Layout& layout = m.layout;
    const vhgui::Gadget& root = view->screen.gadgets.front();
    const auto scaled = [&](int length) {
        return static_cast<int>(std::lround(static_cast<float>(length) * layout.s));
    };
    const int w = scaled(root.width), h = scaled(root.height);
    const int x = std::clamp(layout.viewX0 + (layout.view.w - w) / 2, 0, std::max(0, layout.window.w - w));
    const int y = std::max(0, (layout.window.h - h) / 2);
    return {static_cast<float>(x), static_cast<float>(y), static_cast<float>(w), static_cast<float>(h)};
}

GuiLayout UnitInfoDialog::guiLayout(const Moment& m) const {
    const Rect area = rect(m), origin = view->rectOf(view->screen.gadgets.front());
    return {m.layout.s, area.x - origin.x * m.layout.s, area.y - origin.y * m.layout.s};
}

void UnitInfoDialog::draw(const Moment& m) {
    Rect area = links.control.hudRects.unitSheet = rect(m);
    if (!view) return;
    const Clip clip(links.gpu, area);
    for (const SDL_Color ring : panelRings) {
        fill(links.gpu, area, ring);
        area = area.inset(std::max(1.0f, std::round(m.layout.s)));
    }
    fill(links.gpu, area, paper);
    view->draw(guiLayout(m));
}

bool UnitInfoDialog::input(const Moment& m, const SDL_Event& event) {
    if (event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_MOUSEBUTTONUP) {
        const SDL_MouseButtonEvent& button = event.button;
        const Uint32 bit = 1u << button.button % 32;
        const bool isOurs = event.type == SDL_MOUSEBUTTONUP
                                ? (pressedButtons & bit) != 0
                                : rect(m).holds(static_cast<float>(button.x), static_cast<float>(button.y));
        pressedButtons =
            isOurs && event.type == SDL_MOUSEBUTTONDOWN ? pressedButtons | bit : pressedButtons & ~bit;
        if (!isOurs || !view || button.button != SDL_BUTTON_LEFT) return isOurs;
    } else {
        if (event.type != SDL_KEYDOWN || !view || links.messages.chatOpen) return false;
        const SDL_Keycode key = event.key.keysym.sym;
        if (key != SDLK_ESCAPE && key != SDLK_RETURN && key != SDLK_KP_ENTER) return false;
    }
    if (sameName(view->handle(event, guiLayout(m)), "DONE")) close();
    return true;
}

}  // namespace vh::client
