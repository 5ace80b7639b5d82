#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace vh::hpi {
class Vfs;
}

// The screens of the game data: lists of gadgets on a space of 640 by 480.
namespace vh::vhgui {

// Files hold other kinds too. They are neither drawn nor hit.
enum class Kind : std::uint8_t {
    Header = 0,
    Button = 1,
    List = 2,
    TextField = 3,
    Label = 5,
    Surface = 6,
    Font = 7,
    Picture = 12
};

namespace attrib {
constexpr int radio = 0x12;   // the whole low byte
constexpr int toggle = 0x50;  // either bit
constexpr int checkBox = 0x80;
constexpr int lastFrameIsGray = 0x100;
constexpr int keepsStageLook = 0x1800;  // either bit: the button has no pressed look
}  // namespace attrib

// The fields have the names of the keys in the file.
struct Gadget {
    int number = 0;  // 0 for the header, which describes the screen as a whole
    Kind id = Kind::Header;
    std::string name;
    int xpos = 0, ypos = 0, width = 0, height = 0;
    int assoc = 0;  // the group of a radio button
    int attribs = 0, commonattribs = 0;
    int colorf = 0, colorb = 0;
    int texturenumber = 0, fontnumber = 0;
    int status = 0, stages = 0;
    int itemheight = 0, maxchars = 0;
    int quickkey = 0;
    bool grayedout = false, active = true;
    std::string text, help, link, filename;
    std::string panel, crdefault, escdefault, defaultfocus;

    // Returns the labels of a button with stages, which its text parts by "|".
    std::vector<std::string> stageLabels() const;
};

struct Screen {
    std::string name;
    std::vector<Gadget> gadgets;  // the header first

    // Returns the first gadget of this name in any letter case, or null.
    const Gadget* find(std::string_view gadgetName) const;
    Gadget* find(std::string_view gadgetName);
    // Returns the name of the gadget that Enter activates; empty when there is none.
    std::string enterDefault() const;
};

bool exists(const hpi::Vfs& vfs, std::string_view name);
// Reads guis/<name>.gui. Throws an error that begins with that path.
Screen load(const hpi::Vfs& vfs, std::string_view name);

}  // namespace vh::vhgui
