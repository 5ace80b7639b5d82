#include "ui/classic/gui_file.h"

#include "base/ascii.h"
#include "base/strings.h"
#include "data/archives/vfs.h"
#include "data/text/tdf.h"

#include <algorithm>
#include <charconv>

namespace vh::vhgui {
namespace {

constexpr int longestField = 128;

std::string baseName(std::string_view name) {
    name.remove_prefix(name.find_last_of("/\\") + 1);
    return lowered(name.substr(0, name.rfind('.')));
}

std::string pathOf(std::string_view name) { return "guis/" + baseName(name) + ".gui"; }

// Some files group the keys of a gadget in sections of their own, others do not.
class Keys {
  public:
    explicit Keys(const tdf::Node& gadget) : sections{&gadget} {
        for (const auto& child : gadget.orderedChildren()) sections.push_back(child.second);
    }

    std::string text(std::string_view key) const { return holderOf(key).valueOr(key, ""); }
    int number(std::string_view key, int fallback = 0) const { return holderOf(key).intOr(key, fallback); }
    int coordinate(std::string_view key) const { return static_cast<std::int16_t>(number(key)); }

  private:
    const tdf::Node& holderOf(std::string_view key) const {
        for (const tdf::Node* section : sections)
            if (section->value(key)) return *section;
        return *sections.front();
    }

    std::vector<const tdf::Node*> sections;
};

int quickKeyOf(const Keys& keys) {
    const std::string text = raised(keys.text("quickkey"));
    if (text.size() == 1 && text[0] >= 'A' && text[0] <= 'Z') return text[0];
    // An editor saved memory that it had never set, as one byte or as two.
    const int code = keys.number("quickkey");
    return code == -51 || code == 52685 ? 0 : code;
}

Gadget gadgetOf(int number, const Keys& keys) {
    return {.number = number,
            .id = static_cast<Kind>(keys.number("id") & 0xFF),
            .name = keys.text("name"),
            .xpos = keys.coordinate("xpos"),
            .ypos = keys.coordinate("ypos"),
            .width = keys.coordinate("width"),
            .height = keys.coordinate("height"),
            .assoc = keys.number("assoc"),
            .attribs = keys.number("attribs"),
            .commonattribs = keys.number("commonattribs"),
            .colorf = keys.number("colorf"),
            .colorb = keys.number("colorb"),
            .texturenumber = keys.number("texturenumber"),
            .fontnumber = keys.number("fontnumber"),
            .status = keys.number("status"),
            .stages = keys.number("stages"),
            .itemheight = keys.number("itemheight"),
            .maxchars = std::min(keys.number("maxchars"), longestField),
            .quickkey = quickKeyOf(keys),
            .grayedout = keys.number("grayedout") != 0,
            .active = keys.number("active", 1) != 0,
            .text = keys.text("text"),
            .help = keys.text("help"),
            .link = keys.text("link"),
            .filename = keys.text("filename"),
            .panel = keys.text("panel"),
            .crdefault = keys.text("crdefault"),
            .escdefault = keys.text("escdefault"),
            .defaultfocus = keys.text("defaultfocus")};
}

// Negative for a section that is no gadget.
int numberOf(std::string_view section) {
    constexpr std::string_view prefix = "gadget";
    if (!section.starts_with(prefix)) return -1;
    int number = -1;
    const char* const end = section.data() + section.size();
    return std::from_chars(section.data() + prefix.size(), end, number).ptr == end ? number : -1;
}

}  // namespace

std::vector<std::string> Gadget::stageLabels() const {
    std::vector<std::string> labels(1);
    for (const char c : text) {
        if (c == '|') labels.emplace_back();
        else labels.back() += c;
    }
    return labels;
}

const Gadget* Screen::find(std::string_view gadgetName) const {
    const auto found =
        std::ranges::find_if(gadgets, [&](const Gadget& g) { return sameName(g.name, gadgetName); });
    return found == gadgets.end() ? nullptr : &*found;
}

Gadget* Screen::find(std::string_view gadgetName) {
    return const_cast<Gadget*>(std::as_const(*this).find(gadgetName));
}

std::string Screen::enterDefault() const {
    if (!gadgets.empty() && !gadgets.front().crdefault.empty()) return gadgets.front().crdefault;
    for (const Gadget& gadget : gadgets) {
        const std::string upper = raised(gadget.name);
        if (gadget.id == Kind::Button && (upper.starts_with("OK") || upper.starts_with("NEXT")))
            return gadget.name;
    }
    return {};
}

bool exists(const hpi::Vfs& vfs, std::string_view name) { return vfs.has(pathOf(name)); }

Screen load(const hpi::Vfs& vfs, std::string_view name) {
    const std::string path = pathOf(name);
    const std::optional<Bytes> bytes = vfs.tryRead(path);
    if (!bytes) throw std::runtime_error(path + ": not found");
    const tdf::Node file = tdf::parseText(*bytes, path);
    Screen screen{baseName(name), {}};
    for (const auto& [section, node] : file.orderedChildren())
        if (const int number = numberOf(section); number >= 0)
            screen.gadgets.push_back(gadgetOf(number, Keys(*node)));
    const auto header = std::ranges::find(screen.gadgets, 0, &Gadget::number);
    if (header == screen.gadgets.end()) throw std::runtime_error(path + ": no GADGET0");
    std::rotate(screen.gadgets.begin(), header, header + 1);
    return screen;
}

}  // namespace vh::vhgui
