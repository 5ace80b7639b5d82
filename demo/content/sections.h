#pragma once

#include "demo/installation.h"

namespace vh::demo {

void addSections(Files& files);

}  // namespace vh::demo
