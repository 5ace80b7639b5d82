#include "demo/content/units.h"

namespace vh::demo {

std::span<const Unit> units() {
    using enum Template;
    static constexpr Unit table[] = {
        {"cmd",
         {"Reeve", "Gaffer"},
         2500,
         25000,
         32100,
         3000,
         1.2,
         600,
         300,
         2,
         2,
         "AMPH2",
         {"sidearm", "", "unmake"},
         Walker,
         ""},
    };
    return table;
}

}  // namespace vh::demo
