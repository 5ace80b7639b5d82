/*
 * Shows the results of a benchmark as a page over the whole window and saves that page as a JPEG
 * on request. draw lays out the plate and buttons anew each time, and input tests clicks against
 * the rectangles it left. A click on the save button only sets a flag, because the picture is read
 * back from the screen and so has to be taken in the middle of the next draw. The outcome is kept
 * in a message, which is drawn below the buttons.
 */
#include "client/panels/benchmark_page.h"

#include "base/files.h"
#include "base/report.h"
#include "client/flow/benchmark.h"
#include "client/panels/benchmark_words.h"
#include "client/panels/panel_look.h"
#include "client/view/moment.h"
#include "data/art/jpeg.h"
#include "ui/gfx/gpu.h"
#include "ui/settings/settings_store.h"
#include "ui/text/text.h"

#include <algorithm>
#include <cstdio>
#include <ctime>
#include <filesystem>
#include <fstream>
#include <stdexcept>
#include <utility>

namespace vh::client {
namespace {

namespace fs = std::filesystem;

constexpr float tableWidth = 1024, pageMargin = 44, rowHeight = 34, lineHeight = 28;
// The widths add up to 1024, which is tableWidth, so a change to one column must be made good in
// another or in the table.
constexpr float columnWidths[] = {82, 96, 122, 122, 122, 70, 122, 122, 70, 96};
constexpr SDL_Color dim{165, 170, 185, 255}, headingInk{205, 210, 225, 255}, settingInk{200, 205, 215, 255};

// Writes down the plate from its top, in the page's own measures.
struct Writer {
    // Sizes and gaps are in page units and are multiplied by s, while plate and y are in window
    // pixels. Each method but text moves y down past what it wrote.
    static constexpr float lineSize = 2;

    void centred(const std::string& text, float size, SDL_Color colour, float gap) {
        uiTextCentred(gpu, text, {plate.x, y, plate.w, size * capitalHeight * s}, size * s, colour);
        y += (size * capitalHeight + gap) * s;
    }
    // Leaves y alone, so that a value and its label can share a line.
    void text(const std::string& text, float x, SDL_Color colour) {
        uiText(gpu, text, plate.x + (pageMargin + x) * s, y, lineSize * s, colour);
    }
    void line(const std::string& words, SDL_Color colour, float advance) {
        text(words, 0, colour);
        y += advance * s;
    }
    // A row must not have more cells than columnWidths has entries.
    void row(const BenchRow& cells, SDL_Color colour, float advance) {
        float x = plate.x + pageMargin * s;
        for (std::size_t i = 0; i < cells.size(); ++i) {
            uiText(gpu, cells[i], x, y, 2.2f * s, colour);
            x += columnWidths[i] * s;
        }
        y += advance * s;
    }
    void rule() {
        fill(gpu, {plate.x + pageMargin * s, y, tableWidth * s, 2 * s}, {90, 95, 120, 255});
        y += 12 * s;
    }

