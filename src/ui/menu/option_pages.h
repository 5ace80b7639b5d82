#pragma once

#include "ui/menu/settings_hub.h"
#include "ui/options/options_setup.h"

#include <vector>

namespace vh {
class MenuMusic;
}

namespace vh::menu {

// What the settings reach beyond the screen. The pointers may be null; their objects must outlive the menu.
struct Belongings {
    DataFolderRow folder = {};
    MenuMusic* music = nullptr;
    VoiceEngine* voice = nullptr;
};

// Returns the hub's items for the pages of options and for the keys. Both arguments must outlive them.
std::vector<SettingsHub::Item> optionItems(Visit& visit, const Belongings& belongings);

}  // namespace vh::menu
