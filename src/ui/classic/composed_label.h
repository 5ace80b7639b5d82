#pragma once

#include "data/art/gaf.h"

// The game data has buttons only for its own orders, with the words painted in. A button for an order of ours
// gets its words from letters that are cut out of the move-order button, so that it looks like its
// neighbours.
namespace vh {

// Returns the name of the sequence that lends its letters to this button.
std::string letterSourceOf(std::string_view buttonName);

// Writes `label` into the columns of `face` left of `width`. Returns false, and changes nothing, when the
// three frames of `source` lack one of its letters.
bool stampLabel(gaf::Frame& face, std::string_view label, int width, const gaf::Sequence& source);

// Turns the green lamp of a button red, from this column on.
void turnLampRed(gaf::Frame& face, int firstColumn);

}  // namespace vh
