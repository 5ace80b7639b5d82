#pragma once

#include "demo/installation.h"

namespace vh::demo {

// The screen of the unit sheet, and the cosmetic pack "Night Shift": a classic order page and frame for each
// side.
void addSidebar(Files& files);

}  // namespace vh::demo
