#include "client/hud/classic_page.h"

#include "base/ascii.h"
#include "base/report.h"
#include "client/art/game_art.h"
#include "client/hud/order_buttons.h"
#include "client/hud/paint.h"
#include "data/archives/vfs.h"
#include "ui/gfx/art.h"

#include <algorithm>
#include <cmath>

namespace vh::client {
namespace {

bool isKnownButton(std::string_view name) {
    constexpr std::string_view pageButtons[] = {"ORDERS", "BUILD", "PREV", "NEXT"};
    const auto isIt = [&](std::string_view known) { return sameName(known, name); };
    return std::ranges::any_of(pageButtons, isIt) ||
           std::ranges::any_of(buttonKinds(), isIt, &ButtonKind::name);
}

// The side's own pages, the likeliest first. Those that end in a digit are build menus.
std::vector<std::string> pagesOf(const hpi::Vfs& vfs, const std::string& prefix) {
    std::vector<std::string> stems;
    for (const std::string& path : vfs.list("guis")) {
        std::string stem = lowered(path.substr(path.find_last_of("/\\") + 1));
        if (!stem.starts_with(prefix) || !stem.ends_with(".gui")) continue;
        stem.resize(stem.size() - 4);
        if (!stem.empty() && (stem.back() < '0' || stem.back() > '9')) stems.push_back(std::move(stem));
    }
    std::ranges::sort(stems, {}, [&](const std::string& stem) {
        return std::pair{stem != prefix + "orders", stem};
    });
    return stems;
}

}  // namespace

std::unique_ptr<ClassicPage> ClassicPage::find(Gpu& gpu, const hpi::Vfs& vfs, const std::string& prefix) {
    const std::string move = prefix + "move";
    for (const std::string& stem : pagesOf(vfs, prefix)) {
        try {
            vhgui::Screen screen = vhgui::load(vfs, stem);
            if (!screen.find(move) || !screen.find(prefix + "attack") || !screen.find(prefix + "stop"))
                continue;
            auto page = std::make_unique<ClassicPage>(gpu, vfs, std::move(screen), prefix);
            for (const std::string& file : {move + "_gadget", stem, std::string("commongui")})
                if (page->view.sequenceSize(file, move, 0).w > 0 && !page->bounds.empty()) return page;
            return nullptr;
        } catch (const std::exception& fault) {
            reportOnce(std::string("hud: order page left out -- ") + fault.what());
        }
    }
    return nullptr;
}

ClassicPage::ClassicPage(Gpu& target, const hpi::Vfs& vfs, vhgui::Screen screen, std::string side)
    : gpu(target), view(target, vfs, std::move(screen), GuiPalette::Game), prefix(std::move(side)) {
    for (const vhgui::Gadget& gadget : view.screen.gadgets) {
        if (gadget.number == 0) continue;
        const std::string name = lowered(gadget.name);
        const bool known = gadget.id == vhgui::Kind::Button && name.starts_with(prefix) &&
                           isKnownButton(std::string_view(name).substr(prefix.size()));
        view.setVisible(gadget.name, known);
        if (!known) continue;
        buttons.push_back(&gadget);
        const Rect rect = view.rectOf(gadget), before = bounds;
        SDL_UnionFRect(&before, &rect, &bounds);
    }
}

Rect ClassicPage::place(const PanelPlace& panel) {
    const float scale = std::min({panel.k, panel.rect.w / bounds.w, panel.rect.h / bounds.h});
    const float left = std::round(panel.rect.x + (panel.rect.w - bounds.w * scale) / 2);
    layout = {scale, left - bounds.x * scale, panel.rect.y - bounds.y * scale};
    return layout.toWindow(bounds);
}

Rect ClassicPage::rectOf(std::string_view button) const {
    const vhgui::Gadget* const gadget = view.screen.find(prefix + std::string(button));
    return gadget && gadget->id == vhgui::Kind::Button ? layout.toWindow(view.rectOf(*gadget)) : Rect{};
}

void ClassicPage::show(std::string_view button, const Look& look) {
    constexpr int labelWidth = 84;  // The lamps stand to the right of it.
    const std::string name = prefix + std::string(button);
    view.setVisible(name, look.visible);
    view.setGrayed(name, !look.lit);
    view.setPressed(name, look.pressed);
    view.setStage(name, look.stage);
    view.setLabelOverride(name, std::string(look.otherLabel), labelWidth, true);
}

void ClassicPage::draw() {
    // Pages stack buttons that no unit has both of.
    for (const vhgui::Gadget* const grayed : buttons) {
        const Rect rect = view.rectOf(*grayed);
        const auto liesOnIt = [&](const vhgui::Gadget* other) {
            const Rect otherRect = view.rectOf(*other);
            return !other->grayedout && SDL_HasIntersectionF(&rect, &otherRect);
        };
        if (grayed->grayedout && std::ranges::any_of(buttons, liesOnIt)) view.setVisible(grayed->name, false);
    }
    const Clip clip(gpu, layout.toWindow(bounds));
    view.draw(layout);
}

void FrameArt::load(const HudLinks& links, const std::string& prefix, const ClassicPage* page) {
    constexpr std::string_view names[] = {"TopBar", "SideBar", "BottomBar"};
    const auto all = [](std::string_view) { return true; };
    std::vector<gaf::Sequence> sequences = links.art.spriteFiles.sequencesOf(prefix + "frame", all);
    const bool borrows = sequences.empty() && page;
    if (borrows) sequences = links.art.spriteFiles.sequencesOf("commongui", all);
    for (std::size_t i = 0; i < tiles.size(); ++i) {
        tiles[i] = {};
        const auto found = std::ranges::find_if(sequences, [&](const gaf::Sequence& sequence) {
            return sameName(sequence.name, borrows ? "BackTile" : names[i]) && !sequence.frames.empty();
        });
        if (found == sequences.end()) continue;
        const gaf::Frame& frame = found->frames.front();
        tiles[i] = {art::makeTexture(links.gpu, frame.pixels, frame.width, frame.height),
                    {frame.width, frame.height}};
    }
}

bool FrameArt::draw(Gpu& gpu, Part part, const Rect& area, float scale) const {
    constexpr float smallestTile = 8;  // A mod's tile of one pixel must not cost a million copies.
    const Tile& tile = tiles[static_cast<std::size_t>(part)];
    if (!tile.texture) return false;
    const float w = std::max(smallestTile, std::round(static_cast<float>(tile.size.w) * scale));
    const float h = std::max(smallestTile, std::round(static_cast<float>(tile.size.h) * scale));
    const Clip clip(gpu, area);
    for (float y = area.y; y < area.bottom(); y += h)
        for (float x = area.x; x < area.right(); x += w) drawTexture(gpu, tile.texture.get(), {x, y, w, h});
    return true;
}

}  // namespace vh::client
