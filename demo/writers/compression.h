#pragma once

#include "demo/writers/archives.h"

namespace vh::demo {

// A chunk with its header. A method that would make it longer gives way to storing.
Bytes packChunk(ByteView bytes, Method method, bool scrambled);

}  // namespace vh::demo
