#pragma once

#include "data/generator/recipe.h"

#include <string>
#include <string_view>

// A generated map has no file. Wherever the name of a map travels, its recipe does, as hexadecimal digits
// behind a mark.
namespace vh::mapgen {

constexpr std::string_view idMark = "~gen1~";

inline bool isGeneratedMapId(std::string_view map) { return map.starts_with(idMark); }

std::string encodeMapId(const Params& recipe);

// Returns the clean recipe of an id. Throws a text for the player when the id is damaged or from a newer
// build.
Params parseMapId(std::string_view id);
// Does the same, but answers an unreadable id with the default recipe.
Params decodeMapId(std::string_view id);

// Returns what is shown in place of the id: the map's name, or else a text like "Random 8x8 2P Green".
std::string friendlyLabel(const Params& recipe);

// A generated map that was played is kept among the player's own. The name that it has there is its label
// with sixteen digits of `digest`, that of its id, behind it, and with the mark in front if the player has
// not named it.
constexpr std::string_view savedMark = "Generated-";
std::string savedMapName(const Params& recipe, std::string_view digest);
// Returns what to show for the name of a map: for a saved one the label again, for any other the name itself.
std::string_view shownMapName(std::string_view name);
inline bool isSavedMapName(std::string_view name) { return shownMapName(name).size() < name.size(); }

}  // namespace vh::mapgen
