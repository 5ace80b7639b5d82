#pragma once

#include "ui/gfx/texture_budget.h"

namespace vh::client {

// True when caches that only save time should give their video memory back.
inline bool memoryIsShort(TextureBudget& budget) {
    return budget.underStress() || budget.bytes() > budget.cap() / 8 * 7;
}

}  // namespace vh::client
