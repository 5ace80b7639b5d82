/*
 * Shows a mission's briefing: moving pictures of its planet, a scrolling text and a spoken
 * narration. The constructor reads the scenario's values and loads everything they lead to, so
 * drawing only picks frames and lines by the clock and the scroll position. Missing text leaves
 * the page empty rather than failing. The buttons stop or restart the voice, go back, or start the
 * mission.
 */
#include "base/ascii.h"
#include "data/archives/sides.h"
#include "data/archives/vfs.h"
#include "platform/wall_clock.h"
#include "ui/settings/settings_store.h"
#include "ui/title/briefing_text.h"
#include "ui/title/page.h"

#include <numeric>

namespace vh::title {
namespace {

constexpr std::pair<std::string_view, std::string_view> planets[] = {
    {"Archipelago", "archi"}, {"Wet Desert", "wdesert"}, {"Desert", "desert"}, {"Lava", "lava"},
    {"Red Planet", "mars"},   {"Lunar", "lunar"},        {"Metal", "metal"},   {"Lunar2", "lunar2"},
    {"Ice", "ice"},           {"Lush", "lush"},          {"Slate", "slate"},   {"Water World", "water"},
    {"Acid", "acid"},         {"Crystal", "crystal"}};
constexpr Rect panoramaFile(45, 130, 550, 123), textArea(48, 285, 356, 148);
// The scroll stops while this many lines are still left to show, not at the last one.
constexpr int wheelLines = 3, linesLeftAtEnd = 8;

std::string animationsOf(std::string_view planet) {
    for (const auto& [name, stem] : planets)
        if (sameName(name, planet)) return std::string(stem) + "brief";
    // Serves an unknown planet and a scenario that names none.
    return "greenbrief";
}

struct Animation {
    std::vector<Sprite> frames;
    // Running sums of the durations: 3, 0 and 5 give 3, 4 and 9. A duration of 0 counts as 1, so
    // the ends rise strictly and the last is never 0, which draw needs for its remainder.
    std::vector<std::uint64_t> ends;  // the tick at which each frame gives way
    bool loops = true;

    Animation() = default;
    Animation(Gpu& gpu, const gaf::Sequence& sequence) : loops(sequence.entryFlag != 0) {
        for (const gaf::Frame& frame : sequence.frames) {
            frames.emplace_back(gpu, frame);
            ends.push_back((ends.empty() ? 0 : ends.back()) + std::max<std::uint64_t>(1, frame.rawDuration));
        }
    }

    void draw(Gpu& gpu, const GuiLayout& layout, float x, float y, std::uint64_t tick) const {
        if (frames.empty()) return;
        // A sequence that does not loop stays on its last frame. With ends 3, 4 and 9, tick 10
        // wraps to 1 and shows the first frame, or is held at 8 and shows the third.
        const std::uint64_t at = loops ? tick % ends.back() : std::min(tick, ends.back() - 1);
        // The first end beyond the tick belongs to the frame now showing.
        frames[std::ranges::upper_bound(ends, at) - ends.begin()].draw(gpu, layout, x, y);
    }
};

class BriefingPage final : public GuiPage {
  public:
    explicit BriefingPage(Visit& shared)
        : GuiPage(shared, vhgui::load(shared.data, "msnbrief"),
                  "mbrief" + sides::lowerPrefix(playedSide(shared.data, shared.campaign))) {
        const auto valueOf = [&](const char* key) {
            return scenarioValue(visit.data, visit.campaign.scenarioPath(), key);
        };
        // speak() reads the name, so it is set first. It is kept because the voice can be started
        // again later.
        narrationName = valueOf("narration");
        speak();
        loadPlanet(valueOf("planet"));
        font.loadGaf(visit.gpu, visit.data, "hattfont12", view.art.palette());
        const Bytes text = visit.data.tryRead("camps/briefs/" + valueOf("brief") + ".txt").value_or(Bytes());
        // The font must be loaded by now, since it measures the words. drawText moves along by the
        // same widths, so the lines come out as laid out here.
        lines = layOutBriefing({reinterpret_cast<const char*>(text.data()), text.size()}, int(textArea.w),
                               [&](std::string_view word) { return font.width(word); });
        // Taken last, so the time spent loading does not eat into the animations.
        startMs = visit.clock.ms();
    }

    Next input(const SDL_Event& event, PixelSize window) override {
        if (event.type == SDL_MOUSEWHEEL)
            scroll = std::clamp(scroll - wheelLines * event.wheel.y, 0,
                                std::max(0, int(lines.size()) - linesLeftAtEnd));
        return GuiPage::input(event, window);
    }

