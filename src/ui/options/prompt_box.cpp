/*
 * Draws a modal question over a panel and reads the answer. `render` works out where the two
 * buttons are and keeps their places, and `confirms` tests clicks against them, so the mouse can
 * answer only what has been drawn. Enter and Escape need no drawn button.
 */
#include "ui/options/prompt_box.h"

#include "ui/gfx/shapes.h"

#include <algorithm>

namespace vh::options {
namespace {

using namespace look;

constexpr float padding = 20, lineStep = 14, aboveLines = 40, belowLines = 64;
constexpr float answerWidth = 170, answerHeight = 32, answerGap = 18;

// At most 560, less in a narrow panel: a panel 500 wide gives a box of 460.
float boxWidth(const ListPanel& panel) { return std::min(560.0F, panel.frame.w - 2 * padding); }

}  // namespace

float PromptBox::lineWidth(const ListPanel& panel) { return boxWidth(panel) - 2 * padding; }

void PromptBox::render(Gpu& gpu, const ListPanel& panel, const Question& question) {
    // Three lines give 40 + 3 * 14 + 64 = 146.
    const float height = aboveLines + question.lines.size() * lineStep + belowLines;
    const Rect box = centredIn(panel.frame, boxWidth(panel), height);
    fill(gpu, panel.space.whole(), {0, 0, 0, 150});
    drawBox(gpu, box, {{30, 33, 44, 252}, {170, 180, 210, 255}});
    textAcross(gpu, question.title, box, box.y + 14, 2.4F, titleColour);
    for (int i = 0; i < std::ssize(question.lines); ++i)
        textAcross(gpu, question.lines[i], box, box.y + aboveLines + i * lineStep, valueSize,
                   i == question.highlight ? heading : SDL_Color{205, 210, 222, 255});
    // Centres the pair: in a box of 560, YES begins 101 from the left and NO ends 101 from the
    // right.
    yes = {box.x + (box.w - answerGap) / 2 - answerWidth, box.bottom() - 46, answerWidth, answerHeight};
    no = {yes.right() + answerGap, yes.y, yes.w, yes.h};
    drawButton(gpu, yes, question.yesLabel, buttonSize, {{62, 92, 80, 255}, boxEdge, buttonColours.text});
    drawButton(gpu, no, question.noLabel, buttonSize, buttonColours);
}

bool PromptBox::confirms(const SDL_Event& event, const Space& space) {
    const std::optional<SDL_FPoint> press = space.pressOf(event);
    const bool agreed = isEnter(event) || (press && yes.holds(*press));
    // Closes the box and empties both button places, so the next question must be drawn before a
    // click counts. `agreed` is worked out first because this wipes `yes`.
    if (agreed || isKey(event, SDLK_ESCAPE) || (press && no.holds(*press))) *this = {};
    return agreed;
}

}  // namespace vh::options
