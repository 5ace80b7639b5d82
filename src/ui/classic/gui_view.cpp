/*
 * Sets up a classic screen and keeps the state that drawing and input share. The constructor
 * settles the palette, loads the fonts, derives a State from each gadget and then finds the
 * screen's origin. States sit in a map under the raised name, so gadgets of the same name share
 * one, while texts and the gray flag stay in the gadgets. Hit tests and drawing take their
 * rectangles from rectOf, which adds the origin that place computed.
 */
#include "ui/classic/gui_view.h"

#include "base/ascii.h"
#include "base/strings.h"
#include "data/archives/optional_file.h"

namespace vh {
namespace {

using vhgui::Gadget;
using vhgui::Kind;

constexpr int centred = -1;

// Falls back to a ramp of greys when the palette does not load, so entry 7 becomes 7, 7, 7 and the
// art still has colours.
gaf::Palette startPalette(const hpi::Vfs& vfs, GuiPalette which) {
    if (auto palette =
            loadPalette(vfs, which == GuiPalette::Interface ? "palettes/guipal.pal" : "palettes/palette.pal"))
        return *palette;
    gaf::Palette greys;
    for (std::uint8_t level = 0; gaf::Color & colour : greys.colors)
        colour = {level, level, level, 255}, ++level;
    return greys;
}

bool canBeHit(Kind kind) {
    return kind == Kind::Button || kind == Kind::List || kind == Kind::TextField || kind == Kind::Label ||
           kind == Kind::Surface;
}

}  // namespace

// The art is built from the parameters, since the members gpu and vfs are declared after it and
// are not bound yet.
VhGuiView::VhGuiView(Gpu& device, const hpi::Vfs& data, vhgui::Screen gadgets, GuiPalette palette)
    : screen(std::move(gadgets)), art(device, data, startPalette(data, palette)), gpu(device), vfs(data) {
    if (!loadScreenFont()) primaryFont.loadGaf(gpu, vfs, "hattfont12", art.palette());
    secondaryFont.loadGaf(gpu, vfs, "hattfont11", art.palette());
    for (const Gadget& gadget : screen.gadgets) {
        State& state = st(gadget.name);
        state.visible = !sameName(gadget.name, "DEBUGSTRING");
        state.pressed = gadget.status != 0 && gadget.id == Kind::Button &&
                        !(gadget.attribs & vhgui::attrib::keepsStageLook);
        // A status beyond the stages is pulled back: 5 with three stages gives stage 2.
        state.stage = gadget.stages >= 1 ? std::clamp(gadget.status, 0, gadget.stages - 1) : 0;
    }
    place(guiWidth, guiHeight);
}

bool VhGuiView::loadScreenFont() {
    std::string name;
    for (const Gadget& gadget : screen.gadgets)
        if (gadget.id == Kind::Font && !gadget.filename.empty()) name = lowered(gadget.filename);
    if (name.empty()) return false;
    for (const char* folder : {"fonts/", "guis/"})
        if (primaryFont.loadFnt(gpu, vfs, folder + name + ".fnt")) return true;
    return false;
}

void VhGuiView::place(int width, int height) {
    const int spareX = width - header().width, spareY = height - header().height;
    originX = header().xpos == centred ? spareX / 2 : header().xpos;
    // The mark for centring is -1, so it is tested before the other negative values, which count
    // from the bottom: -100 in a height of 480 gives 380.
    originY = header().ypos == centred ? spareY / 2
              : header().ypos < 0      ? height + header().ypos
                                       : header().ypos;
    // An origin that would push the screen over the right or bottom edge is dropped, and both axes
    // are centred. The limit of 0 then keeps the top left corner of an oversized screen in view.
    if (originX <= spareX && originY <= spareY) return;
    originX = std::max(0, spareX / 2);
    originY = std::max(0, spareY / 2);
}

void VhGuiView::setBackdrop(const std::string& path) {
    const auto picture =
        hpi::readOptional(vfs, path, [&](const Bytes& file) { return gaf::loadPcx(file, path); });
    backdrop = picture ? Sprite(gpu, *picture) : Sprite();
    const auto colours = loadPalette(vfs, path);
    if (!picture || !colours) return;  // the screen works without its picture
    // The fonts are given the art's palette as they load, so they are loaded again after it
    // changes.
    art.setPalette(*colours);
    primaryFont.loadGaf(gpu, vfs, "hattfont12", art.palette());
    secondaryFont.loadGaf(gpu, vfs, "hattfont11", art.palette());
}

// Adds a default State for a name not seen before, so the setters need no check.
VhGuiView::State& VhGuiView::st(std::string_view name) { return states[raised(name)]; }

const VhGuiView::State* VhGuiView::stc(std::string_view name) const {
    const auto found = states.find(raised(name));
    return found == states.end() ? nullptr : &found->second;
}

const VhGuiView::State& VhGuiView::stateOf(std::string_view name) const {
    static const State untouched;
    const State* const state = stc(name);
    return state ? *state : untouched;
}

void VhGuiView::setText(std::string_view name, std::string text) {
    if (Gadget* gadget = screen.find(name)) gadget->text = std::move(text);
}

std::string VhGuiView::text(std::string_view name) const {
    const Gadget* const gadget = screen.find(name);
    return gadget ? gadget->text : std::string();
}

void VhGuiView::setGrayed(std::string_view name, bool grayed) {
    if (Gadget* gadget = screen.find(name)) gadget->grayedout = grayed;
}

void VhGuiView::setLabelOverride(std::string_view name, std::string text, int value, bool flag) {
    State& state = st(name);
    state.labelText = std::move(text);
    state.labelValue = value;
    state.labelFlag = flag;
}

void VhGuiView::setList(std::string_view name, std::vector<std::string> items) {
    State& state = st(name);
    state.items = std::move(items);
    // A selection past the new end moves to the first item; -1 stays, as std::ssize is signed.
    if (state.selection >= std::ssize(state.items)) state.selection = state.items.empty() ? -1 : 0;
    state.top = 0;
}

void VhGuiView::showItem(std::string_view name, int item) {
    State& state = st(name);
    state.selection = item;
    // Scrolls no further than needed: with five rows in view and item 7, top is held between 3 and
    // 7.
    if (const Gadget* list = screen.find(name); list && item >= 0)
        state.top = std::clamp(state.top, item + 1 - std::max(1, list->height / rowStep(*list)), item);
}

Rect VhGuiView::rectOf(const Gadget& gadget) const {
    if (gadget.number == 0) return Rect(originX, originY, gadget.width, gadget.height);
    return Rect(originX + gadget.xpos, originY + gadget.ypos, gadget.width, gadget.height);
}

std::optional<SDL_FPoint> VhGuiView::gadgetCentre(std::string_view name) const {
    const Gadget* const gadget = screen.find(name);
    if (!gadget) return std::nullopt;
    const Rect box = rectOf(*gadget);
    return SDL_FPoint{box.x + box.w / 2, box.y + box.h / 2};
}

const Gadget* VhGuiView::at(float windowX, float windowY, const GuiLayout& layout) const {
    // Walks backwards because draw paints forwards, so the gadget painted last is hit first.
    for (auto gadget = screen.gadgets.rbegin(); gadget != screen.gadgets.rend(); ++gadget)
        if (gadget->number != 0 && canBeHit(gadget->id) &&
            layout.toWindow(rectOf(*gadget)).touches(windowX, windowY) && visible(gadget->name))
            return &*gadget;
    return nullptr;
}

const VhFont& VhGuiView::fontOf(int fontNumber) const {
    return fontNumber == 1 && secondaryFont.isLoaded() ? secondaryFont : primaryFont;
}

int VhGuiView::rowStep(const Gadget& list) const {
    // At least 1, because callers divide by it.
    return std::max(1, list.itemheight != 0 ? list.itemheight : primaryFont.height() + 2);
}

}  // namespace vh