  private:
    void speak() {
        // Stage 0 of the button means that the voice is wanted.
        if (!narrationName.empty() && view.stage("SHUTUP") == 0)
            narration.play(visit.data, "camps/briefs/" + narrationName + ".wav", visit.settings.value);
    }

    void loadPlanet(std::string_view planet) {
        for (const gaf::Sequence& sequence :
             loadAnimations(visit.data, animationsOf(planet), view.art.palette())) {
            // The end of a sequence's name decides its place on the page. Of two with the same
            // ending, the later one stays.
            const std::string name = lowered(sequence.name);
            if (name.ends_with("rotate")) globe = {visit.gpu, sequence};
            else if (name.ends_with("pan")) panorama = {visit.gpu, sequence};
            else if (name.ends_with("solar")) solarSystem = {visit.gpu, sequence};
        }
    }

    Next activated(const std::string& name) override {
        // Each button silences the voice, and SHUTUP then starts it again if its stage is 0.
        narration.stop();
        if (name == "SHUTUP") speak();
        if (name == "PREVMENU")
            return visit.campaign.fromPicker ? TitlePage::CampaignSelect : TitlePage::SinglePlayer;
        if (name == "START") return TitleResult::PlayMission;
        return Stay{};
    }

    void drawOver(const GuiLayout& layout, const Held& held) override {
        // Thirty ticks a second. Multiplying before dividing keeps the parts of a second: 500 ms
        // is 15 ticks.
        const std::uint64_t tick = (visit.clock.ms() - startMs) * 30 / 1000;
        globe.draw(visit.gpu, layout, 0, 0, tick);
        drawPanorama(layout, tick);
        solarSystem.draw(visit.gpu, layout, 415, 0, tick);
        drawText(layout);
        // Drawn last, so it lies over the pictures and the text.
        GuiPage::drawOver(layout, held);
    }

    // Its frames lie side by side and make one endless strip.
    void drawPanorama(const GuiLayout& layout, std::uint64_t tick) {
        const std::vector<Sprite>& pieces = panorama.frames;
        const int total = std::accumulate(pieces.begin(), pieces.end(), 0,
                                          [](int sum, const Sprite& piece) { return sum + piece.width; });
        // Without a width there is nothing to draw, the remainder below would divide by 0, and the
        // loop would not move on.
        if (total <= 0) return;
        const RenderState before(visit.gpu);
        const Rect window = layout.toWindow(panoramaFile);
        const int left = int(std::floor(window.x)), top = int(std::floor(window.y));
        // The clip grows outwards to whole pixels: from 10.4 to 20.2 it starts at 10 and is 11
        // wide.
        const SDL_Rect clip{left, top, int(std::ceil(window.right())) - left,
                            int(std::ceil(window.bottom())) - top};
        SDL_RenderSetClipRect(visit.gpu.renderer(), &clip);
        // The strip moves left by one unit every two ticks. With a total of 640, tick 1300 gives
        // 650, which wraps to 10, so drawing begins at 35.
        float x = panoramaFile.x - tick / 2 % total;
        for (std::size_t i = 0; x < panoramaFile.right(); i = (i + 1) % pieces.size()) {
            // Pieces wholly left of the window are passed over but still move x on.
            if (x + pieces[i].width > panoramaFile.x) pieces[i].draw(visit.gpu, layout, x, panoramaFile.y);
            x += pieces[i].width;
        }
    }

    void drawText(const GuiLayout& layout) {
        const int step = std::max(font.height() + 1, 10);
        // With a step of 12, the area's height of 148 has room for 12 rows.
        for (int row = 0; row < int(textArea.h) / step && scroll + row < std::ssize(lines); ++row) {
            float x = textArea.x;
            for (const BriefWord& word : lines[scroll + row]) {
                font.drawTinted(visit.gpu, layout, x, textArea.y + row * step, word.text, word.colour);
                x += font.width(word.text);
            }
        }
    }

    std::string narrationName;
    WavClip narration;
    Animation globe, panorama, solarSystem;
    VhFont font;
    std::vector<BriefLine> lines;
    // The index of the top line shown.
    int scroll = 0;
    std::uint64_t startMs = 0;
};

}  // namespace

std::unique_ptr<Page> briefingPage(Visit& visit) { return std::make_unique<BriefingPage>(visit); }

}  // namespace vh::title
