/*
 * Turns each gadget into a text section named GADGET0, GADGET1 and so on in the order given, with
 * the gadget's own extra lines behind the fixed keys, and leaves layout and spelling to writeTdf.
 */
#include "demo/writers/gui.h"

#include "demo/writers/tdf.h"

namespace vh::demo {

Bytes writeGui(std::string_view path, std::span<const Gadget> gadgets) {
    std::vector<TdfSection> sections;
    for (const Gadget& gadget : gadgets) {
        TdfSection text{"GADGET" + std::to_string(sections.size())};
        text.add("id", static_cast<int>(gadget.kind));
        text.add("name", gadget.name);
        text.add("xpos", gadget.x);
        text.add("ypos", gadget.y);
        text.add("width", gadget.width);
        text.add("height", gadget.height);
        text.addAll(gadget.more);
        sections.push_back(std::move(text));
    }
    return writeTdf(path, sections);
}

}  // namespace vh::demo
