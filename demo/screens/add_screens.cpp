/*
 * Has each kind of screen part add its files in turn.
 */
#include "demo/screens/parts.h"

namespace vh::demo {

void addScreens(Files& files) {
    addFonts(files);
    addCursors(files);
    addButtons(files);
    addLayouts(files);
    addBackdrops(files);
}

}  // namespace vh::demo
