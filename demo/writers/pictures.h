#pragma once

#include "base/bytes.h"
#include "demo/art/canvas.h"
#include "demo/art/palette.h"

namespace vh::demo {

// The palette as a file of its own, and with it the tables that readers need to darken and to brighten.
Bytes writePalette();
Bytes writeShades();  // 32 rows of 256: row 20 keeps every colour, lower rows are darker, higher ones lighter
Bytes writeLights();  // 32 rows of 256, from the colour itself towards white. Black stays black

// `padding` adds columns that no reader may show, as drawing programs of the time did.
Bytes writePcx(const Canvas& picture, int padding = 0, const std::array<Rgb, 256>& colors = palette());

}  // namespace vh::demo
