/*
 * Draws the streaming panel and, while it is closed, the small banner. `drawPanel` makes a
 * `Painter` for a single call; it reads everything from `Content`, changes none of it, and paints
 * each ground before the text on it. Positions and sizes are in the panel's units and become
 * window pixels through `Layout`. The rectangles come from panel_layout.h, which the click
 * handling uses too, so a row is hit where it is drawn.
 */
#include "ui/streaming/panel_drawing.h"

#include "ui/gfx/gpu.h"
#include "ui/gfx/shapes.h"
#include "ui/streaming/key_memory.h"
#include "ui/streaming/panel_layout.h"
#include "ui/streaming/upload_monitor.h"
#include "ui/text/text.h"

#include <algorithm>

namespace vh::stream_panel {
namespace {

constexpr SDL_Color panelFill{12, 17, 26, 248}, bannerFill{10, 12, 18, 230}, rowFill{35, 45, 60, 255},
    focusFill{55, 45, 60, 255}, buttonFill{50, 65, 85, 255}, offButtonFill{35, 40, 45, 255};
constexpr SDL_Color backFill{60, 66, 86, 255}, backOutline{130, 140, 170, 255}, backInk{228, 232, 242, 255};
constexpr SDL_Color titleInk{235, 225, 180, 255}, plainInk{235, 235, 235, 255}, rowInk{240, 235, 210, 255},
    offInk{110, 115, 120, 255}, detailInk{170, 175, 180, 255}, statusInk{255, 210, 100, 255},
    warningInk{255, 150, 110, 255}, copyInk{170, 215, 170, 255};
constexpr SDL_Color boxFrame{200, 195, 175, 255}, offBox{90, 95, 100, 255};

// The text sizes are factors of `capitalHeight`. `drawBanner` also uses `padding`, but there it
// counts window pixels, without the panel's scale.
constexpr float rowText = 2, smallText = 1.6F, padding = 10;

// Ends the row 8 units before the button. For `paste` at 524 and a row that starts at 26, the
// width becomes 524 - 8 - 26 = 490.
Rect leftOf(const Rect& button, Rect row) {
    row.w = button.x - 8 - row.x;
    return row;
}

struct Checkbox {
    std::string_view label;
    // Owned, unlike the label, because the store's name arrives as a temporary string.
    std::string detail;
    bool ticked, enabled;
};

Checkbox rememberBox(const StreamKeyMemory& memory) {
    using enum StreamKeyMemory::StoreState;
    // Stands for both `Unprobed` and `Checking`; the other two states replace it.
    std::string detail = "CHECKING PASSWORD STORE";
    if (memory.state() == Unavailable) detail = memory.unavailableReason();
    if (memory.state() == Ready) detail = memory.busy() ? "SAVING..." : memory.storeName();
    return {"REMEMBER KEY", std::move(detail), memory.remember(), memory.state() == Ready};
}

// Its arguments are in the panel's units.
class Painter {
  public:
    Painter(Gpu& target, const Content& shown)
        : gpu(target), content(shown), status(shown.status), layout(gpu.outputSize()), s(layout.scale) {}

    void paint() {
        fill(gpu, layout.toWindow(panelArea), panelFill);
        constexpr float titleText = 3.4F;
        uiTextCentred(gpu, "YOUTUBE STREAMING",
                      layout.toWindow({0, 13, panelArea.w, capitalHeight * titleText}), titleText * s,
                      titleInk);
        // Follows `keepsKey` and not the tick: with the box ticked, the line still says that the
        // key is not saved until the store is known to have it.
        line(54, content.keyMemory.keepsKey() ? "GAME VIDEO AND AUDIO - KEY SAVED IN PASSWORD STORE"
                                              : "GAME VIDEO AND AUDIO - KEY IS NOT SAVED");
        keyRows();
        choiceRows();
        row(startStop, status.active ? "STOP STREAMING" : "START STREAMING");
        statusLines();
        copyLine();
        bottomRow();
    }

