#pragma once

#include "ui/menu/page.h"

#include <functional>
#include <memory>
#include <string_view>
#include <utility>
#include <vector>

namespace vh::menu {

// The column of buttons that leads to the settings and the replays.
class SettingsHub final : public Page {
  public:
    struct Item {
        std::string_view label;
        std::function<std::unique_ptr<Page>()> open;  // It may give null, and the hub then stays.
    };

    SettingsHub(Visit& shared, std::vector<Item> offered) : Page(shared), items(std::move(offered)) {}

    void draw(Pen& pen) override;
    void input(const SDL_Event& event) override;

  private:
    const std::vector<Item> items;
};

}  // namespace vh::menu
