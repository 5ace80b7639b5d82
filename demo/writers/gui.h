#pragma once

#include "base/bytes.h"

#include <cstdint>
#include <span>
#include <string>
#include <string_view>

namespace vh::demo {

enum class GadgetKind : std::uint8_t {
    Screen,
    Button,
    List,
    TextField,
    ScrollBar,
    Label,
    Surface,
    Font,
    Picture = 12
};

struct Gadget {
    GadgetKind kind;
    std::string name;
    int x, y, width, height;
    std::string more = {};  // further lines, "key=value;" each
};

// A screen of the classic interface. The first gadget is the screen itself.
Bytes writeGui(std::string_view path, std::span<const Gadget> gadgets);

}  // namespace vh::demo
