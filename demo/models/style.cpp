/*
 * Holds the four sets of skins that the builders paint with: each side has one for buildings and
 * one for moving units. make fills a set from texture names; styleOf makes all four on its first
 * call and from then on hands out references to them.
 */
#include "demo/models/style.h"

#include <array>

namespace vh::demo {
namespace {

Paint texture(const char* name) { return {name, 0}; }
// The empty last paint leaves out the faces that look down; closed fills it in.
Skin all(const char* name) { return {texture(name), texture(name), texture(name), {}}; }
Skin skin(const char* top, const char* slope, const char* side) {
    return {texture(top), texture(slope), texture(side), {}};
}

Style make(std::size_t side, bool moves) {
    Style style;
    if (side == tarn) {
        style.hull = skin("tarndeck", "tarnhull", moves ? "tarnside" : "tarnhull");
        style.trim = moves ? skin("tarnrim", "tarnhull", "tarnside") : all("tarnrim");
        style.cloth = all("tarnsail");
        style.frame = all("tarnwood");
        style.dark = all("tarngrate");
    } else {
        style.hull =
            skin(moves ? "screeslab" : "screefloor", "screeslope", moves ? "screewall" : "screeslope");
        style.trim = skin("screerust", "screerust", moves ? "screeband" : "screerust");
        style.cloth = all("screerock");
        style.frame = all("screegrate");
        style.dark = all("screegrate");
    }
    style.track = all("track");
    const char* const roof = side == tarn ? "teamsail" : "teamroof";
    const char* const band = side == tarn ? "teamsash" : "teamband";
    style.roof = moves ? skin(roof, roof, band) : all(roof);
    style.band = moves ? skin(roof, band, band) : all(roof);
    style.mark = skin("32xlogos", band, band);
    style.glass = all("glass");
    style.fan = all("fanblades");
    style.lamp = all("lampblink");
    style.mesh = all("grating");
    style.door = all("door");
    style.pane = all(side == tarn ? "glass" : "screepane");
    return style;
}

}  // namespace

Skin closed(Skin skin) {
    skin.under = skin.slope;
    return skin;
}

const Style& styleOf(std::size_t side, bool moves) {
    static const std::array<Style, 4> styles{make(tarn, false), make(tarn, true), make(scree, false),
                                             make(scree, true)};
    // The index follows the order of the list above: a moving scree unit gets 2 * 1 + 1 = 3. With
    // four entries, side has to be tarn or scree.
    return styles[2 * side + moves];
}

}  // namespace vh::demo
