#pragma once

#include "base/bytes.h"

namespace vh::appicon {

// The window's icon, a war machine seen from above: `size` rows of as many red, green, blue, alpha bytes.
Bytes render(int size);

}  // namespace vh::appicon