    Gpu& gpu;
    Rect plate;
    float s, y;
};

// Names the file by local time to the second. If that name is taken, -2, -3 and so on are tried
// until one is free.
fs::path freeNameIn(const fs::path& folder) {
    // With a year of four digits the stem takes 27 characters and a closing null, so it fits.
    char stem[40];
    const std::time_t now = std::time(nullptr);
    std::strftime(stem, sizeof stem, "benchmark-%Y-%m-%d-%H%M%S", std::localtime(&now));
    fs::path file = folder / (std::string(stem) + ".jpg");
    for (int number = 2; fs::exists(file); ++number)
        file = folder / (std::string(stem) + "-" + std::to_string(number) + ".jpg");
    return file;
}

// Half a picture never has the final name.
bool writeWhole(const fs::path& file, const Bytes& bytes) {
    // The partial file lies in the same folder as the final one, so the rename stays within one
    // file system.
    const fs::path part = fs::path(file) += ".part";
    std::ofstream out(part, std::ios::binary);
    out.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    // Closing before the test flushes the last bytes, so a disk that fills up at the very end is
    // noticed too.
    out.close();
    std::error_code error;
    if (out) fs::rename(part, file, error);
    if (out && !error) return true;
    // The outcome of this clean-up does not matter, as the write has already failed.
    fs::remove(part, error);
    return false;
}

}  // namespace

void BenchmarkPage::draw(const PanelLinks& links, const Moment& m) {
    Gpu& gpu = links.gpu;
    const std::vector<BenchSample>& samples = links.benchmark->samples();
    const std::vector<BenchSetting> settings = benchSettings(links, m);
    const std::string test = benchTestLine(*links.benchmark);

    // The height in page units of everything apart from the sample rows and the setting lines.
    constexpr float besideRows = 387;
    const auto w = static_cast<float>(m.layout.window.w), h = static_cast<float>(m.layout.window.h);
    // The test line may be longer than the table is wide, and then it sets the width of the plate.
    const float width = std::max(tableWidth, uiTextWidth(test, 1.8f)) + 2 * pageMargin;
    const float height = rowHeight * static_cast<float>(samples.size()) +
                         lineHeight * static_cast<float>(settings.size()) + besideRows;
    // The page takes its preferred scale, from 1 to 2.4 by window height, unless it would not fit.
    // Ten samples and five settings make 867 units, so a window of 1920 by 1080 allows 1.25 by
    // height and 1.73 by width, and the preferred 1.08 wins.
    const float s = std::min({h / height, w / width, std::clamp(h / 1000, 1.0f, 2.4f)});
    plate = {(w - width * s) / 2, (h - height * s) / 2, width * s, height * s};
    fill(gpu, {0, 0, w, h}, {0, 0, 0, 220});
    panel_look::drawPlate(gpu, plate);

    Writer page{gpu, plate, s, plate.y + pageMargin * s};
    page.centred("BENCHMARK RESULTS", 4, panel_look::heading, 22);
    page.centred(test, 1.8f, dim, 26);
    page.row(benchHeadings(), headingInk, 25);
    page.rule();
    for (const BenchSample& sample : samples) page.row(benchRow(sample), panel_look::ink, rowHeight);
    page.y += 30 * s;
    page.line("SETTINGS", headingInk, 38);
    // The values form a column of their own, 24 units to the right of the longest label.
    float widestLabel = 0;
    for (const BenchSetting& setting : settings)
        widestLabel = std::max(widestLabel, uiTextWidth(setting.label, Writer::lineSize));
    for (const BenchSetting& setting : settings) {
        // The value has to come first, because line moves y on to the next setting.
        page.text(setting.value, widestLabel + 24, settingInk);
        page.line(setting.label, settingInk, lineHeight);
    }

    // The two buttons are 240 units wide and stand 12 units either side of the window's middle.
    saveButton = {w / 2 - 252 * s, page.y + 20 * s, 240 * s, 56 * s};
    doneButton = {w / 2 + 12 * s, saveButton.y, saveButton.w, saveButton.h};
    // Resetting the flag here makes one click save once. The buttons are drawn with the pointer
    // nowhere, so that the picture has no highlighted button, and save must follow before the
    // message is drawn, which keeps that out of the picture too.
    if (std::exchange(saveWanted, false)) {
        drawButtons(gpu, panel_look::nowhere, s);
        save(links);
    }
    // Drawn again after a save, now with the real pointer and the new state of the save button.
    drawButtons(gpu, links.pointer.pointerRaw, s);
    page.y = saveButton.bottom() + 16 * s;
    // The path gets the width that the message leaves over.
    const std::string path = uiTextFitStart(messagePath, 1.8f, tableWidth - uiTextWidth(message, 1.8f));
    page.centred(uiTextFit(message, 1.8f, tableWidth, true) + (messagePath.empty() ? "" : path), 1.8f,
                 saved ? dim : SDL_Color{240, 130, 120, 255}, 0);
}

// Once saved, the save button no longer reacts to the pointer and its label turns grey.
void BenchmarkPage::drawButtons(Gpu& gpu, WindowPoint pointer, float scale) const {
    panel_look::drawButton(gpu, saveButton, saved ? panel_look::nowhere : pointer);
    uiTextCentred(gpu, saved ? "SAVED" : "SAVE AS JPG", saveButton, 2 * scale,
                  saved ? SDL_Color{110, 115, 125, 255} : panel_look::ink);
    panel_look::drawButton(gpu, doneButton, pointer);
    uiTextCentred(gpu, "DONE", doneButton, 2 * scale, panel_look::ink);
}

// Failures end in the message and leave saved false, so the player can try again.
void BenchmarkPage::save(const PanelLinks& links) {
    const fs::path home = links.settings.replayDir(), folder = home / "benchmarks";
    // Cleared first, so that the path of an earlier picture never stands behind an error.
    messagePath.clear();
    try {
        if (home.empty()) throw std::runtime_error("NO FOLDER FOR THIS PLAYER'S FILES");
        std::error_code ignored;
        // The error code is ignored because the test that follows decides: a folder that exists
        // already is as good as a new one.
        fs::create_directories(folder, ignored);
        if (!fs::is_directory(folder, ignored))
            throw std::runtime_error("CANNOT MAKE THE FOLDER " + utf8(folder));

        const PixelSize size = links.gpu.outputSize();
        const Bytes pixels = readPixels(links.gpu);
        const Bytes picture = jpeg::encode(size.w, size.h, pixels, 92);
        const fs::path file = freeNameIn(folder);
        if (!writeWhole(file, picture)) throw std::runtime_error("CANNOT WRITE IN " + utf8(folder));
        saved = true;
        message = "SAVED: ";
        messagePath = utf8(file);
        logLine("benchmark: saved %s (%d x %d, %zu bytes)", messagePath.c_str(), size.w, size.h,
                picture.size());
    } catch (const std::exception& error) {
        message = std::string("COULD NOT SAVE: ") + error.what();
    }
}

// Returns true for Escape, for DONE and for a click outside the plate, and false for other events,
// a click on the save button among them.
bool BenchmarkPage::input(const SDL_Event& event) {
    // The Escape that ended the run may still be down.
    if (event.type == SDL_KEYDOWN) return event.key.keysym.sym == SDLK_ESCAPE && event.key.repeat == 0;
    if (event.type != SDL_MOUSEBUTTONUP || event.button.button != SDL_BUTTON_LEFT) return false;
    const WindowPoint at{static_cast<float>(event.button.x), static_cast<float>(event.button.y)};
    // A page that has been saved cannot be saved again. The rectangles are those of the latest
    // draw.
    saveWanted = !saved && saveButton.touches(at);
    return doneButton.touches(at) || !plate.touches(at);
}

}  // namespace vh::client
