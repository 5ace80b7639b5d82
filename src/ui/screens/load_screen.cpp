/*
 * Shows how far a slow job has come, while the job itself drives the frames. `setPart` and `step`
 * store their value and call `present`, which drops waiting events, draws the screen and shows it.
 * The kick buttons are laid out during drawing, so `press` acts on the last drawn frame. The mean
 * of the rows is the local percentage, which also fills the local player's slot. Without a display
 * no art is loaded and nothing is drawn, but counting and `onProgress` still work.
 */
#include "ui/screens/load_screen.h"

#include "base/report.h"
#include "data/archives/vfs.h"
#include "data/maps/minimap.h"
#include "platform/quit.h"
#include "platform/wall_clock.h"
#include "ui/classic/gui_art.h"
#include "ui/gfx/events.h"
#include "ui/gfx/shapes.h"
#include "ui/screens/screen_context.h"

#include <SDL_events.h>
#include <utility>

namespace vh {
namespace {

struct RowPlace {
    const char *matchLabel, *lobbyLabel;
    float y;
};
// The order follows `LoadPart`, where both sets of labels share the numbers 0 to 5: row 3 is
// "Animation" in a match and "Game Room" on the way into a room.
constexpr RowPlace rowPlaces[LoadScreen::parts] = {
    {"Textures", "Game Data", 135},  {"Terrain", "Server", 177},   {"Units", "Sign In", 218},
    {"Animation", "Game Room", 262}, {"3D Data", "Map List", 304}, {"Explosions", "Maps", 347}};
constexpr float labelX = 90, barX = 205, barHeight = 20;
constexpr int barWidth = 350, fullGlow = 30, glowStep = 2;
constexpr float slotY = 420, slotHeight = 15;

// The entries of the interface palette that the screen's colours come from.
constexpr int barEntry = 12, doneEntry = 10, slotEntry = 4, textEntry = 15;

// The distance is the sum of the differences in red, green and blue: (250, 90, 80) is 5 + 5 + 5 =
// 15 away from (255, 85, 85).
SDL_Color nearestIn(const gaf::Palette& palette, gaf::Color wanted) {
    const gaf::Color best = std::ranges::min(palette.colors, {}, [&](gaf::Color c) {
        return std::abs(c.red - wanted.red) + std::abs(c.green - wanted.green) +
               std::abs(c.blue - wanted.blue);
    });
    return {best.red, best.green, best.blue, 255};
}

}  // namespace

LoadScreen::LoadScreen(Gpu& device, const hpi::Vfs& data, const WallClock& wallClock, std::string mapTitle)
    : gpu(device), clock(wallClock), unseen(headlessVideo()), title(std::move(mapTitle)) {
    if (!unseen) loadArt(data);
}

void LoadScreen::loadArt(const hpi::Vfs& data) {
    const std::string path = "bitmaps/loadgame2bg.pcx";
    gaf::Palette palette = terrain::loadGamePalette(data);
    try {
        const Bytes picture = data.read(path);
        backdrop = Sprite(gpu, gaf::loadPcx(picture, path));
        // The picture's own palette replaces the one from `loadGamePalette` only once it is read,
        // so a missing picture still leaves colours to match against.
        palette = gaf::Palette::fromBytes(picture, path);
    } catch (const std::exception& error) {
        reportOnce(std::string("menu: ") + error.what());
    }
    if (const std::optional<gaf::Palette> gui = loadPalette(data, "palettes/guipal.pal")) {
        barColour = nearestIn(palette, gui->colors[barEntry]);
        doneColour = nearestIn(palette, gui->colors[doneEntry]);
        slotColour = nearestIn(palette, gui->colors[slotEntry]);
        textColour = nearestIn(palette, gui->colors[textEntry]);
    }
    GuiArt art(gpu, data, palette);
    if (const gaf::Sequence* bar = art.rawSequence(commonArt, "LIGHTBAR"))
        lightBar = Sprite(gpu, bar->frames.front());

    const Bytes small = data.tryRead("fonts/smlfont.fnt").value_or(Bytes());
    // An empty `litFont` is what makes `textWidth` and `drawText` turn to the small font, so a
    // failed load must reset it.
    if (litFont.emplace().load(data, palette)) {
        lineHeight = litFont->height();
    } else {
        litFont.reset();
        smallFont.loadFnt(gpu, small);
    }
    if (small.size() >= 2 && u16At(small, 0) != 0) lineHeight = u16At(small, 0);
}

void LoadScreen::setPlayers(const std::array<std::string, slotCount>& names, int local, bool show) {
    for (int slot = 0; slot < slotCount; ++slot) slots[slot].name = names[slot];
    // With four names the pitch is 155: slots begin at 11, 166, 321 and 476 and are 153 wide,
    // which leaves gaps of 2. The `max` prevents a division by zero when there are no names.
    const int pitch = 620 / std::max(1, namedSlots());
    slotWidth = pitch - 2;
    int x = 11;
    for (Slot& slot : slots)
        if (!slot.name.empty()) slot.x = static_cast<float>(std::exchange(x, x + pitch));
    localSlot = local;
    showSlots = show;
}

void LoadScreen::removePlayer(int slot) { slots[slot].name.clear(); }

void LoadScreen::setSlotPercent(int slot, int percent) {
    if (slot >= 0 && slot < slotCount) slots[slot].percent = std::clamp(percent, slots[slot].percent, 100);
}

void LoadScreen::useLobbyParts(bool showStepLine) {
    stepLineShown = showStepLine;
    lobbyLabels = true;
    for (int part = 0; part < parts; ++part) setPartQuiet(static_cast<LoadPart>(part), 0);
}

void LoadScreen::setPartQuiet(LoadPart part, int percent) {
    rows[static_cast<std::size_t>(part)].percent = std::clamp(percent, 0, 100);
    partsShown = true;
    // Only a change of the mean is reported. `reportedPercent` starts at -1, so the first report
    // comes even at 0.
    if (onProgress && localPercent() != reportedPercent) onProgress(reportedPercent = localPercent());
}

void LoadScreen::setPart(LoadPart part, int percent) {
    setPartQuiet(part, percent);
    present();
}

void LoadScreen::step(std::string text) {
    stepText = std::move(text);
    present();
}

int LoadScreen::localPercent() const {
    int sum = 0;
    for (const Row& row : rows) sum += row.percent;
    // The division rounds down, so 599 / 6 gives 99 and only six full rows give 100.
    return sum / parts;
}

int LoadScreen::shownPercent(int slot) const {
    return std::max(slots[slot].percent, slot == localSlot ? localPercent() : 0);
}

int LoadScreen::namedSlots() const {
    return slotCount - static_cast<int>(std::ranges::count(slots, "", &Slot::name));
}

std::string LoadScreen::statusLine() const {
    if (!showSlots) return stepLineShown ? stepText : "";
    if (!stepText.empty() || namedSlots() == 0) return stepText;
    int ready = 0;
    for (int slot = 0; slot < slotCount; ++slot)
        ready += !slots[slot].name.empty() && shownPercent(slot) == 100;
    if (ready == namedSlots()) return "Synchronization complete";
    return "Waiting for other players.  " + std::to_string(ready) +
           (ready == 1 ? " player ready" : " players ready");
}

int LoadScreen::textWidth(std::string_view text) const {
    return litFont ? litFont->width(text) : smallFont.width(text);
}

void LoadScreen::drawText(const GuiLayout& layout, float x, float y, std::string_view text, SDL_Color colour,
                          int glow) {
    if (litFont) litFont->draw(gpu, layout, x, y, text, glow);
    else smallFont.draw(gpu, layout, x, y, text, colour);
}

void LoadScreen::drawRows(const GuiLayout& layout) {
    // Ticks run at 30 a second, and a glow falls by at most one step per tick however often frames
    // are drawn. After a long gap it still falls by only one step.
    const std::uint64_t tick = clock.ms() * 30 / 1000;
    const bool fades = tick > std::exchange(glowTick, tick);
    for (int part = 0; part < parts; ++part) {
        Row& row = rows[part];
        const RowPlace& place = rowPlaces[part];
        const bool full = row.percent == 100;
        if (fades) row.glow = std::max(0, row.glow - glowStep);
        // Flaring after the fade lets the first full frame show row 30 of the light table; 15
        // fading ticks then bring it to 0. `drawnFull` stops a new flare while the row stays full.
        if (full && !row.drawnFull) row.glow = fullGlow;
        row.drawnFull = full;
        const SDL_Color colour = full ? doneColour : barColour;
        drawText(layout, labelX, place.y, lobbyLabels ? place.lobbyLabel : place.matchLabel, colour,
                 row.glow);
        fill(gpu, layout.toWindow(Rect(barX, place.y, barWidth * row.percent / 100, barHeight)), colour);
        lightBar.draw(gpu, layout, barX, place.y);
    }
}

void LoadScreen::drawSlots(const GuiLayout& layout) {
    for (int slot = 0; slot < slotCount; ++slot) {
        if (slots[slot].name.empty()) continue;
        const Rect bar(slots[slot].x, slotY, slotWidth, slotHeight);
        fill(gpu, layout.toWindow(bar), slotColour);
        fill(gpu, layout.toWindow(Rect(bar.x, bar.y, shownPercent(slot) * slotWidth / 100, bar.h)),
             doneColour);
        // The name is cut from its end until it fits. Only the view gets shorter, so the stored
        // name stays whole.
        std::string_view name = slots[slot].name;
        while (textWidth(name) > slotWidth) name.remove_suffix(1);
        drawText(layout, bar.x, bar.y, name, textColour);
    }
}

void LoadScreen::drawKicks(const GuiLayout& layout) {
    const WindowPoint pointer = readPointer(gpu);
    ui.beginFrame({pointer.x / layout.scale, pointer.y / layout.scale});
    if (!onKick) return;
    const RenderState outside(gpu);
    SDL_RenderSetScale(gpu.renderer(), layout.scale, layout.scale);
    for (int slot = 0; slot < slotCount; ++slot) {
        if (slots[slot].name.empty() || slot == localSlot || slots[slot].percent == 100) continue;
        // The renderer now multiplies by the scale, so the layout's corner is divided by it first:
        // at scale 2 and corner 100, x 11 becomes 61 and lands on pixel 122.
        const Rect place(layout.x / layout.scale + slots[slot].x,
                         layout.y / layout.scale + slotY + slotHeight + 2, 50, 21);
        ui.button(place, "KICK", true, [this, slot] { onKick(slot); });
    }
}

void LoadScreen::press(const SDL_MouseButtonEvent& event) {
    // The press is brought into the units of `drawKicks`. No corner is subtracted, since the
    // buttons' places already include it.
    const float scale = GuiLayout::fitted(gpu.outputSize()).scale;
    ui.hots.press(static_cast<float>(event.x) / scale, static_cast<float>(event.y) / scale, event.button);
}

void LoadScreen::draw() {
    if (unseen) return;
    const GuiLayout layout = GuiLayout::fitted(gpu.outputSize());
    gpu.clear({0, 0, 0, 255});
    backdrop.stretch(gpu, layout, Rect(0, 0, guiWidth, guiHeight));
    if (partsShown) drawRows(layout);
    if (!title.empty()) {
        const std::string text = "Map: " + title;
        const int width = textWidth(text);
        // The line height is that of the small font, which may be lower than the one that draws.
        const int height = std::max(lineHeight, litFont ? litFont->height() : 0);
        drawText(layout, (guiWidth - width) / 2, guiHeight - 1.5F * height, text, textColour);
    }
    if (showSlots) drawSlots(layout);
    drawText(layout, 10, 400, statusLine(), textColour);
    drawKicks(layout);
}

void LoadScreen::present() {
    if (unseen || platform::quitRequested()) return;
    // Pumping first brings pending system events into the queue, where the flush can reach them.
    SDL_PumpEvents();
    SDL_FlushEvents(SDL_FIRSTEVENT, SDL_LASTEVENT);
    const RenderState before(gpu);
    gpu.resetState();
    draw();
    // The capture has to come before the present, after which the back buffer's contents are no
    // longer defined.
    if (overlay) overlay->capture();
    SDL_RenderPresent(gpu.renderer());
}

}  // namespace vh
