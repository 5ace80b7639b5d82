#pragma once

#include "ui/settings/settings.h"

namespace vh {

// Reads the "key = value" lines of a settings file over the defaults. It never fails: a line that is not
// understood is left out, and a value outside its range is brought into it.
Settings parseSettings(std::string_view text);

// Returns the whole text of a settings file. No value can break out of its line.
std::string serializeSettings(const Settings& settings);

}  // namespace vh
