#pragma once

#include "ui/menu/page.h"

#include <functional>
#include <initializer_list>
#include <string_view>

namespace vh::menu {

// The page that starts the benchmark at one of six loads. Its two settings are saved as they are chosen.
class BenchmarkPage final : public Page {
  public:
    using Page::Page;

    void draw(Pen& pen) override;
    void input(const SDL_Event& event) override;

  private:
    struct Option {
        std::string_view label;
        int value;
    };

    void drawOptions(Pen& pen, const Rect& row, std::string_view title, std::initializer_list<Option> options,
                     int current, const std::function<void(int)>& set);

    float scale = 1;
};

}  // namespace vh::menu
