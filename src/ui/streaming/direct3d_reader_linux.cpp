#include "ui/streaming/picture_reader.h"

namespace vh {

// No renderer of Linux is of that kind.
std::unique_ptr<PictureReader> makeDirect3dReader(Gpu&) { return nullptr; }

}  // namespace vh
