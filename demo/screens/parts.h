#pragma once

#include "demo/installation.h"

namespace vh::demo {

void addFonts(Files& files);
void addCursors(Files& files);
void addButtons(Files& files);    // the art that all screens share
void addLayouts(Files& files);    // the gadgets of each screen
void addBackdrops(Files& files);  // also the stills and planets of the campaigns

}  // namespace vh::demo