  private:
    void keyRows() {
        // At most 24 stars, so a key of 40 characters shows 24 of them.
        const std::string stars(std::min<std::size_t>(content.keyLength, 24), '*');
        row(leftOf(paste, keyRow), "STREAM KEY: " + (stars.empty() ? "NOT SET" : stars),
            content.keyFocus ? focusFill : rowFill);
        button(paste, "PASTE");
        checkbox(rememberRow, rememberBox(content.keyMemory));
    }

    void choiceRows() {
        using std::to_string;
        row(resolutionRow, "RESOLUTION: " + std::string(content.sizePrefix) + to_string(content.size.w) +
                               " X " + to_string(content.size.h));
        row(frameRate, "FRAME RATE: " + to_string(content.fps));
        // The row gives up its right end only when the button is there. Without a limit it keeps
        // its full width, and a click anywhere on it steps the bitrate.
        row(content.limited ? leftOf(recommended, bitrate) : bitrate,
            "BITRATE: " + to_string(content.kbps) + (content.atLimit ? " KBPS - YOUTUBE MAX" : " KBPS"));
        if (content.limited) button(recommended, "RECOMMENDED");
        row(encoder, content.cpuEncoder ? "ENCODER: CPU" : "ENCODER: AUTOMATIC");
        checkbox(localCopyRow,
                 {"SAVE A LOCAL COPY", status.active ? "APPLIES AT START" : "MP4 IN THE VIDEOS FOLDER",
                  content.localCopy, !status.active});
    }

    void statusLines() {
        using std::to_string;
        line(384, status.state, statusInk);
        // The labels do not follow the field names: `late` is shown as DROPPED, and `dropped` as
        // REPLACED on the next line.
        line(406, (status.detail.empty() ? "" : status.detail + "  ") + "FRAMES " + to_string(status.frames) +
                      "  DROPPED " + to_string(status.late));
        line(428, "REPLACED " + to_string(status.dropped) + "  RATE " +
                      to_string(content.upload.uploadKbps()) + " KBPS");
    }

    // The file's name while it is written, and its whole path when the player will want to find it.
    void copyLine() {
        const std::string& state = status.copyState;
        if (state.empty()) return;
        std::string_view name = status.copyDetail;
        // Without a separator `find_last_of` gives `npos`, and adding 1 wraps to 0, so the whole
        // name stays. In "a/b.mp4" it finds 1, and cutting 2 characters leaves "b.mp4".
        if (status.active) name.remove_prefix(name.find_last_of("/\\") + 1);
        const float size = smallText * s, room = keyRow.w * s;
        // The lead is measured below, and the name gets only the room that is left beside it.
        const std::string lead = state + ": ";
        const bool bad = state.find("STOPPED") != state.npos || state.find("FAILED") != state.npos;
        line(450,
             name.empty() ? uiTextFit(state, size, room, true)
                          : lead + uiTextFitStart(name, size, room - uiTextWidth(lead, size)),
             bad ? warningInk : copyInk);
    }

    void bottomRow() {
        const auto message = [&](std::string_view text, SDL_Color ink) {
            // The text may reach to 16 units before the button, which is 484 - 16 - 26 = 442
            // units. The size comes back in pixels and is divided by `s`, because `textIn`
            // multiplies by it again.
            const float size = uiTextFitPx(text, smallText * s, (backButton.x - 16 - keyRow.x) * s, 1);
            textIn(backButton, keyRow.x, text, size / s, ink);
        };
        // One line serves three messages, and an error goes before the others. The notice is for
        // the time before a stream, the upload warning for the time during one.
        if (!content.error.empty()) message(content.error, plainInk);
        else if (!status.active) message(content.notice, statusInk);
        else if (content.upload.uploadSlow()) message(slowUploadWarning, warningInk);

        const Rect back = layout.toWindow(backButton);
        fill(gpu, back, backFill);
        outline(gpu, back, backOutline);
        uiTextCentred(gpu, "BACK", back, 2.2F * s, backInk);
    }

