#include "demo/content/menus.h"

#include "demo/content/sidebar.h"
#include "demo/content/units.h"
#include "demo/writers/gui.h"
#include "demo/writers/tdf.h"

#include <algorithm>

namespace vh::demo {
namespace {

struct Menu {
    std::string_view builder, entries;
};
constexpr Menu menus[] = {
    {"cmd", "mex sol wnd fac lit rad mak air yrd tid wal"},
    {"eng", "mex sol wnd geo tid mak sto fac air yrd lit aat hvy rad pad wal"},
    {"wri", "mex geo mak sto hvy aat pad ant nuk gun"},
    {"fac", "eng sct wlk tnk aac jam kam rez art hov wri"},
    {"air", "ftr bmr trn"},
    {"yrd", "shp sub bar"},
};

std::vector<std::string_view> words(std::string_view text) {
    std::vector<std::string_view> result;
    while (!text.empty()) {
        result.push_back(text.substr(0, text.find(' ')));
        text.remove_prefix(std::min(text.size(), result.back().size() + 1));
    }
    return result;
}

std::string pageName(std::string_view builder, std::size_t page) {
    return "guis/" + std::string(builder) + std::to_string(page) + ".gui";
}

// Two columns of five pictures, and under them the way to the other pages.
void addPages(Files& files, const std::string& builder, const std::vector<std::string>& entries) {
    constexpr std::size_t onPage = 10;
    constexpr int icon = 64, bar = 20;
    for (std::size_t first = 0; first < entries.size(); first += onPage) {
        std::vector<Gadget> gadgets{{GadgetKind::Screen, builder, 0, 0, 2 * icon, 5 * icon + bar}};
        for (std::size_t i = first; i < std::min(entries.size(), first + onPage); ++i) {
            const int place = static_cast<int>(i - first);
            gadgets.push_back(
                {GadgetKind::Button, entries[i], place % 2 * icon, place / 2 * icon, icon, icon});
        }
        gadgets.push_back({GadgetKind::Button, "PREV", 0, 5 * icon, 36, bar, "text=<;"});
        gadgets.push_back({GadgetKind::Button, "ORDERS", 36, 5 * icon, 56, bar, "text=Orders;"});
        gadgets.push_back({GadgetKind::Button, "NEXT", 92, 5 * icon, 36, bar, "text=>;"});
        const std::string path = pageName(builder, first / onPage + 1);
        files[path] = writeGui(path, gadgets);
    }
}

// The interceptor's silo has no page on purpose: its button must appear all the same.
void addSiloPage(Files& files, const std::string& prefix) {
    const std::string silo = prefix + "nuk", path = pageName(silo, 1);
    const Gadget gadgets[] = {{GadgetKind::Screen, silo, 0, 0, 128, 340},
                              {GadgetKind::Button, prefix + "MAKENUKE", 0, 0, 64, 64}};
    files[path] = writeGui(path, gadgets);
}

}  // namespace

void addMenus(Files& files) {
    addSidebar(files);
    for (const Side& side : sides) {
        const std::string prefix(side.prefix);
        addSiloPage(files, prefix);
        std::vector<TdfSection> shared;  // the commander's file holds the engineer's menu, too
        for (const Menu& menu : menus) {
            if (!inSet(menu.builder)) continue;
            const std::string builder = prefix + std::string(menu.builder);
            std::vector<std::string> entries;
            for (std::string_view code : words(menu.entries))
                if (inSet(code)) entries.push_back(prefix + std::string(code));
            addPages(files, builder, entries);

            TdfSection text{builder};
            for (std::size_t i = 0; i < entries.size(); ++i)
                text.add("build" + std::to_string(i + 1), entries[i]);
            if (menu.builder == "cmd" || menu.builder == "eng") {
                shared.push_back(std::move(text));
                continue;
            }
            // The numbers give the order, not the lines.
            if (menu.builder == "fac") std::ranges::reverse(text.values);
            const std::string path = "canbuild/" + builder + ".tdf";
            files[path] = writeTdf(path, {{text}});
        }
        const std::string path = "canbuild/" + prefix + "cmd.tdf";
        files[path] = writeTdf(path, shared);
    }
}

}  // namespace vh::demo
