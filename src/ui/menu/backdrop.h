#pragma once

#include "ui/classic/sprite.h"
#include "ui/screens/screen_context.h"

#include <optional>

namespace vh::menu {

// What lies under every page: the title picture, the version, and word of a renderer that did not start.
class Backdrop {
  public:
    void draw(const ScreenContext& context, PixelSize window);

  private:
    Sprite picture;              // Empty when the data has none.
    std::optional<bool> smooth;  // How the picture was made; it is made again when the setting changes.
};

}  // namespace vh::menu
