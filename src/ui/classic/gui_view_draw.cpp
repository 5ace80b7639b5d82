/*
 * Paints a screen from back to front: the background, then the visible gadgets in the order of the
 * list, so later ones cover earlier ones. Positions stay in the screen's own space until a drawing
 * call takes the layout. A button first gets its art, then a frame chosen from its State, then its
 * words, which come from the gadget or from an override composed into the art. Drawing also
 * changes the view: buttonArt may resize a button, and composed faces are kept for the next draw.
 */
#include "base/strings.h"
#include "ui/classic/composed_label.h"
#include "ui/classic/gui_view.h"
#include "ui/gfx/shapes.h"

namespace vh {
namespace {

using vhgui::Gadget;
using vhgui::Kind;
namespace attrib = vhgui::attrib;

constexpr SDL_Color selectedRow{60, 60, 160, 160};

// One sequence holds the plain button in seven sizes, four frames each.
constexpr PixelSize plainSizes[] = {{16, 16}, {321, 20}, {120, 20}, {96, 20}, {112, 20}, {80, 20}, {96, 31}};
constexpr int framesOfPlainSize = 4;

// Picks a frame by the button's layout of art. With stages, the frames are the stages, then the
// pressed look, then the gray one: three stages in five frames use 0 to 2, 3 and 4. Without
// stages, the look is added to the variant: from variant 12, a live button shows 12, or 13 while
// down, and a gray one 14.
int frameOf(const Gadget& button, const VhGuiView::State& state, int count, int variant) {
    const bool down = state.pressed || state.held;
    const int last = count - 1;
    if (button.grayedout && (button.attribs & attrib::lastFrameIsGray)) return last;
    if (button.stages > 0)
        return down && !(button.attribs & attrib::keepsStageLook) ? std::max(last - 1, 0) : state.stage;
    const int look = state.stage > 0 ? std::min(state.stage, count) : down;
    // Short sequences lack some looks, so the sum stops at the last frame.
    return std::min(last, variant + look + (button.grayedout ? 2 : 0));
}

std::string labelOf(const Gadget& button, int stage) {
    // The text of a button with stages holds several labels, so "Off|On" at stage 1 gives "On". A
    // stage without a label gives no words.
    if (button.stages <= 0) return button.text;
    const std::vector<std::string> labels = button.stageLabels();
    return stage >= 0 && stage < std::ssize(labels) ? labels[stage] : std::string();
}

}  // namespace

void VhGuiView::draw(const GuiLayout& layout) {
    drawBackground(layout);
    // Not const, because drawButton may change the size of a button.
    for (Gadget& gadget : screen.gadgets) {
        if (gadget.number == 0 || !visible(gadget.name)) continue;
        const Rect box = rectOf(gadget);
        switch (gadget.id) {
            case Kind::Button:
                drawButton(gadget, layout);
                break;
            case Kind::List:
                drawList(gadget, layout);
                break;
            case Kind::TextField:
                drawField(gadget, layout);
                break;
            case Kind::Label:
                drawText(gadget, gadget.text, box.x, box.y, Align::Left, layout);
                break;
            case Kind::Surface:
                if (surfacePainter) surfacePainter(gadget, layout.toWindow(box));
                break;
            case Kind::Picture:
                if (const Frames* picture = ownOrCommon(gadget.name))
                    picture->at(0).draw(gpu, layout, box.x, box.y);
                break;
            case Kind::Header:
            case Kind::Font:
                break;
        }
    }
}

void VhGuiView::drawText(const Gadget& gadget, std::string_view text, float x, float y, Align align,
                         const GuiLayout& layout) {
    const VhFont& font = fontOf(gadget.fontnumber);
    // A text wider than its gadget hangs over equally on both sides.
    if (align == Align::Centre) x += (gadget.width - font.width(text)) * 0.5F;
    const VhFont::Span ink = font.inkSpan(text);
    // Centres the ink and not the line: in a height of 20, ink from 3 to 11 is 8 high, so the text
    // moves down by 6 - 3 = 3 and its ink fills 6 to 14. Rounding down keeps the offset whole when
    // the ink bounds are whole.
    y += std::floor((gadget.height - (ink.bottom - ink.top)) * 0.5F) - ink.top;
    SDL_Color colour = pureWhite;
    // Colour 0 and numbers outside the palette leave the text white.
    if (gadget.colorf >= 1 && gadget.colorf <= 255) {
        const gaf::Color entry = art.palette().colors[gadget.colorf];
        colour = {entry.red, entry.green, entry.blue, 255};
    }
    if (!gadget.grayedout) return font.draw(gpu, layout, x, y, text, colour);
    // The plates of live and of disabled buttons may be equally dark, so the words have to tell.
    const auto dim = [](Uint8 channel) { return static_cast<Uint8>(channel * 2 / 5); };
    // Two fifths of each channel remain, so 255 becomes 102.
    font.drawTinted(gpu, layout, x, y, text, {dim(colour.r), dim(colour.g), dim(colour.b), 255});
}

PixelSize VhGuiView::sequenceSize(std::string_view file, std::string_view name, int index) {
    const Frames* const frames = art.sequence(file, name);
    return frames ? PixelSize{frames->at(index).width, frames->at(index).height} : PixelSize{};
}

// The screen's own art goes before the common art of the same name.
const Frames* VhGuiView::ownOrCommon(std::string_view name) {
    const Frames* const own = art.sequence(screen.name, name);
    return own ? own : art.sequence(commonArt, name);
}

void VhGuiView::drawBackground(const GuiLayout& layout) {
    const Rect box = rectOf(header());
    if (backdrop) return backdrop.draw(gpu, layout, box.x, box.y);
    if (header().panel.empty()) return;
    // A panel that is named but not found falls through to the tiles, while a header that names
    // none has already returned.
    if (const Frames* panel = ownOrCommon(header().panel))
        return panel->at(0).draw(gpu, layout, box.x, box.y);
    const Frames* const tiles = art.sequence(commonArt, "BackTile");
    // Without a positive scale, toGui could not divide by it. The negated test also turns away
    // NaN.
    if (!tiles || !tiles->at(0) || !(layout.scale > 0)) return;
    // A file may claim a screen of any size, so only what lies in the window is tiled.
    const Sprite& tile = tiles->at(0);
    const PixelSize window = gpu.outputSize();
    const SDL_FPoint first = layout.toGui(0, 0), last = layout.toGui(window.w, window.h);
    // Skips whole tiles that lie before the window, so the pattern stays tied to the origin:
    // origin 10, window edge 100 and step 64 give 10 + 64 = 74. An origin inside the window is
    // kept.
    const auto start = [](float origin, float shown, int step) {
        return origin + std::max(0.0F, std::floor((shown - origin) / step)) * step;
    };
    for (float y = start(box.y, first.y, tile.height); y < std::min(box.bottom(), last.y); y += tile.height)
        for (float x = start(box.x, first.x, tile.width); x < std::min(box.right(), last.x); x += tile.width)
            tile.draw(gpu, layout, x, y);
}

// Empty when no file has a sequence of the button's name.
std::string VhGuiView::fileWithArtOf(const Gadget& button) {
    for (const std::string& file : {button.name + "_gadget", screen.name, std::string(commonArt)})
        if (art.sequence(file, button.name)) return file;
    return {};
}

VhGuiView::ButtonArt VhGuiView::buttonArt(Gadget& button) {
    if (const std::string file = fileWithArtOf(button); !file.empty())
        return {art.sequence(file, button.name)};
    if (button.attribs & attrib::checkBox) return {art.sequence(commonArt, "CHECKBOX")};
    // Caps the number at 4, so a button with six stages takes "stagebuttn4". The text "Off|On" has
    // a sequence to itself.
    if (button.stages >= 1)
        return {art.sequence(
            commonArt,
            "stagebuttn" + std::to_string(button.text == "Off|On" ? 1 : std::min(button.stages, 4)))};
    const Frames* const plain = art.sequence(commonArt, "BUTTONS0");
    if (!plain) return {};
    // The button takes the size of the nearest art, so that its label and its hit box agree with what is
    // seen.
    const PixelSize* const size = std::ranges::min_element(plainSizes, {}, [&](PixelSize s) {
        return std::abs(s.w - button.width) + std::abs(s.h - button.height);
    });
    // For 100 by 20, the size 96 by 20 is nearest with a distance of 4. It has index 3, so its
    // frames begin at 12. Later calls find a distance of 0 and make the same choice.
    button.width = size->w;
    button.height = size->h;
    return {plain, static_cast<int>(size - plainSizes) * framesOfPlainSize};
}

const Sprite& VhGuiView::composedButton(const Gadget& button, int frame) {
    const State& state = stateOf(button.name);
    // The entry starts as an empty Sprite and stays so when composing fails. A failure is thus not
    // tried again at each draw, and drawButton takes the empty face as its cue to cover the art's
    // words instead.
    const auto [entry, isNew] = composed.try_emplace(raised(button.name) + '|' + state.labelText + '|' +
                                                     std::to_string(frame) + (state.labelFlag ? "|r" : ""));
    if (!isNew) return entry->second;
    const gaf::Sequence* const faces = art.rawSequence(fileWithArtOf(button), button.name);
    const gaf::Sequence* const letters = art.rawSequence(commonArt, letterSourceOf(button.name));
    if (!faces || !letters || faces->frames.size() < 3) return entry->second;
    // A copy, so that the lamp and the letters do not mark the loaded art.
    gaf::Frame face = faces->frames[std::clamp(frame, 0, static_cast<int>(faces->frames.size()) - 1)];
    if (state.labelFlag && frame == 0) turnLampRed(face, state.labelValue);
    if (stampLabel(face, state.labelText, state.labelValue, *letters)) entry->second = Sprite(gpu, face);
    return entry->second;
}

void VhGuiView::drawButton(Gadget& button, const GuiLayout& layout) {
    // Must come before rectOf, since it may change the button's size.
    const auto [frames, variant] = buttonArt(button);
    const State& state = stateOf(button.name);
    const Rect box = rectOf(button);
    // The words drawn by the font sink by one pixel with a pressed button.
    const float textY = box.y + (state.pressed || state.held ? 1 : 0);
    const int frame = frames ? frameOf(button, state, frames->count(), variant) : 0;
    if (frames) frames->at(frame).draw(gpu, layout, box.x, box.y);
    if (state.labelText.empty())
        return drawText(button, labelOf(button, state.stage), box.x, textY, Align::Centre, layout);
    if (frames) {
        if (const Sprite& face = composedButton(button, frame)) return face.draw(gpu, layout, box.x, box.y);
        const Sprite& cover = frames->sprites.back();  // hides the words of the art
        // Covers no more than the width set aside for the words, and reads nothing beyond the
        // cover's own edge.
        const int width = std::min(state.labelValue, cover.width);
        cover.drawPart(gpu, layout, {0, 0, width, cover.height}, Rect(box.x, box.y, width, cover.height));
    }
    drawText(button, state.labelText, box.x + 5, textY, Align::Left, layout);
}

void VhGuiView::drawList(const Gadget& list, const GuiLayout& layout) {
    const State& state = stateOf(list.name);
    // A copy of the list that is one row high lets rectOf and drawText work on a single row.
    Gadget row = list;
    row.height = rowStep(list);
    Rect box = rectOf(row);
    // Rows that fit only in part are left out: a height of 100 with rows of 14 shows 7, so from
    // top 3 the items 3 to 9 appear.
    const int end =
        std::min(static_cast<int>(state.items.size()), state.top + std::max(1, list.height / row.height));
    for (int item = std::max(0, state.top); item < end; ++item, box.y += box.h) {
        if (item == state.selection) fill(gpu, layout.toWindow(box), selectedRow);
        drawText(row, state.items[item], box.x + 2, box.y, Align::Left, layout);
    }
}

void VhGuiView::drawField(const Gadget& field, const GuiLayout& layout) {
    const Rect box = rectOf(field);
    // The frame needs a left end, a middle and a right end; without them the text is still drawn.
    if (const Frames* frame = art.sequence(commonArt, "TEXTINPUT"); frame && frame->count() > 2) {
        const Sprite &left = frame->at(0), &middle = frame->at(1), &right = frame->at(2);
        left.draw(gpu, layout, box.x, box.y);
        // The middle fills what the two ends leave, which is nothing when the field is narrower
        // than both together.
        middle.stretch(
            gpu, layout,
            Rect(box.x + left.width, box.y, std::max(0.0F, box.w - left.width - right.width), middle.height));
        right.draw(gpu, layout, box.right() - right.width, box.y);
    }
    drawText(field, field.text, box.x + 4, box.y, Align::Left, layout);
}

}  // namespace vh
