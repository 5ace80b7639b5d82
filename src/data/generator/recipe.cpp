/*
 * Brings the values of a map recipe into range and answers what its world offers. Sliders are
 * handled by their number: sliderValue turns it into a field of Params, worldHas into a bit of the
 * world's row, and sliderLabel into a word. Worlds past lava need a recipe of at least version
 * harvestedWorlds, and sanitize, changeWorld and worldHas share one test for that.
 */
#include "data/generator/recipe.h"

#include "base/strings.h"

#include <algorithm>

namespace vh::mapgen {

namespace {

// Must follow the order of the Slider enum, since sliderValue uses the enum's number as the index.
constexpr std::array sliderFields{&Params::hills, &Params::water, &Params::shoreline, &Params::islands,
                                  &Params::metal, &Params::trees, &Params::rocks};

// Unfit characters go before the cut, so they take up none of the longestName characters.
std::string cleanName(std::string name) {
    std::erase_if(name, [](char c) { return !fitsName(c); });
    return std::string(withoutBlanks(std::string_view(name).substr(0, longestName)));
}

// Rounds down to whole units before clamping: 300 cells give 9 units, hence 288, while 100 cells
// give 3, raised to 8, hence 256.
std::uint16_t cleanSize(std::uint16_t cells) {
    return static_cast<std::uint16_t>(std::clamp(cells / cellsPerSizeUnit, 8, 64) * cellsPerSizeUnit);
}

bool isTooNew(std::uint8_t world, std::uint16_t version) {
    return world > worlds::lava && version < versions::harvestedWorlds;
}

}  // namespace

bool fitsName(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == ' ' ||
           c == '-' || c == '_';
}

Params sanitize(Params recipe) {
    recipe.name = cleanName(std::move(recipe.name));
    // The version is settled before the world, whose check depends on it. An unknown version
    // becomes the current one and so keeps a newer world, while a valid version 12 falls back to
    // green.
    if (recipe.version < versions::oldest || recipe.version > versions::current)
        recipe.version = versions::current;
    if (recipe.world >= worlds::count || isTooNew(recipe.world, recipe.version)) recipe.world = worlds::green;
    recipe.width = cleanSize(recipe.width);
    recipe.height = cleanSize(recipe.height);
    recipe.players = std::clamp<std::uint8_t>(recipe.players, fewestPlayers, mostPlayers);
    return recipe;
}

// The sliders are compared with the old world's defaults, so this must happen before the world is
// replaced. Unlike sanitize, a world too new for the recipe raises the version here and is kept.
void changeWorld(Params& recipe, std::uint8_t world) {
    const bool untouched =
        SeaDefaults{recipe.water, recipe.shoreline, recipe.islands} == seaDefaults(recipe.world);
    recipe.world = world < worlds::count ? world : worlds::green;
    if (isTooNew(recipe.world, recipe.version)) recipe.version = versions::current;
    if (!untouched) return;
    const SeaDefaults sea = seaDefaults(recipe.world);
    recipe.water = sea.water;
    recipe.shoreline = sea.shoreline;
    recipe.islands = sea.islands;
}

bool worldHas(std::uint8_t world, Slider slider, std::uint16_t version) {
    if (isTooNew(world, version)) return false;
    // Lava offers islands only to recipes before ownStreams, whatever its row says.
    if (world == worlds::lava && slider == Slider::Islands) return version < versions::ownStreams;
    return (worldRow(world).sliders >> static_cast<int>(slider) & 1) != 0;
}

bool sliderActive(const Params& recipe, Slider slider) {
    if (!worldHas(recipe.world, slider, recipe.version)) return false;
    if (slider != Slider::Shoreline && slider != Slider::Islands) return true;
    // The default version suffices here, as the first check has already turned away worlds too new
    // for this recipe.
    return (worldHas(recipe.world, Slider::Water) ? recipe.water : harvest::seaAbsent(recipe.world)) != 0;
}

std::uint8_t& sliderValue(Params& recipe, Slider slider) {
    return recipe.*sliderFields[static_cast<std::size_t>(slider)];
}

std::uint8_t sliderValue(const Params& recipe, Slider slider) {
    return recipe.*sliderFields[static_cast<std::size_t>(slider)];
}

std::string_view sliderLabel(std::uint8_t world, Slider slider) {
    struct Label {
        std::uint8_t world;
        Slider slider;
        std::string_view text;
    };
    constexpr Label own[] = {
        {worlds::urban, Slider::Hills, "CITY"},     {worlds::acid, Slider::Water, "ACID"},
        {worlds::slate, Slider::Water, "CHASMS"},   {worlds::lava, Slider::Water, "LAVA"},
        {worlds::metal, Slider::Metal, "SCRAP"},    {worlds::desert, Slider::Trees, "RUINS"},
        {worlds::water, Slider::Trees, "CORAL"},    {worlds::acid, Slider::Trees, "PLANTS"},
        {worlds::crystal, Slider::Rocks, "SPIRES"}, {worlds::ice, Slider::Rocks, "ICE"}};
    // In the order of the Slider enum, for worlds without a word of their own.
    constexpr std::string_view usual[] = {"HILLS", "WATER", "SHORELINE", "ISLANDS",
                                          "METAL", "TREES", "ROCKS"};
    for (const Label& label : own)
        if (label.world == world && label.slider == slider) return label.text;
    return usual[static_cast<std::size_t>(slider)];
}

std::string_view sliderLevel(Slider slider, std::uint8_t value) {
    if (slider == Slider::Shoreline) return value <= 85 ? "LAKES" : value <= 170 ? "MIXED" : "COAST";
    // Metal at 0 still reads LOW, and the shoreline at 0 has already returned LAKES.
    if (value == 0 && slider != Slider::Metal) return "NONE";
    return value <= 85 ? "LOW" : value <= 170 ? "MED" : "HIGH";
}

}  // namespace vh::mapgen
