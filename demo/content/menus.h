#pragma once

#include "demo/installation.h"

namespace vh::demo {

// What each builder offers, and the pages of buttons that show it.
void addMenus(Files& files);

}  // namespace vh::demo