    void row(const Rect& area, const std::string& text, SDL_Color ground = rowFill) {
        fill(gpu, layout.toWindow(area), ground);
        // Fitted in window pixels, hence the factor `s` on both size and width, while `textIn`
        // takes the size in units.
        textIn(area, area.x + padding, uiTextFit(text, rowText * s, (area.w - 2 * padding) * s, true),
               rowText, rowInk);
    }

    void button(const Rect& area, std::string_view word) {
        // Grey while a stream is active, when `Streaming::click` ignores these buttons as well.
        fill(gpu, layout.toWindow(area), status.active ? offButtonFill : buttonFill);
        uiTextCentred(gpu, word, layout.toWindow(area), rowText * s, status.active ? offInk : rowInk);
    }

    void checkbox(const Rect& area, const Checkbox& box) {
        constexpr float side = 18;
        // Centred in the height: in a row of 32 units the frame starts (32 - 18) / 2 = 7 units
        // down.
        const Rect frame{area.x + padding, area.y + (area.h - side) / 2, side, side};
        fill(gpu, layout.toWindow(area), rowFill);
        outline(gpu, layout.toWindow(frame), box.enabled ? boxFrame : offBox);
        if (box.ticked) fill(gpu, layout.toWindow(frame.inset(4)), box.enabled ? statusInk : offBox);

        const float labelX = frame.right() + padding, right = area.right() - padding;
        textIn(area, labelX, box.label, rowText, box.enabled ? rowInk : offInk);
        // What the label leaves, less a gap of 16 units. It stops at 0 so that a long label cannot
        // make the room negative.
        const float room = std::max(0.0F, right - labelX - widthOf(box.label, rowText) - 16);
        const std::string detail = uiTextFit(box.detail, smallText * s, room * s, true);
        // Measured after it has been fitted, so that its right end meets the padding.
        textIn(area, right - widthOf(detail, smallText), detail, smallText, box.enabled ? detailInk : offInk);
    }

    // Measures at the size that is drawn and converts back, so the result can be used with the
    // panel's units.
    float widthOf(std::string_view text, float size) const { return uiTextWidth(text, size * s) / s; }

    void textAt(float x, float y, std::string_view text, float size, SDL_Color ink) {
        uiText(gpu, text, layout.origin.x + x * s, layout.origin.y + y * s, size * s, ink);
    }
    // Halfway down the area.
    void textIn(const Rect& area, float x, std::string_view text, float size, SDL_Color ink) {
        textAt(x, area.y + (area.h - capitalHeight * size) / 2, text, size, ink);
    }
    void line(float y, std::string_view text, SDL_Color ink = plainInk) {
        textAt(keyRow.x, y, text, smallText, ink);
    }

    Gpu& gpu;
    const Content& content;
    const video::StreamStatus& status;
    // Has to stay above `s`: members are initialised in the order of their declaration, and `s`
    // reads the scale from here.
    const Layout layout;
    const float s;
};

}  // namespace

void drawPanel(Gpu& gpu, const Content& content) { Painter(gpu, content).paint(); }

void drawBanner(Gpu& gpu, std::string_view text, WindowPoint corner) {
    constexpr float size = 1.5F;
    const float room = static_cast<float>(gpu.outputSize().w) - corner.x;
    // Text 300 pixels wide gives 320, but in a window of 200 with the corner at 0 the banner is
    // held to 180. Where even the padding does not fit, the width is 0.
    const float width = std::max(0.0F, std::min(room - 2 * padding, uiTextWidth(text, size) + 2 * padding));
    // Starts `padding` below the corner and is 40 - 10 = 30 high, so it ends exactly at
    // `bannerEnd`, the height that `Streaming::bannerBottom` reports.
    fill(gpu, {corner.x + padding, corner.y + padding, width, bannerEnd - padding}, bannerFill);
    uiText(gpu, text, corner.x + 2 * padding, corner.y + 2 * padding, size, statusInk);
}

}  // namespace vh::stream_panel
