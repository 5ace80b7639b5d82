#include "ui/options/prompt_box.h"

#include "ui/gfx/shapes.h"

#include <algorithm>

namespace vh::options {
namespace {

using namespace look;

constexpr float kPadding = 20, kLineStep = 14, kAboveLines = 40, kBelowLines = 64;
constexpr float kAnswerWidth = 170, kAnswerHeight = 32, kAnswerGap = 18;

float boxWidth(const ListPanel& panel) { return std::min(560.0F, panel.frame.w - 2 * kPadding); }

}  // namespace

float PromptBox::lineWidth(const ListPanel& panel) { return boxWidth(panel) - 2 * kPadding; }

void PromptBox::render(Gpu& gpu, const ListPanel& panel, const Question& question) {
    const float height = kAboveLines + question.lines.size() * kLineStep + kBelowLines;
    const Rect box = centredIn(panel.frame, boxWidth(panel), height);
    fill(gpu, panel.space.whole(), {0, 0, 0, 150});
    drawBox(gpu, box, {{30, 33, 44, 252}, {170, 180, 210, 255}});
    textAcross(gpu, question.title, box, box.y + 14, 2.4F, kTitle);
    for (int i = 0; i < std::ssize(question.lines); ++i)
        textAcross(gpu, question.lines[i], box, box.y + kAboveLines + i * kLineStep, kValueSize,
                   i == question.highlight ? kHeading : SDL_Color{205, 210, 222, 255});
    yes = {box.x + (box.w - kAnswerGap) / 2 - kAnswerWidth, box.bottom() - 46, kAnswerWidth, kAnswerHeight};
    no = {yes.right() + kAnswerGap, yes.y, yes.w, yes.h};
    drawButton(gpu, yes, question.yesLabel, kButtonSize, {{62, 92, 80, 255}, kEdge, kButton.text});
    drawButton(gpu, no, question.noLabel, kButtonSize, kButton);
}

bool PromptBox::confirms(const SDL_Event& event, const Space& space) {
    const std::optional<SDL_FPoint> press = space.pressOf(event);
    const bool agreed = isEnter(event) || (press && yes.holds(*press));
    if (agreed || isKey(event, SDLK_ESCAPE) || (press && no.holds(*press))) *this = {};
    return agreed;
}

}  // namespace vh::options
