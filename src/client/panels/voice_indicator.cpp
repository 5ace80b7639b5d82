/*
 * Draws a box that lists this player's own microphone first and then the speakers that are heard.
 * The lines are collected before anything is drawn, because the size of the box depends on their
 * number and widths. The caller's cursor moves only when there is a box.
 */
#include "client/panels/voice_indicator.h"

#include "client/flow/voice_chat.h"
#include "client/view/text_colour.h"
#include "client/view/viewer.h"
#include "media/voice/voice_engine.h"
#include "ui/gfx/shapes.h"
#include "ui/text/text.h"

#include <algorithm>
#include <string>
#include <vector>

namespace vh::client {
namespace {

constexpr float textSize = 1.8f, textX = 34.6f, widestText = 216, linePitch = 20.6f;

struct Line {
    std::string text;
    SDL_Color colour;
};

Line lineOf(const voice::Speaker& speaker, const Seats& seats) {
    // A slot beyond the seats belongs to a spectator. The seat table must not be asked for a name
    // or a colour with it.
    const bool seated = speaker.slot < seatCount;
    const std::string fallback = seated ? seats.nameOf(speaker.slot) : "SPECTATOR";
    return {uiTextFit(speaker.name.empty() ? fallback : speaker.name, textSize, widestText, true),
            seated ? textColour(seats.playerColor(speaker.slot)) : SDL_Color{200, 205, 215, 255}};
}

void drawLoudspeaker(Gpu& gpu, float y, SDL_Color colour) {
    fill(gpu, {12, y - 2, 4, 5}, colour);
    // Four columns, 5, 7, 9 and 11 high around the same middle, form the cone.
    for (const float step : {0.0f, 1.0f, 2.0f, 3.0f})
        fill(gpu, {16 + step, y - 2 - step, 1, 2 * step + 5}, colour);
    fill(gpu, {22, y - 2, 1, 6}, colour);
    fill(gpu, {25, y - 4, 1, 10}, colour);
}

}  // namespace

void drawVoiceIndicator(Gpu& gpu, const VoiceChat& chat, const Seats& seats, int width, float& top) {
    if (!chat.listening()) return;
    std::vector<Line> lines;
    const std::string heard = chat.talksToNobody() ? ", TO NOBODY (" + chat.recipientsKey() + ")" : "";
    if (chat.engine().transmitting()) lines.push_back({"YOU" + heard, {255, 200, 110, 255}});
    else if (chat.talksInVain()) lines.push_back({"MIC OFF", {150, 155, 165, 255}});
    for (const voice::Speaker& speaker : chat.engine().speaking()) lines.push_back(lineOf(speaker, seats));
    if (lines.empty()) return;

    float widest = 0;
    for (const Line& line : lines) widest = std::max(widest, uiTextWidth(line.text, textSize));
    // Keeps 6 free on both sides of the viewport. Three lines make a box 3 * 20.6 + 6 = 67.8 high.
    const Rect box{6, top, std::min(static_cast<float>(width) - 12, textX + widest + 2),
                   static_cast<float>(lines.size()) * linePitch + 6};
    top = box.bottom() + 4;
    fill(gpu, box, {0, 0, 0, 140});
    // Starts from the box, since top already points below it.
    float y = box.y + 5;
    for (const Line& line : lines) {
        drawLoudspeaker(gpu, y + textSize * capitalHeight / 2, line.colour);
        uiText(gpu, line.text, textX, y, textSize, line.colour);
        y += linePitch;
    }
}

}  // namespace vh::client
