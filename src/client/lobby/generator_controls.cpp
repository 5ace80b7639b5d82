/*
 * Draws the controls that edit a random map's recipe, and a box that lists the recipe while the
 * pointer is over a map's preview. The controls read their values from the RecipeEditor at each
 * draw, and their callbacks change it, so it must outlive them. Steps and sliders go through the
 * editor's own methods, while the name is typed straight into its parameters and then applied.
 */
#include "client/lobby/generator_controls.h"

#include "client/room/recipe_editor.h"

#include <algorithm>

namespace vh::client {

namespace {

using namespace mapgen;

// Two halves and their gap fill the full width: the second column starts at 153, and 153 + 147 =
// 300.
constexpr float fullWidth = 300, halfWidth = 147, secondColumn = 153, cycleHeight = 24;

void drawSlider(Pen& pen, RecipeEditor& recipe, Slider slider, CanvasPoint at) {
    constexpr float textSize = 1.3F;
    constexpr SDL_Color groove{30, 34, 46, 255}, unused{100, 104, 116, 255};
    const Params& params = recipe.genParams;
    const bool active = sliderActive(params, slider);
    // An inactive slider shows no level but says that the world has no water, under that world's
    // own name for it.
    const std::string level = active ? std::string(sliderLevel(slider, sliderValue(params, slider)))
                                     : "NO " + std::string(sliderLabel(params.world, Slider::Water));
    pen.rightAligned(level, at.x + halfWidth, at.y + 2, textSize,
                     active ? SDL_Color{160, 165, 180, 255} : unused);
    pen.fitted(sliderLabel(params.world, slider), at.x, at.y + 2,
               halfWidth - uiTextWidth(level, textSize) - 8, textSize, 1, active ? soft : unused);

    const Rect track(at.x, at.y + 16, halfWidth, 14);
    if (!active) return pen.box(track, groove, {46, 50, 62, 255});
    // Values run to 255, so 128 fills about 74 of the 147 units.
    const float filled = track.w * sliderValue(params, slider) / 255;
    fill(pen.gpu, track, groove);
    fill(pen.gpu, {track.x, track.y, filled, track.h}, {70, 120, 90, 255});
    outline(pen.gpu, track, wellEdge);
    fill(pen.gpu, {track.x + filled - 2, track.y - 2, 6, 18}, {200, 220, 200, 255});
    // Moving only sets the value, and the recipe is applied once, when the drag ends. The track is
    // captured by copy because the callback runs after this function has returned. The area
    // reaches 2 units beyond the track, so the fraction can fall slightly outside 0 to 1.
    pen.drags({.area = track.inset(-2),
               .move = [&recipe, slider,
                        track](CanvasPoint to) { recipe.setSlider(slider, (to.x - track.x) / track.w); },
               .end = [&recipe] { recipe.apply(); },
               .movesOnPress = true});
}

// The member pointer says which side is shown and stepped, so width and height share this code.
void drawSizeCycle(Pen& pen, RecipeEditor& recipe, const char* label, std::uint16_t Params::*side,
                   CanvasPoint at) {
    pen.ui.cycle({at.x, at.y, halfWidth, cycleHeight},
                 label + std::to_string(recipe.genParams.*side / cellsPerSizeUnit), true,
                 [&recipe, side](int step) { recipe.stepSize(side, step); });
}

}  // namespace

void drawGeneratorControls(Pen& pen, RecipeEditor& recipe, const hpi::Vfs& data, CanvasPoint corner) {
    const float x = corner.x, y = corner.y;
    Params& params = recipe.genParams;
    pen.ui.field(x, y, fullWidth, "MAP NAME (OPTIONAL)", params.name, static_cast<int>(Field::RecipeName));
    pen.typesInto(Field::RecipeName, params.name, {TextFilter::Characters::FileName, longestName},
                  [&recipe](TextEdit) { recipe.apply(); });
    pen.ui.cycle({x, y + 44, fullWidth, cycleHeight}, "TYPE:  " + std::string(worldTitle(params.world)), true,
                 [&recipe, &data](int step) { recipe.stepWorld(step, data); });
    pen.ui.cycle({x, y + 74, fullWidth, cycleHeight}, "PLAYERS:  " + std::to_string(params.players), true,
                 [&recipe](int step) { recipe.stepPlayers(step); });
    drawSizeCycle(pen, recipe, "WIDTH:  ", &Params::width, {x, y + 104});
    drawSizeCycle(pen, recipe, "HEIGHT:  ", &Params::height, {x + secondColumn, y + 104});

    int used = 0;
    // Hands out cells row by row in two columns. Cell 3 is in the second column of the second row,
    // at x + 153 and y + 178.
    const auto nextCell = [&] {
        const int cell = used++;
        return CanvasPoint{x + secondColumn * (cell % 2), y + 140 + 38.0F * (cell / 2)};
    };
    // Sliders that the world lacks use up no cell, so the others close up, and the seed button
    // takes the next free one.
    for (const Slider slider : sliderOrder)
        if (worldHas(params.world, slider)) drawSlider(pen, recipe, slider, nextCell());
    const CanvasPoint last = nextCell();
    pen.ui.button({last.x, last.y + 8, halfWidth, cycleHeight}, "RE-ROLL SEED", true,
                  [&recipe] { recipe.rerollSeed(); });
}

void drawRecipeBox(Pen& pen, const std::string& mapId, const Rect& preview, float width) {
    constexpr float textSize = 1.1F, lineHeight = 13;
    if (!pen.ui.hot(preview)) return;
    const std::vector<std::string> lines = packItems(genRecipeItems(mapId), textSize, width - 12);
    if (lines.empty()) return;
    const float height = lineHeight * lines.size() + 8;
    // Three lines make a box 47 high, which goes inside a preview of at least 122, so that it
    // covers less than half of the picture.
    const bool fitsInside = preview.h / 2 >= height + 14;
    // Otherwise the box goes just below the preview, moved up if it would pass the canvas edge,
    // but never above the preview's top. It is opaque there, since it may cover other controls.
    float y = fitsInside ? preview.bottom() - height
                         : std::max(preview.y, std::min(canvasHeight - 4 - height, preview.bottom() + 1));
    pen.box({preview.x, y, width, height}, {12, 14, 20, Uint8(fitsInside ? 235 : 255)}, wellEdge);
    for (const std::string& line : lines) {
        pen.text(line, preview.x + 6, y + 5, textSize, plain);
        y += lineHeight;
    }
}

}  // namespace vh::client
